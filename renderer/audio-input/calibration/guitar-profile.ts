/*
 * Turns a calibration session into the values a saved guitar needs. Strings that are ready have
 * their agreeing samples converted to open string values and reduced to one median; the others
 * fall back to the factory profile. The result keeps the source of each value beside it, and a
 * profile is built from it only when the values are complete and at least one was measured.
 */
import type { GuitarProfile } from "../../contracts/index.ts";
import {
  defaultStiffnessProfile,
  type StringStiffness,
  soundingInharmonicity,
} from "../strings/stiffness.ts";
import {
  type CalibrationSession,
  type CalibrationString,
  consensusSamples,
  logSpreadOf,
  statusOf,
} from "./calibration-session.ts";

/** What a calibration has come to; lowest string first. */
export interface CalibrationResult {
  /** Null while a string is neither measured nor known from the factory. */
  readonly stiffness: StringStiffness | null;
  /**
   * In the same order as openB, so an index means the same string in both.
   */
  readonly strings: GuitarProfile["strings"];
  readonly measuredCount: number;
}

/**
 * An empty list in measured stands for a string that isn't ready, and source, sampleCount and the
 * fallback all follow from it.
 */
export function calibrationResultOf({ setup, strings }: CalibrationSession): CalibrationResult {
  // Ready implies a target, which openValues relies on. With capo 2 and fret 10 it divides by 2 **
  // (12 / 6), which is 4.
  const measured = strings.map((string) =>
    statusOf(string) === "ready" ? openValues(string, setup.capo) : [],
  );
  // The capo is set to 0 here because these are values of the open strings, as the measured ones
  // are once capo and fret are divided out.
  const openB = measured.map((values, index) =>
    values.length > 0
      ? medianInLogSpace(values)
      : soundingInharmonicity(defaultStiffnessProfile, strings.length - index, 0, { ...setup, capo: 0 }),
  );
  // A single null in openB voids the whole stiffness. The sampleCount can be 2, since the sample
  // furthest off may have been left out.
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

/**
 * Needs at least one value. With three, both indexes are 1 and the root gives back the middle
 * value; with two, they are 0 and 1 and it gives the geometric mean.
 */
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
