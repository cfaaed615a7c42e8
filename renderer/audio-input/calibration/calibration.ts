import { clamp, replaceAt } from "@quavrelle/model";
import type { CaptureNoteEvent } from "../analysis/capture-analyzer.ts";
import { usableInharmonicity } from "../analysis/inharmonicity.ts";
import { midiOfFrequency } from "../analysis/pitch.ts";
import {
  defaultStiffnessProfile,
  type GuitarProfile,
  type StringSetup,
  type StringStiffness,
  soundingInharmonicity,
} from "../guitars.ts";

/** The strings of a guitar while they are measured, lowest first. */
export interface CalibrationSession {
  readonly setup: StringSetup;
  readonly strings: readonly CalibrationString[];
}

/** What has been heard of one string. */
export interface CalibrationString {
  /** Null for a string that has no place of its own. */
  readonly target: CalibrationTarget | null;
  /** The inharmonicity of its last plucks. */
  readonly samples: readonly number[];
  readonly misses: number;
  readonly lastCents: number | null;
}

/** What to play on a string; the fret counts from the capo. */
interface CalibrationTarget {
  readonly string: number;
  readonly fret: number;
  readonly midi: number;
}

/** What a note did for the calibration. */
export type CalibrationOutcome =
  | {
      readonly kind: "accepted" | "finished" | "unstable" | "unmeasured" | "complete";
      readonly string: number;
    }
  | { readonly kind: "outOfTune"; readonly string: number; readonly cents: number }
  | { readonly kind: "notTarget"; readonly midi: number };

type CalibrationStatus =
  | "unavailable"
  | "waiting"
  | "unmeasurable"
  | "collecting"
  /** The plucks don't agree. */
  | "unstable"
  | "ready";

export const MAX_CALIBRATION_FRET = 12;

export const SAMPLES_PER_STRING = 3;
/** How far out of tune a string may be to be measured. */
export const MAX_CENTS = 20;
/** After so many plucks that gave nothing, a string counts as one that can't be measured. */
const MAX_MISSES = 3;
/** How far apart measurements of one string may lie, as a logarithm. */
const MAX_SPREAD = 0.25;

export const startCalibration = (setup: StringSetup): CalibrationSession => ({
  setup,
  strings: calibrationTargets(setup).map(untouched),
});

export function addCalibrationNote(
  session: CalibrationSession,
  note: CaptureNoteEvent,
  a4Hz: number,
): { readonly session: CalibrationSession; readonly outcome: CalibrationOutcome } {
  const { inharmonicity } = note;
  const b = usableInharmonicity(inharmonicity);
  // The fundamental alone: the partials of a stiff string make it sound sharper than it is.
  const measured = b && inharmonicity ? midiOfFrequency(inharmonicity.f0, a4Hz) : null;
  const midi = measured === null ? note.midi : Math.round(measured);
  const heard = stringOfMidi(session, midi);
  if (!heard?.target) return { session, outcome: { kind: "notTarget", midi } };
  const { string } = heard.target;
  if (statusOf(heard) === "ready") return { session, outcome: { kind: "complete", string } };
  const change = (fields: Partial<CalibrationString>) => withString(session, heard, { ...heard, ...fields });
  if (!b || measured === null)
    return {
      session: change({ misses: heard.misses + 1, lastCents: null }),
      outcome: { kind: "unmeasured", string },
    };

  const cents = (measured - midi) * 100;
  if (Math.abs(cents) > MAX_CENTS)
    return { session: change({ lastCents: cents }), outcome: { kind: "outOfTune", string, cents } };
  const samples = [...heard.samples, b].slice(-SAMPLES_PER_STRING);
  const changed = change({ samples, lastCents: cents });
  const status = statusOf({ ...heard, samples });
  const kind = status === "ready" ? "finished" : status === "unstable" ? "unstable" : "accepted";
  return { session: changed, outcome: { kind, string } };
}

/** Forgets what was heard of one string. */
export const resetCalibrationString = (session: CalibrationSession, string: CalibrationString) =>
  withString(session, string, untouched(string.target));

/** The string that sounds so at its target; undefined for none. */
export const stringOfMidi = ({ strings }: CalibrationSession, midi: number): CalibrationString | undefined =>
  strings.find(({ target }) => target?.midi === midi);

export function statusOf({ target, samples, misses }: CalibrationString): CalibrationStatus {
  if (!target) return "unavailable";
  if (samples.length === 0) return misses >= MAX_MISSES ? "unmeasurable" : "waiting";
  if (samples.length < SAMPLES_PER_STRING) return "collecting";
  return consensusSamples(samples) ? "ready" : "unstable";
}

