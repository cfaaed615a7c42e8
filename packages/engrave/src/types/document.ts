import type { BeatAddress } from "@quavrelle/model";
import type { PaintableDocument, PrimitiveSegment, Rect } from "@quavrelle/paint";
import type { StaffFrame } from "../draw-bars.ts";
import type { StaffKind } from "./staff.ts";

/** A beat, or a step of its grace notes. */
export interface EngravedAddress extends BeatAddress {
  readonly isGrace?: true;
  /** Absent: 0. */
  readonly graceIndex?: number;
}

/** Where a beat was drawn on one staff. */
export interface BeatGeometry {
  readonly address: EngravedAddress;
  /** The beat's whole column over the staff. */
  readonly rect: Rect;
  /** Its notes within the column. */
  readonly bodyRect: Rect;
  /** From the start of the bar. */
  readonly tick: number;
}

/** A drawn system. Pixels from the system's own top. */
export interface EmittedSystem {
  /** In painting order. A bar that was not drawn anew keeps its list. */
  readonly segments: readonly PrimitiveSegment[];
  /** Equal keys mean equal primitives. */
  readonly contentKey: string;
  /** By staff: what its bars were drawn with. */
  readonly frames: readonly StaffFrame[];
}

export interface AddressVoice {
  readonly beats: readonly (BeatGeometry | undefined)[];
  /** By beat, then by grace step. */
  readonly graceBeats: readonly (readonly (BeatGeometry | undefined)[] | undefined)[];
}

export interface AddressBar {
  readonly voices: readonly AddressVoice[];
}

export interface AddressStaff {
  readonly kind: StaffKind;
  /** One for each bar of the song; without voices where nothing was drawn. */
  readonly bars: readonly AddressBar[];
}

/** Where every beat stands in the document: tracks by index, their staves from top to bottom. */
export interface AddressIndex {
  readonly tracks: readonly { readonly staves: readonly AddressStaff[] }[];
}

/** A staff's band of a system. The bands of a system leave no gap. */
export interface HitStaff {
  readonly trackIndex: number;
  readonly kind: StaffKind;
  readonly top: number;
  readonly bottom: number;
  readonly lineTop: number;
  readonly lineGap: number;
  readonly lineCount: number;
}

export interface HitBeat {
  readonly beatIndex: number;
  readonly x: number;
  readonly end: number;
  readonly isGrace?: true;
  /** Absent: 0. */
  readonly graceIndex?: number;
}

/** The beats of each voice fill the bar without a gap. */
export interface HitStaffBar {
  readonly voices: readonly { readonly voiceIndex: number; readonly beats: readonly HitBeat[] }[];
}

export interface HitBar {
  readonly barIndex: number;
  readonly x: number;
  readonly end: number;
  /** In the order of the system's staves. */
  readonly staves: readonly HitStaffBar[];
}

export interface HitSystem {
  readonly top: number;
  readonly bottom: number;
  readonly staves: readonly HitStaff[];
  readonly bars: readonly HitBar[];
}

/** From a point to a beat: one entry for each system, in document pixels. */
export interface HitIndex {
  readonly systems: readonly HitSystem[];
}

/** An engraved score: what to paint, and where every beat is. */
export interface EngravedDocument extends PaintableDocument {
  readonly addressIndex: AddressIndex;
  readonly hitIndex: HitIndex;
  readonly version: 1;
}
