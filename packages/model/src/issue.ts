import type { BeatAddress } from "./places/position.ts";

/** Values that a message puts in its text. */
export type IssueParams = Readonly<Record<string, string | number>>;

/** As much of the place as is known. */
export interface IssueLocation extends Partial<BeatAddress> {
  /** Inside the beat's grace notes. */
  readonly inGrace?: true;
}

/** Something wrong in a song. Errors keep it from being saved, warnings do not. */
export interface ValidationIssue {
  readonly severity: "error" | "warning";
  /** The message is "validation." and this. */
  readonly code: string;
  readonly params?: IssueParams;
  readonly location?: IssueLocation;
}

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
