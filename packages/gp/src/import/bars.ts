/*
 * Turns a resolved staff into bar models. The beats of each voice are first lined up across the
 * whole staff, and passes for ties, legato, whammies and lyrics write their results into those
 * shared entries; the bars are converted after that, so the passes must come first. Each bar then
 * hands its slice of a line to convertVoice, which builds the beats and holds grace beats back
 * until the beat they lead into. Note values, dots and tuplets that the song can't hold are
 * replaced by near ones, with problems reported to the collector in the context. Stripping a
 * common "let ring" works on finished bars and copies them.
 */
import {
  type BarModel,
  type BeatModel,
  type Clef,
  compact,
  type GraceModel,
  type GraceStepModel,
  graceDurationFor,
  isCount,
  type KeySignature,
  MAX_VOICES,
  mapBeats,
  type NoteValue,
  notesOfBar,
  type Ottava,
  type SoundChange,
  type SustainPedal,
  type Tuplet,
  type VoiceModel,
} from "@quavrelle/model";
import type { ResolvedStaff } from "../gpif/structure.ts";
import { childText, flag, parseIntSafe, unlessEmpty } from "../gpif/values.ts";
import { X_PROPERTIES } from "../tables/properties.ts";
import { CLEF_WORDS, NOTE_VALUE_WORDS, OTTAVA_WORDS, SIMILE_MARK_WORDS } from "../tables/words.ts";
import { addWarning, type ImportWarningCode, type WarnAt, warnAt } from "../warnings.ts";
import { attributeValue, childElement } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { type BeatEntry, voiceLinesOf } from "./beat-records.ts";
import { type Jumps, resolveLegato, resolveTies, resolveWhammies } from "./connections.ts";
import { trimmedWhammy } from "./curves.ts";
import { applyTrackLyrics, type LyricsLine } from "./lyrics.ts";
import { readDisplayScale } from "./master-bars.ts";
import { convertGraceNotes, convertNotes, type StaffContext } from "./notes.ts";

/** What a track has at some of its bars, by their index. */
export interface BarExtras {
  readonly jumps: Jumps;
  /**
   * A hole means that the bar gets no key signature of its own.
   */
  readonly keySignatures: readonly (KeySignature | undefined)[];
  readonly sustainPedals: ReadonlyMap<number, readonly SustainPedal[]>;
  readonly soundChanges: ReadonlyMap<number, readonly SoundChange[]>;
  /**
   * They go to the first voice of the staff alone.
   */
  readonly lyrics: readonly LyricsLine[];
}

/** The bars of one staff. */
export function convertStaffBars(
  staff: ResolvedStaff,
  context: StaffContext,
  extras: BarExtras,
): readonly BarModel[] {
  // Indexed by voice, then by bar. The passes below return nothing that is used here: they change
  // the entries, which convertVoice reads later.
  const lines = voiceLinesOf(staff);
  for (const line of lines) {
    resolveTies(line, context.kind === "percussion", extras.jumps);
    if (context.kind === "strings") resolveLegato(line);
    resolveWhammies(line);
  }
  if (lines[0]) applyTrackLyrics(lines[0], extras.lyrics);

  // Both live outside the callback, so a bar without an element repeats what the last bar with one
  // had. An element replaces both, even with undefined when its words aren't known. The bars must
  // therefore be visited in order.
  let clef: Clef | undefined;
  let clefOttava: Ottava | undefined;
  return staff.bars.map(({ element, hasMoreVoices, voices }, barIndex) => {
    // Warnings about the bar as a whole point at its first voice and beat.
    const location = { trackIndex: context.trackIndex, barIndex, voiceIndex: 0, beatIndex: 0 };
    if (element) {
      clef = CLEF_WORDS.read(childText(element, "Clef"));
      clefOttava = OTTAVA_WORDS.read(childText(element, "Ottavia"));
    }
    const key = extras.keySignatures[barIndex];
    if (hasMoreVoices) {
      addWarning(context.warnings, "voices-clamped", { max: MAX_VOICES }, location);
    }
    // The voices give just the count here; their beats come from the lines, where the passes left
    // their results. Empty voices at the end are cut below, but those in between stay, so that the
    // indexes hold: with beats in voices 0 and 2 of four, three are kept.
    const converted = voices.map((_, voiceIndex) =>
      convertVoice(lines[voiceIndex]?.[barIndex] ?? [], { barIndex, voiceIndex }, context),
    );
    // Unlike the clef, the simile mark and the display scale aren't carried on from an earlier
    // bar. The key is copied, so the model doesn't share the object in the extras.
    return compact<BarModel>({
      simileMark: element ? SIMILE_MARK_WORDS.read(childText(element, "SimileMark")) : undefined,
      displayScale: element
        ? readDisplayScale(element, X_PROPERTIES.barScale, location, context.warnings)
        : undefined,
      clef,
      clefOttava,
      sustainPedals: unlessEmpty(extras.sustainPedals.get(barIndex)),
      keySignature: key && { ...key },
      soundChanges: unlessEmpty(extras.soundChanges.get(barIndex)),
      voices: withoutTrailingEmpty(converted),
    });
  });
}

