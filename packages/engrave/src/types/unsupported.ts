import type { BeatAddress } from "@quavrelle/model";

export type UnsupportedCategory = "staff" | "notation" | "modelData" | "layout";

/** Each code with the kind of thing that is not drawn. */
export const UNSUPPORTED_CODES = {
  "percussion-hidden": "staff",
  "tablature-hidden": "staff",
  "pitched-staff": "staff",
  "numbered-notation": "notation",
  "triplet-feel": "notation",
  "beaming-rule-duration": "notation",
  "slashed-beat": "notation",
  "timer-position": "notation",
  "multi-bar-rest": "modelData",
  "bar-display-scale": "layout",
} as const satisfies Record<string, UnsupportedCategory>;
export type UnsupportedCode = keyof typeof UNSUPPORTED_CODES;

/** Something that the score holds and the engraver does not draw. */
export interface UnsupportedItem {
  readonly category: UnsupportedCategory;
  readonly code: UnsupportedCode;
  readonly count: number;
  /** The first ones, at most 5. */
  readonly locations: readonly BeatAddress[];
}
