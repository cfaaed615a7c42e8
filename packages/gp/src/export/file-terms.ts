import {
  type BarModel,
  compact,
  type GraceNoteModel,
  mapBeats,
  mapGraceStepNotes,
  mapList,
  midiNumberOf,
  type NoteModel,
  notesOfBar,
  pitchClass,
  repairSong,
  type SongModel,
  type SoundChange,
  type SustainPedal,
  simileMarkAt,
  staffGroups,
  type TrackModel,
  WORD_FIELDS,
} from "@quavrelle/model";
import { unlessEmpty } from "../gpif/values.ts";
import { withFileLevels } from "../import/levels.ts";
import { withoutUsual } from "../import/usual.ts";
import { harmonicNode } from "../tables/properties.ts";
import type { KnownLoss } from "./loss.ts";
import { barKey } from "./matching.ts";

/**
 * The song as a file puts it, so that one can be compared with the other: without what goes without saying, with a level
 * at each beat, harmonics at their nodes, and the pedal and the sounds of an instrument on its first staff. Tracks are
 * written as they sound, and bars with a simile mark are empty, unless the file had the same notes under it.
 */
export function inFileTerms(song: SongModel, file?: SongModel): SongModel {
  const plain = withNodes(withFileLevels(withoutUsual(repairSong(song).song)));
  const heard = withEmptySimiles(mapList(plain, "tracks", asItSounds), file);
  const tracks = staffGroups(heard).flatMap((group) => joined(group.map((index) => heard.tracks[index]!)));
  return { ...heard, tracks };
}

/** What a song has and `inFileTerms` leaves out. */
export const leftOut = (song: SongModel, written: SongModel): readonly KnownLoss[] =>
  song.tracks.flatMap(({ bars, transposition }, trackIndex) => {
    const at = (barIndex: number) => ({ trackIndex, barIndex, voiceIndex: 0, beatIndex: 0 });
    const emptied = bars.flatMap((bar, barIndex) => {
      if (!bar.simileMark || hasBeats(written.tracks[trackIndex]!.bars[barIndex]!)) return [];
      const location = at(barIndex);
      const hidden = { code: "export-lost-hiddenNotes", field: HIDDEN_BEATS, location };
      const beats = bar.voices.flatMap((voice) => voice.beats);
      const words = WORD_FIELDS.filter((field) => beats.some((beat) => beat[field]));
      return [
        ...(notesOfBar(bar).length > 0 ? [hidden] : []),
        ...words.map((field) => ({
          code: `export-lost-${field}`,
          field: `${HIDDEN_BEATS}[].${field}`,
          location,
        })),
      ];
    });
    const moved = { code: "export-track-changed", field: "tracks[].transposition", location: at(0) };
    return [...(transposition ? [moved] : []), ...emptied];
  });

const HIDDEN_BEATS = "tracks[].bars[].voices[].beats";

/**
 * Files have no transposition of the sound: strings keep their frets and get the tuning that sounds so, and elsewhere the
 * notes move. What is written for them stays.
 */
function asItSounds(track: TrackModel): TrackModel {
  const { transposition, tuningName: _, ...plain } = track;
  if (!transposition) return track;
  if (track.tuning) return { ...plain, tuning: track.tuning.map((open) => open - transposition) };
  const moved = <Note extends NoteModel | GraceNoteModel>(note: Note): Note => {
    const midi = midiNumberOf(note) - transposition;
    return { ...note, octave: Math.floor(midi / 12), tone: pitchClass(midi) };
  };
  return mapList(plain, "bars", (bar) =>
    mapBeats(bar, (beat) => {
      const grace = beat.grace && mapGraceStepNotes(beat.grace, (notes) => notes.map(moved));
      return { ...beat, notes: beat.notes.map(moved), ...(grace && { grace }) };
    }),
  );
}

const hasBeats = ({ voices }: BarModel): boolean => voices.some(({ beats }) => beats.length > 0);

/** Other programs play what stands under a simile mark, be it rests. */
function withEmptySimiles(song: SongModel, file: SongModel | undefined): SongModel {
  const known = new Set(
    file?.tracks.flatMap(({ bars }) => bars.filter(({ simileMark }) => simileMark).map(barKey)),
  );
  return mapList(song, "tracks", (track) =>
    mapList(track, "bars", (bar, barIndex) =>
      hasBeats(bar) && simileMarkAt(track.bars, barIndex) && !known.has(barKey(bar))
        ? { ...bar, voices: [{ beats: [] }] }
        : bar,
    ),
  );
}

/** Natural harmonics touched where they sound, rather than at the fret beside it. */
const withNodes = (song: SongModel): SongModel =>
  mapList(song, "tracks", (track) =>
    mapList(track, "bars", (bar) =>
      mapBeats(bar, (beat) =>
        mapList(beat, "notes", (note) => {
          const node = harmonicNode(note);
          if (node === undefined || note.harmonic?.artificialKey !== undefined) return note;
          return { ...note, harmonic: { ...note.harmonic, artificialKey: node } } as NoteModel;
        }),
      ),
    ),
  );

/** The staves of an instrument; the very same when the lower ones have no marks that are the instrument's. */
function joined(staves: readonly TrackModel[]): readonly TrackModel[] {
  const [head, ...others] = staves as readonly [TrackModel, ...TrackModel[]];
  if (!others.some(({ bars }) => bars.some((bar) => bar.sustainPedals || bar.soundChanges))) return staves;
  const pedals = joinedPedals(staves);
  const withMarks = (
    staff: TrackModel,
    marksAt: (barIndex: number) => Pick<BarModel, "sustainPedals" | "soundChanges">,
  ) =>
    mapList(staff, "bars", ({ sustainPedals: _, soundChanges: __, ...bar }, index) => ({
      ...bar,
      ...marksAt(index),
    }));
  return [
    withMarks(head, (index) =>
      compact<Pick<BarModel, "sustainPedals" | "soundChanges">>({
        sustainPedals: unlessEmpty(pedals[index]),
        soundChanges: unlessEmpty(joinedSounds(staves.map(({ bars }) => bars[index]))),
      }),
    ),
    ...others.map((staff) => withMarks(staff, () => ({}))),
  ];
}

/** Of changes at the same place, that of the upper staff counts. */
function joinedSounds(bars: readonly (BarModel | undefined)[]): readonly SoundChange[] {
  const byPosition = new Map<number, SoundChange>();
  for (const change of bars.flatMap((bar) => bar?.soundChanges ?? [])) {
    if (!byPosition.has(change.position)) byPosition.set(change.position, change);
  }
  return [...byPosition.values()].sort((a, b) => a.position - b.position);
}

/** The marks of the one pedal that an instrument has: it is down as long as any staff says so. */
function joinedPedals(staves: readonly TrackModel[]): readonly (readonly SustainPedal[])[] {
  const pressing = new Set<TrackModel>();
  return staves[0]!.bars.map((_, barIndex) =>
    staves
      .flatMap((staff) => (staff.bars[barIndex]?.sustainPedals ?? []).map((mark) => ({ staff, mark })))
      .sort(
        (a, b) =>
          a.mark.position - b.mark.position || Number(b.mark.type === "up") - Number(a.mark.type === "up"),
      )
      .flatMap(({ mark, staff }) => {
        const wasDown = pressing.size > 0;
        if (mark.type === "down") pressing.add(staff);
        else pressing.delete(staff);
        return wasDown === pressing.size > 0 ? [] : mark;
      }),
  );
}