/** The first voice always stays. */
const withoutTrailingEmpty = (voices: readonly VoiceModel[]): readonly VoiceModel[] =>
  voices.slice(0, Math.max(1, voices.findLastIndex(({ beats }) => beats.length > 0) + 1));

/**
 * The bars without "let ring" on their notes, when all of them have it; undefined otherwise. The track says
 * it then once.
 */
export function withoutCommonLetRing(bars: readonly BarModel[]): readonly BarModel[] | undefined {
  const notes = bars.flatMap(notesOfBar);
  // The check for no notes is needed, as "every" is true of an empty list and a silent track would
  // count as ringing.
  if (notes.length === 0 || !notes.every((note) => note.isLetRing)) return undefined;
  // Makes new beats and notes, so the bars passed in keep theirs.
  const quiet = (beat: BeatModel): BeatModel => ({
    ...beat,
    notes: beat.notes.map(({ isLetRing: _, ...note }) => note),
  });
  return bars.map((bar) => mapBeats(bar, quiet));
}

/** One bar of one voice. Grace beats become the grace notes of the beat that follows them. */
function convertVoice(
  entries: readonly BeatEntry[],
  place: { readonly barIndex: number; readonly voiceIndex: number },
  context: StaffContext,
): VoiceModel {
  const { trackIndex, warnings } = context;
  const beats: BeatModel[] = [];
  let graceBeats: BeatEntry[] = [];
  // Reads the length at the time of the call, which is the index that the beat in progress will
  // get. Two grace beats and the main beat that opens a bar all warn at index 0.
  const warn: WarnAt = (...warning) =>
    warnAt(warnings, { trackIndex, ...place, beatIndex: beats.length })(...warning);

  for (const entry of entries) {
    if (entry.effects.graceKind) {
      graceBeats.push(entry);
      continue;
    }
    const beat = convertBeat(entry, context, warn);
    // Must run before the push, or warnings about the grace beats would point one beat too far.
    const grace = convertGrace(graceBeats, context, warn);
    beats.push(grace ? { ...beat, grace } : beat);
    graceBeats = [];
  }
  // Grace beats don't reach over the bar line: those left at the end are dropped, and the warning
  // names the last beat there is, or 0 when the bar holds nothing else.
  if (graceBeats.length > 0) {
    const beatIndex = Math.max(0, beats.length - 1);
    addWarning(warnings, "grace-orphan", undefined, { trackIndex, ...place, beatIndex });
  }
  return { beats };
}

