import {
  type BeatModel,
  defaultArticulationIndexForId,
  type GraceModel,
  type NoteValue,
  type PercussionNoteModel,
} from "@quavrelle/model";
import type { BeatExtras } from "./strings.ts";

type DrumExtras = Omit<PercussionNoteModel, "articulation">;

/** A General MIDI drum number, alone or with the way in which it is hit. */
export type DrumItem = number | { readonly gm: number; readonly effects: DrumExtras };

/** Throws when the default kit lacks the drum: a wrong number would otherwise be a wrong sound. */
export function drumNote(gm: number, extras?: DrumExtras): PercussionNoteModel {
  const articulation = defaultArticulationIndexForId(gm);
  if (articulation < 0) throw new Error(`GM drum number ${gm} is not in the GP7 default table`);
  return { articulation, ...extras };
}

export const drumBeat = (
  items: readonly DrumItem[],
  duration: NoteValue,
  beatExtras?: BeatExtras,
): BeatModel => ({
  duration,
  ...beatExtras,
  notes: items
    .map((item) => (typeof item === "number" ? drumNote(item) : drumNote(item.gm, item.effects)))
    .sort((a, b) => a.articulation - b.articulation),
});

export const ghost = (gm: number): DrumItem => ({ gm, effects: { isGhost: true } });

/** A soft stroke right before the beat. */
export const flam = (gm: number): GraceModel => ({
  type: "beforeBeat",
  duration: "eighth",
  notes: [{ articulation: drumNote(gm).articulation }],
});
