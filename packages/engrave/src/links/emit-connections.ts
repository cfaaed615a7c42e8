import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { SystemLink, SystemMark } from "../types/connections.ts";
import type { NoteAnchorLookup } from "./note-anchors.ts";

/** Pixels from the system's top. */
export interface ConnectionContext {
  readonly links: readonly SystemLink[];
  readonly marks: readonly SystemMark[];
  /** Undefined for a bar outside the system. */
  readonly anchorsOf: (barIndex: number) => NoteAnchorLookup | undefined;
  readonly staff: AlignedStaff;
  readonly systemLeft: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** Ties, hammer-ons and slides of one staff of a system. */
export function emitConnections(_context: ConnectionContext): readonly Primitive[] {
  return [];
}