function convertBeat(entry: BeatEntry, context: StaffContext, warn: WarnAt): BeatModel {
  const { effects } = entry;
  const rhythm = readRhythm(entry.rhythm, warn);
  const notes = convertNotes(entry.notes, effects.vibrato, context, warn);
  // The file had notes but none came through, so the beat turns into a rest. One written without
  // notes is a rest anyway and needs no warning, nor does a dead slap.
  if (notes.length === 0 && entry.notes.length > 0 && !effects.techniques.deadSlapped) {
    warn("empty-beat-approximated");
  }
  // The techniques are spread first, so the fields after them win. The chord is cloned because
  // several beats can name the same one; an id without a chord gives undefined. One lyric line
  // with text keeps the empty ones too, so each stays in its place.
  return compact<BeatModel>({
    ...effects.techniques,
    duration: rhythm.duration,
    notes,
    dots: rhythm.dots,
    tuplet: rhythm.tuplet,
    chord: effects.chordId ? structuredClone(context.chords.get(effects.chordId)) : undefined,
    lyrics: entry.lyrics?.some((line) => line !== "") ? entry.lyrics : undefined,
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
    const losesBend =
      context.kind === "percussion" && notes.some(({ parsed }) => parsed.bendPoints.length > 0);
    // A step keeps just its notes and the computed beam direction, so text has nowhere to go. The
    // warning comes once for a grace beat, even if it loses both.
    if (effects.techniques.text || losesBend) warn("grace-effects-dropped");
    return compact<GraceStepModel>({
      notes: convertGraceNotes(notes, context, warn),
      computedBeamDirection: effects.techniques.computedBeamDirection,
    });
  });
  // The first step's fields become those of the grace model itself, and the type is taken from the
  // first grace beat, whatever the later ones say.
  const [first, ...run] = steps;
  const type = graceBeats[0]?.effects.graceKind;
  if (!first || !type || first.notes.length === 0) return undefined;
  // Steps without notes count too: a first step with notes and a silent second one give the
  // duration for two, though the run is then left out.
  const duration = graceDurationFor(steps.length);
  const hasRun = steps.length > 3 || run.some(({ notes }) => notes.length > 0);
  return hasRun ? { type, ...first, duration, run } : { type, ...first, duration };
}

interface Rhythm {
  readonly duration: NoteValue;
  readonly dots: 1 | 2 | undefined;
  readonly tuplet: Tuplet | undefined;
}

/**
 * Tied to the type 1 | 2 in Rhythm and to the last line of readDots, which must change along with
 * it.
 */
const MAX_DOTS = 2;

/** Note values that the song lacks, by the warning about what stands in for them. */
const OTHER_VALUES: ReadonlyMap<string | null, readonly [NoteValue, ImportWarningCode]> = new Map([
  ["Long", ["whole", "duration-too-long"]],
  ["DoubleWhole", ["whole", "duration-too-long"]],
  ["128th", ["sixtyFourth", "duration-too-short"]],
  ["256th", ["sixtyFourth", "duration-too-short"]],
]);

/** A beat without a rhythm is a quarter. */
function readRhythm(element: XmlElement | null, warn: WarnAt): Rhythm {
  if (!element) return { duration: "quarter", dots: undefined, tuplet: undefined };
  const text = childText(element, "NoteValue");
  const [other, problem] = OTHER_VALUES.get(text) ?? [];
  if (problem) warn(problem);
  return {
    duration: NOTE_VALUE_WORDS.read(text) ?? other ?? "quarter",
    dots: readDots(childElement(element, "AugmentationDot"), warn),
    tuplet: readTuplet(childElement(element, "PrimaryTuplet")),
  };
}

/**
 * A count of 3 warns and gives 2; zero or less means no dots.
 */
function readDots(element: XmlElement | null, warn: WarnAt): 1 | 2 | undefined {
  const count = parseIntSafe(element && attributeValue(element, "count"), 0);
  if (count > MAX_DOTS) warn("dots-clamped", { max: MAX_DOTS });
  if (count <= 0) return undefined;
  return count === 1 ? 1 : 2;
}

/** A song counts at least two in the time of two, so the file's 2:1 is read as 4:2. */
function readTuplet(element: XmlElement | null): Tuplet | undefined {
  // The fallback of -1 is no valid count, so a missing element or number ends in no tuplet.
  const number = (name: string): number => parseIntSafe(element && attributeValue(element, name), -1);
  const [numerator, denominator] = [number("num"), number("den")];
  if (!isCount(numerator, 1) || !isCount(denominator, 1)) return undefined;
  if (numerator === 1 && denominator === 1) return undefined;
  // Doubling both keeps the ratio: 3:1 becomes 6:2, while 3:2 stays. 1:1 has to be turned away
  // before this, or it would come out as 2:2.
  const factor = Math.min(numerator, denominator) === 1 ? 2 : 1;
  return { numerator: factor * numerator, denominator: factor * denominator };
}
