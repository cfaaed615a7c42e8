import {
  type BeatModel,
  compact,
  type GraceNoteModel,
  graceStepsOf,
  mapGraceStepNotes,
  type NoteModel,
  type PercussionArticulation,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import type { BeatClipboardPayload, SourceArticulation } from "./payload.ts";
import { toRestBeat } from "./rest-beat.ts";

/**
 * The copied beats as the track can hold them, grace notes included: without notes on strings that it lacks, and
 * with its own kit's drums. Null when their notes are of another kind or a drum is missing.
 */
export function prepareBeatsForPaste(
  { beats, sourceArticulations }: BeatClipboardPayload,
  track: TrackModel,
): readonly BeatModel[] | null {
  const kind = trackKind(track);
  if (kind === "percussion") {
    return withDrumsOf(beats, sourceArticulations, track.percussionArticulations ?? []);
  }
  const key = kind === "strings" ? "string" : "octave";
  if (!beats.every((beat) => notesOf(beat).every((note) => key in note))) return null;
  return kind === "strings" ? beats.map((beat) => fitBeatToStrings(beat, track.tuning!.length)) : beats;
}

const notesOf = ({ notes, grace }: BeatModel): readonly (NoteModel | GraceNoteModel)[] => [
  ...notes,
  ...graceStepsOf(grace).flat(),
];

function fitBeatToStrings(beat: BeatModel, stringCount: number): BeatModel {
  const isThere = ({ string }: NoteModel | GraceNoteModel) => string! <= stringCount;
  if (notesOf(beat).every(isThere)) return beat;
  const notes = beat.notes.filter(isThere);
  if (notes.length === 0 && beat.notes.length > 0) return toRestBeat(beat);
  return withGrace({ ...beat, notes }, (steps) => steps.filter(isThere));
}

const withGrace = (
  beat: BeatModel,
  change: (notes: readonly GraceNoteModel[]) => readonly GraceNoteModel[],
): BeatModel =>
  beat.grace ? compact<BeatModel>({ ...beat, grace: mapGraceStepNotes(beat.grace, change) }) : beat;

function withDrumsOf(
  beats: readonly BeatModel[],
  source: readonly SourceArticulation[] | undefined,
  kit: readonly PercussionArticulation[],
): readonly BeatModel[] | null {
  const indexOf = drumFinder(source, kit);
  const prepared: BeatModel[] = [];
  const inKit = <Note extends NoteModel | GraceNoteModel>(notes: readonly Note[]): readonly Note[] =>
    notes.map((note) => ({ ...note, articulation: indexOf(note.articulation ?? -1) }));
  for (const beat of beats) {
    const found = withGrace({ ...beat, notes: inKit(beat.notes) }, inKit);
    const drums = new Set(found.notes.map((note) => note.articulation));
    const isMissing = notesOf(found).some((note) => note.articulation === -1);
    if (isMissing || drums.size < found.notes.length) return null;
    prepared.push(found);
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