const untouched = (target: CalibrationTarget | null): CalibrationString => ({
  target,
  samples: [],
  misses: 0,
  lastCents: null,
});

const withString = (
  { setup, strings }: CalibrationSession,
  before: CalibrationString,
  after: CalibrationString,
): CalibrationSession => ({ setup, strings: replaceAt(strings, strings.indexOf(before), after) });

/** The measurements that agree: all, or all but the one furthest off. Null when even those don't. */
function consensusSamples(samples: readonly number[]): readonly number[] | null {
  if (logSpreadOf(samples) <= MAX_SPREAD) return samples;
  if (samples.length < SAMPLES_PER_STRING) return null;
  const sorted = samples.toSorted((a, b) => a - b);
  const [upper, lower] = [sorted.slice(1), sorted.slice(0, -1)];
  const closer = logSpreadOf(upper) <= logSpreadOf(lower) ? upper : lower;
  return logSpreadOf(closer) <= MAX_SPREAD ? closer : null;
}

/** How far apart the values lie, as a logarithm. */
const logSpreadOf = (values: readonly number[]): number =>
  values.length < 2 ? 0 : Math.log(Math.max(...values) / Math.min(...values));

/** High enough for partials to be far apart, and low enough for many of them. */
const BEST_MIDI = 62;

/**
 * One place on each string, lowest string first, that sounds like no other: so a note tells its string. Null where
 * none is left.
 */
function calibrationTargets({ openMidi, capo }: StringSetup): readonly (CalibrationTarget | null)[] {
  const targets: (CalibrationTarget | null)[] = openMidi.map(() => null);
  const taken = new Set<number>();
  const highestFirst = openMidi
    .map((midi, index) => ({ open: midi + capo, index }))
    .sort((a, b) => b.open - a.open || b.index - a.index);
  for (const { open, index } of highestFirst) {
    const best = clamp(BEST_MIDI - open, 0, MAX_CALIBRATION_FRET);
    const fret = fretsAround(best).find((candidate) => !taken.has(open + candidate));
    if (fret === undefined) continue;
    taken.add(open + fret);
    targets[index] = { string: openMidi.length - index, fret, midi: open + fret };
  }
  return targets;
}

/** The frets of the string, the nearest to the given one first, and of two the lower. */
const fretsAround = (fret: number): readonly number[] =>
  Array.from({ length: MAX_CALIBRATION_FRET + 1 }, (_, other) => other).sort(
    (a, b) => Math.abs(a - fret) - Math.abs(b - fret) || a - b,
  );

/** What a calibration has come to; lowest string first. */
export interface CalibrationResult {
  /** Null while a string is neither measured nor known from the factory. */
  readonly stiffness: StringStiffness | null;
  readonly strings: GuitarProfile["strings"];
  readonly measuredCount: number;
}

export function calibrationResultOf({ setup, strings }: CalibrationSession): CalibrationResult {
  const measured = strings.map((string) =>
    statusOf(string) === "ready" ? openValues(string, setup.capo) : [],
  );
  const openB = measured.map((values, index) =>
    values.length > 0
      ? medianInLogSpace(values)
      : soundingInharmonicity(defaultStiffnessProfile, strings.length - index, 0, { ...setup, capo: 0 }),
  );
  return {
    stiffness:
      openB.length > 0 && openB.every((b) => b !== null) ? { openB, openMidi: setup.openMidi } : null,
    strings: measured.map((values) => ({
      source: values.length > 0 ? "measured" : "default",
      sampleCount: values.length,
      spread: logSpreadOf(values),
    })),
    measuredCount: measured.filter((values) => values.length > 0).length,
  };
}

/** What the open string would have measured. */
const openValues = ({ target, samples }: CalibrationString, capo: number): readonly number[] =>
  (consensusSamples(samples) ?? []).map((b) => b / 2 ** ((capo + target!.fret) / 6));

function medianInLogSpace(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const lower = sorted[Math.floor((sorted.length - 1) / 2)]!;
  return Math.sqrt(lower * sorted[Math.floor(sorted.length / 2)]!);
}

/** Null when not one string was measured, or one is missing. */
export const buildGuitarProfile = (
  { stiffness, strings, measuredCount }: CalibrationResult,
  identity: Pick<GuitarProfile, "id" | "name" | "measuredAt">,
): GuitarProfile | null => (stiffness && measuredCount > 0 ? { ...identity, stiffness, strings } : null);
