import {
  type BeatModel,
  isPercussionNote,
  isPitchedNote,
  isStringNote,
  type PercussionArticulation,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import type { BeatClipboardPayload, SourceArticulation } from "./payload.ts";
import { toRestBeat } from "./rest-beat.ts";

/**
 * The copied beats as the track can hold them: without notes on strings that it lacks, and with its own
 * kit's drums. Null when their notes are of another kind or a drum is missing.
 */
export function prepareBeatsForPaste(
  { beats, sourceArticulations }: BeatClipboardPayload,
  track: TrackModel,
): readonly BeatModel[] | null {
  const kind = trackKind(track);
  if (kind === "percussion") {
    return withDrumsOf(beats, sourceArticulations, track.percussionArticulations ?? []);
  }
  const isOfKind = kind === "strings" ? isStringNote : isPitchedNote;
  if (!beats.every(({ notes }) => notes.every(isOfKind))) return null;
  return kind === "strings" ? beats.map((beat) => fitBeatToStrings(beat, track.tuning!.length)) : beats;
}

function fitBeatToStrings(beat: BeatModel, stringCount: number): BeatModel {
  const notes = beat.notes.filter((note) => note.string! <= stringCount);
  if (notes.length === beat.notes.length) return beat;
  return notes.length > 0 ? { ...beat, notes } : toRestBeat(beat);
}

function withDrumsOf(
  beats: readonly BeatModel[],
  source: readonly SourceArticulation[] | undefined,
  kit: readonly PercussionArticulation[],
): readonly BeatModel[] | null {
  const indexOf = drumFinder(source, kit);
  const prepared: BeatModel[] = [];
  for (const beat of beats) {
    if (!beat.notes.every(isPercussionNote)) return null;
    const notes = beat.notes.map((note) => ({ ...note, articulation: indexOf(note.articulation) }));
    const drums = new Set(notes.map((note) => note.articulation));
    if (drums.has(-1) || drums.size < notes.length) return null;
    prepared.push({ ...beat, notes });
  }
  return prepared;
}

/**
 * Where the track's kit has the drum that a copied index means, or −1. Drums are the same by id, the last
 * one where a kit repeats it; within one kit every index means itself.
 */
function drumFinder(
  source: readonly SourceArticulation[] | undefined,
  kit: readonly PercussionArticulation[],
): (articulation: number) => number {
  if (!source || isSameKit(source, kit)) return (articulation) => (kit[articulation] ? articulation : -1);
  const lastWinsIndexById = new Map(kit.map(({ id }, index) => [id, index]));
  return (articulation) => lastWinsIndexById.get(source[articulation]?.id ?? Number.NaN) ?? -1;
}

const isSameKit = (a: readonly SourceArticulation[], b: readonly SourceArticulation[]): boolean =>
  a.length === b.length &&
  a.every(({ id, outputMidiNumber }, at) => {
    const other = b[at];
    return id === other?.id && outputMidiNumber === other.outputMidiNumber;
  });
