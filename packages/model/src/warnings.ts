import type { BeatAddress } from "./addresses.ts";
import type { IssueParams } from "./validate/issues.ts";

export type WarningCategory =
  "unsupportedTrack" | "structure" | "gpifReference" | "unsupportedTechnique" | "approximated" | "exportLoss";

/** Something that reading, repairing or exporting a song changed or lost, counted by code. */
export interface ConversionWarning {
  readonly category: WarningCategory;
  /** The message is "warning." and this. */
  readonly code: string;
  readonly count: number;
  /** The first places, at most five. */
  readonly sampleLocations: readonly BeatAddress[];
  /** Those of the first occurrence. */
  readonly params?: IssueParams;
}

const MAX_SAMPLES = 5;

interface Entry extends ConversionWarning {
  count: number;
  readonly sampleLocations: BeatAddress[];
}

/** Gathers the warnings of one conversion: one for each code, with its count and its first places. */
export class WarningCollector {
  readonly #entries = new Map<string, Entry>();

  get isEmpty(): boolean {
    return this.#entries.size === 0;
  }

  /** The first warning of a code fixes its category and params. */
  add(category: WarningCategory, code: string, params?: IssueParams, location?: BeatAddress): void {
    let entry = this.#entries.get(code);
    if (!entry) {
      entry = { category, code, count: 0, sampleLocations: [], ...(params && { params }) };
      this.#entries.set(code, entry);
    }
    entry.count += 1;
    if (location && entry.sampleLocations.length < MAX_SAMPLES) entry.sampleLocations.push(location);
  }

  /** In the order in which the codes first came. */
  toWarnings(): readonly ConversionWarning[] {
    return [...this.#entries.values()].map((entry) => ({
      ...entry,
      sampleLocations: [...entry.sampleLocations],
    }));
  }
}
