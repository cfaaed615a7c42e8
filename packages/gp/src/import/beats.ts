/*
 * Builds the beats of one voice in one bar from entries whose ties, whammies and lyrics are
 * already settled. convertVoice goes through them in order, sets grace beats aside and attaches
 * them to the next main beat, which convertBeat makes from rhythm, notes and effects. Warnings
 * share one closure that follows the growing list of beats, so the order of converting and pushing
 * decides where they point.
 */
import {
  type BeatModel,
  compact,
  type GraceModel,
  type GraceStepModel,
  graceDurationFor,
  type VoiceModel,
} from "@quavrelle/model";
import { addWarning } from "../warnings.ts";
import { flag } from "./absent.ts";
import { convertGraceNotes, convertNotes } from "./notes.ts";
import { readRhythm, tremoloValue } from "./rhythm.ts";
import { type StaffContext, type WarnAt, warnAt } from "./staff-context.ts";
import type { BeatEntry } from "./voice-lines.ts";
import { trimmedWhammy } from "./whammies.ts";

/** One bar of one voice. Grace beats become the grace notes of the beat that follows them. */
export function convertVoice(
  entries: readonly BeatEntry[],
  place: { readonly barIndex: number; readonly voiceIndex: number },
  context: StaffContext,
): VoiceModel {
  const { trackIndex, warnings } = context;
  const beats: BeatModel[] = [];
  let graceBeats: BeatEntry[] = [];
  // Looks up the length when called: after two finished beats, warnings about the third and about
  // its grace beats all carry index 2.
  const warn: WarnAt = (...warning) =>
    warnAt(warnings, { trackIndex, ...place, beatIndex: beats.length })(...warning);

  for (const entry of entries) {
    if (entry.effects.graceKind) {
      graceBeats.push(entry);
      continue;
    }
    const beat = convertBeat(entry, context, warn);
    const grace = convertGrace(graceBeats, context, warn);
    beats.push(grace ? { ...beat, grace } : beat);
    // Without a fresh list, the next beat would get the same grace notes again.
    graceBeats = [];
  }
  if (graceBeats.length > 0) {
    // Max guards a bar of grace beats alone, where the last index would be -1.
    const beatIndex = Math.max(0, beats.length - 1);
    addWarning(warnings, "grace-orphan", undefined, { trackIndex, ...place, beatIndex });
  }
  return { beats };
}

function convertBeat(entry: BeatEntry, context: StaffContext, warn: WarnAt): BeatModel {
  const { effects } = entry;
  const rhythm = readRhythm(entry.rhythm, warn);
  // The marks are relative to the beat's own value, so the rhythm has to be read first. If no
  // value fits, the beat warns and goes without tremolo.
  const tremoloPicking =
    effects.tremoloMarks === undefined ? undefined : tremoloValue(rhythm.duration, effects.tremoloMarks);
  if (effects.tremoloMarks !== undefined && !tremoloPicking) warn("tremolo-approximated");
  const notes = convertNotes(entry.notes, effects.vibrato, context, warn);
  // Tells notes that were lost from a beat that had none to begin with; both end as rests.
  if (notes.length === 0 && entry.notes.length > 0 && !effects.techniques.deadSlapped) {
    warn("empty-beat-approximated");
  }
  // Fields after the spread replace those of the same name in the techniques. A tap counts from
  // the parsed notes, even if the note itself didn't come through.
  return compact<BeatModel>({
    ...effects.techniques,
    duration: rhythm.duration,
    notes,
    dots: rhythm.dots,
    tuplet: rhythm.tuplet,
    chord: effects.chordId ? structuredClone(context.chords.get(effects.chordId)) : undefined,
    lyrics: entry.lyrics?.some((line) => line !== "") ? entry.lyrics : undefined,
    tremoloPicking,
    tap: flag(entry.notes.some(({ parsed }) => parsed.isTapped)),
    whammy: convertWhammy(entry, warn),
    isRest: flag(notes.length === 0),
  });
}

function convertWhammy({ whammy }: BeatEntry, warn: WarnAt): BeatModel["whammy"] {
  if (!whammy) return undefined;
  const trimmed = trimmedWhammy(whammy);
  if (trimmed.dropped > 0) warn("whammy-points-truncated", { dropped: trimmed.dropped });
  return trimmed.whammy;
}

/** Undefined without grace beats, or when the first of them has no notes. */
function convertGrace(
  graceBeats: readonly BeatEntry[],
  context: StaffContext,
  warn: WarnAt,
): GraceModel | undefined {
  const steps = graceBeats.map(({ effects, notes }): GraceStepModel => {
    // Only percussion staves lose bends on grace notes here.
    const losesBend =
      context.kind === "percussion" && notes.some(({ parsed }) => parsed.bendPoints.length > 0);
    if (effects.techniques.text || losesBend) warn("grace-effects-dropped");
    return compact<GraceStepModel>({
      notes: convertGraceNotes(notes, context, warn),
      computedBeamDirection: effects.techniques.computedBeamDirection,
    });
  });
  const [first, ...run] = steps;
  const type = graceBeats[0]?.effects.graceKind;
  // A silent first step drops the whole group, even when later steps have notes.
  if (!first || !type || first.notes.length === 0) return undefined;
  const duration = graceDurationFor(steps.length);
  // Up to three steps, a run without notes is left out; from four on it is kept even if silent.
  const hasRun = steps.length > 3 || run.some(({ notes }) => notes.length > 0);
  return hasRun ? { type, ...first, duration, run } : { type, ...first, duration };
}
