import type { BeatAddress, IssueParams, WarningCategory, WarningCollector } from "@quavrelle/model";

/**
 * Who raises a warning. "shared": every reader of songs may have to. "gpif-only": it is about how this format stores a
 * song. "resolved": nobody any more, since songs now hold what it said was lost. "baseline-only": kept free.
 */
type Disposition = "shared" | "gpif-only" | "resolved" | "baseline-only";

const ROWS = [
  ["articulation-unknown", "approximated", "shared"],
  ["duration-too-long", "approximated", "shared"],
  ["duration-too-short", "approximated", "shared"],
  ["overlapping-note-approximated", "approximated", "shared"],
  ["fret-beyond-neck", "approximated", "shared"],
  ["tremolo-approximated", "approximated", "resolved"],
  ["dots-clamped", "approximated", "shared"],
  ["whammy-points-truncated", "approximated", "shared"],
  ["note-shape-unknown", "structure", "shared"],
  ["empty-beat-approximated", "structure", "shared"],
  ["keyboard-tuning-dropped", "structure", "shared"],
  ["grace-orphan", "unsupportedTechnique", "shared"],
  ["grace-effects-dropped", "unsupportedTechnique", "gpif-only"],
  ["grace-run-approximated", "approximated", "resolved"],
  ["dead-slap-unsupported", "unsupportedTechnique", "resolved"],
  ["rhythm-ref-unresolved", "gpifReference", "gpif-only"],
  ["note-ref-unresolved", "gpifReference", "gpif-only"],
  ["beat-ref-unresolved", "gpifReference", "gpif-only"],
  ["voice-ref-unresolved", "gpifReference", "gpif-only"],
  ["track-ref-unresolved", "gpifReference", "gpif-only"],
  ["bar-ref-unresolved", "gpifReference", "gpif-only"],
  ["bar-voices-missing", "structure", "gpif-only"],
  ["no-master-bars", "structure", "gpif-only"],
  ["part-configuration-invalid", "structure", "gpif-only"],
  ["binary-stylesheet-invalid", "structure", "gpif-only"],
  ["voices-clamped", "approximated", "gpif-only"],
  ["layout-configuration-invalid", "structure", "gpif-only"],
  ["stylesheet-value-unexpected", "structure", "gpif-only"],
  ["beaming-unit-unknown", "structure", "gpif-only"],
  ["sound-automation-unresolved", "structure", "gpif-only"],
  ["display-scale-invalid", "structure", "gpif-only"],
  ["recording-left-out", "structure", "gpif-only"],
  ["dynamics-approximated", "approximated", "baseline-only"],
  ["trill-approximated", "approximated", "baseline-only"],
  ["trill-unsupported", "unsupportedTechnique", "baseline-only"],
  ["harmonic-unsupported", "unsupportedTechnique", "baseline-only"],
  ["grace-bend-unsupported", "unsupportedTechnique", "baseline-only"],
  ["no-initial-tempo", "structure", "baseline-only"],
  ["no-voices", "structure", "baseline-only"],
] as const satisfies readonly (readonly [code: string, WarningCategory, Disposition])[];

export type ImportWarningCode = (typeof ROWS)[number][0];

interface WarningDisposition {
  readonly code: ImportWarningCode;
  readonly category: WarningCategory;
  readonly disposition: Disposition;
}

/** Everything that an import may warn of. */
export const WARNING_DISPOSITIONS: readonly WarningDisposition[] = ROWS.map(
  ([code, category, disposition]) => ({ code, category, disposition }),
);

const byCode = new Map<string, WarningDisposition>(WARNING_DISPOSITIONS.map((row) => [row.code, row]));

/** Undefined for warnings of exports and repairs. */
export const warningDisposition = (code: string): WarningDisposition | undefined => byCode.get(code);

/** Adds a warning in the category of its code. */
export const addWarning = (
  warnings: WarningCollector,
  code: ImportWarningCode,
  params?: IssueParams,
  location?: BeatAddress,
): void => warnings.add(warningDisposition(code)!.category, code, params, location);

/** Adds a warning about the beat that is being read. */
export type WarnAt = (code: ImportWarningCode, params?: IssueParams) => void;

export const warnAt =
  (warnings: WarningCollector, location: BeatAddress): WarnAt =>
  (code, params) =>
    addWarning(warnings, code, params, location);
