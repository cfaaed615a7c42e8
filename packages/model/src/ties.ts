import { graceStepsOf } from "./edit/grace-steps.ts";
import { mapBeats, mapList } from "./edit/update.ts";
import { noteIdentityKey } from "./pitch.ts";
import type { BarModel } from "./records/bar.ts";
import type { BeatModel } from "./records/beat.ts";
import type { MasterBarModel } from "./records/master-bar.ts";
import { type GraceNoteModel, LINK_REACH_BARS, type NoteModel } from "./records/note.ts";
import type { SongModel } from "./records/song.ts";
import type { TrackModel } from "./records/track.ts";
import { leadingBars } from "./time/playing-order.ts";
import { isSameList, remember, rememberPair, withField } from "./values.ts";

/*
 * What a tied note goes on with. The page, playback and edits all ask here.
 */

/** A beat in one voice of a track. */
export interface PlaceInTrack {
  readonly barIndex: number;
  readonly voiceIndex: number;
  readonly beatIndex: number;
}

/** A track with the bars of its song, which say in what order it is played. */
export interface PlayedTrack {
  readonly masterBars: readonly MasterBarModel[];
  readonly track: Pick<TrackModel, "bars" | "autoLetRing">;
}

/** A note with the beat that it belongs to. */
export interface EarlierNote {
  readonly place: PlaceInTrack;
  readonly beat: BeatModel;
  readonly note: NoteModel | GraceNoteModel;
  /** Only a repeat or a jump leads from there. */
  readonly isOverJump: boolean;
}

/** What a tied note goes on with; undefined when it is struck: nothing leads there, or only a note of another fret. */
export function tieSource(
  played: PlayedTrack,
  place: PlaceInTrack,
  note: NoteModel,
): EarlierNote | undefined {
  const source = noteBefore(played, place, note);
  return source?.note.fret === note.fret ? source : undefined;
}

/**
 * What a tie of the note would continue: the last note on its string, of its pitch or drum. That may be a grace note of its
 * own beat, which is mostly bent then.
 */
export function noteBefore(
  played: PlayedTrack,
  place: PlaceInTrack,
  note: NoteModel,
): EarlierNote | undefined {
  const identity = noteIdentityKey(note);
  const own = beatsAt(played, place)[place.beatIndex];
  const grace = own && heldGraceNote(own, note);
  if (grace) return { place, beat: own, note: grace, isOverJump: false };
  return soundBefore(played, place, ({ notes }) =>
    notes.find((other) => noteIdentityKey(other) === identity),
  );
}

/** The grace note that a tied note of its beat goes on with. One that sounds something else is only passed. */
export function heldGraceNote(beat: BeatModel, note: NoteModel): GraceNoteModel | undefined {
  const last = lastGraceNote(beat, note);
  return last?.fret === note.fret ? last : undefined;
}

/** The last grace note of the beat on the note's string, of its pitch or drum. */
export const lastGraceNote = ({ grace }: BeatModel, note: NoteModel): GraceNoteModel | undefined =>
  graceStepsOf(grace)
    .flat()
    .findLast((other) => noteIdentityKey(other) === noteIdentityKey(note));

/**
 * The last note before the place that `find` gives, up to three bars back in the order of playing. Other notes and rests may
 * lie between; but over a repeat or a jump only what lasts until there is heard on, and only at the head of the next bar.
 */
export function soundBefore(
  played: PlayedTrack,
  { barIndex, voiceIndex, beatIndex }: PlaceInTrack,
  find: (beat: BeatModel) => NoteModel | undefined,
): EarlierNote | undefined {
  const leading = leadingBars(played.masterBars);
  const lastIn = (bar: number, end?: number): EarlierNote | undefined => {
    const beats = beatsAt(played, { barIndex: bar, voiceIndex });
    for (let index = Math.min(end ?? beats.length, beats.length) - 1; index >= 0; index -= 1) {
      const beat = beats[index]!;
      const note = find(beat);
      if (note)
        return { place: { barIndex: bar, voiceIndex, beatIndex: index }, beat, note, isOverJump: false };
    }
    return undefined;
  };
  for (let bar = barIndex; bar >= Math.max(0, barIndex - LINK_REACH_BARS); bar -= 1) {
    const last = lastIn(bar, bar === barIndex ? beatIndex : undefined);
    if (last) return last;
    const before = leading[bar] ?? bar - 1;
    if (before === bar - 1) continue;
    const held = bar === barIndex && beatIndex === 0 ? lastIn(before) : undefined;
    return held && lastsToBarEnd(played, held) ? { ...held, isOverJump: true } : undefined;
  }
  return undefined;
}

/** Whether a note is the last one of its bar, or rings until there, and isn't stopped early. */
function lastsToBarEnd(played: PlayedTrack, { place, note }: EarlierNote): boolean {
  const { isDead, isLetRing, isPalmMute, isStaccato } = note as NoteModel;
  if (isDead || isPalmMute || isStaccato) return false;
  const rings = played.track.autoLetRing || isLetRing;
  const later = beatsAt(played, place).slice(place.beatIndex + 1);
  return later.every(({ notes, deadSlapped }) => rings && notes.length > 0 && !deadSlapped);
}

const beatsAt = (
  { track }: PlayedTrack,
  { barIndex, voiceIndex }: Pick<PlaceInTrack, "barIndex" | "voiceIndex">,
): readonly BeatModel[] => track.bars[barIndex]?.voices[voiceIndex]?.beats ?? [];

/**
 * The song as it is heard and drawn: notes are tied in it that go on with one before, and all others are struck. The very
 * same song when every tie leads somewhere.
 */
export const withTrueTies = remember(
  (song: SongModel): SongModel =>
    mapList(song, "tracks", (track) => withoutLooseTies(track, song.masterBars)),
);

/** A bar keeps the record that it got, whatever becomes of the others. */
const trueBars = new WeakMap<BarModel, { readonly loose: readonly OpenTie[]; readonly bar: BarModel }>();

const withoutLooseTies = rememberPair(
  (track: TrackModel, masterBars: readonly MasterBarModel[]): TrackModel =>
    mapList(track, "bars", (bar, barIndex) => {
      const loose = openTies(bar).filter(
        ({ note, ...place }) => !tieSource({ masterBars, track }, { barIndex, ...place }, note),
      );
      if (loose.length === 0) return bar;
      let known = trueBars.get(bar);
      if (!isSameList(known?.loose, loose)) {
        const notes = new Set<NoteModel>(loose.map(({ note }) => note));
        const struck = mapBeats(bar, (beat) =>
          mapList(beat, "notes", (note) =>
            notes.has(note) ? withField(note, "tiedToPrevious", null) : note,
          ),
        );
        known = { loose, bar: struck };
        trueBars.set(bar, known);
      }
      return known!.bar;
    }),
);

/** A tied note that its own bar doesn't lead to. */
interface OpenTie {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly note: NoteModel;
}

const openTies = remember(({ voices }: BarModel): readonly OpenTie[] =>
  voices.flatMap(({ beats }, voiceIndex) => {
    const last = new Map<string, NoteModel>();
    return beats.flatMap(({ notes }, beatIndex) => {
      const isLed = (note: NoteModel) => {
        const before = last.get(noteIdentityKey(note));
        return before !== undefined && before.fret === note.fret;
      };
      const open = notes.filter((note) => note.tiedToPrevious && !isLed(note));
      for (const note of notes) last.set(noteIdentityKey(note), note);
      return open.map((note) => ({ voiceIndex, beatIndex, note }));
    });
  }),
);
