import type { StaffBarContext } from "../types/context.ts";

/** What the marks around a staff depend on, besides the beats. */
export type EffectContext = Pick<
  StaffBarContext,
  "staffKind" | "trackStaves" | "hideDynamics" | "chordDiagramsInScore" | "autoLetRing" | "previousDynamics"
>;
