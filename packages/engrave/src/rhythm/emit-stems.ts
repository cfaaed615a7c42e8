import type { NoteValue, StemDirection } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { BeamGroup, StemPlan } from "../types/rhythm.ts";
import type { StaffKind } from "../types/staff.ts";

/** Pixels from the system's top. */
export interface StemContext {
  readonly beams: readonly BeamGroup[];
  readonly plan: StemPlan | null;
  /** X of a beat's stem; undefined for a beat that was not drawn. */
  readonly xOf: (voiceIndex: number, beatIndex: number) => number | undefined;
  readonly staffTop: number;
  /** Where stems that point down begin: below the frets on tablature. */
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** On tablature only the first two voices show their rhythm. */
export function visibleVoices<Group extends { readonly voiceIndex: number }>(
  groups: readonly Group[],
  kind: StaffKind,
): readonly Group[] {
  return kind === "tab" ? groups.filter((group) => group.voiceIndex < 2) : groups;
}

/** Stems, flags and beams of a staff bar. */
export function emitStems(_context: StemContext): readonly Primitive[] {
  return [];
}

export interface GraceStemRequest {
  readonly x: number;
  readonly direction: StemDirection;
  readonly duration: NoteValue;
  /** Y of the head where the stem begins and of the one it passes last; undefined on tablature. */
  readonly heads: { readonly foot: number; readonly far: number } | undefined;
  readonly staffTop: number;
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  /** Already scaled for grace notes. */
  readonly pxPerSpace: number;
}

/** The stem and flag of a grace note. */
export function emitGraceStem(_request: GraceStemRequest): readonly Primitive[] {
  return [];
}
