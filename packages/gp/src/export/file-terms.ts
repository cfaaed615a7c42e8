import {
  type BarModel,
  compact,
  mapBeats,
  mapList,
  type NoteModel,
  repairSong,
  type SongModel,
  type SoundChange,
  type SustainPedal,
  staffGroups,
  type TrackModel,
} from "@quavrelle/model";
import { unlessEmpty } from "../gpif/values.ts";
import { withFileLevels } from "../import/levels.ts";
import { withoutUsual } from "../import/usual.ts";
import { harmonicNode } from "../tables/properties.ts";

/**
 * The song as a file puts it, so that one can be compared with the other: without what goes without saying, with a level
 * at each beat, harmonics at their nodes, and the pedal and the sounds of an instrument on its first staff.
 */
export function inFileTerms(song: SongModel): SongModel {
  const plain = withNodes(withFileLevels(withoutUsual(repairSong(song).song)));
  const tracks = staffGroups(plain).flatMap((group) => joined(group.map((index) => plain.tracks[index]!)));
  return { ...plain, tracks };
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
