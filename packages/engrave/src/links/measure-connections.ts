import type { BarModel } from "@quavrelle/model";
import type { BarConnections } from "../types/connections.ts";
import type { StaffKind } from "../types/staff.ts";

/** Shared by every bar without notes that can be linked. */
export const NO_CONNECTIONS: BarConnections = {
  links: [],
  marks: [],
  firstNotes: new Map(),
  lastNotes: new Map(),
};

/** The ties, hammer-ons and slides of a bar, and the notes that those of its neighbours lead to. */
export function measureBarConnections(_bar: BarModel, _staffKind: StaffKind): BarConnections {
  return NO_CONNECTIONS;
}
