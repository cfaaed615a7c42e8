import type { BarModel, BeatAddress, TrackModel } from "@quavrelle/model";
import type { PaintableDocument, Rect } from "@quavrelle/paint";
import type { SystemDrawing } from "../emit-system.ts";
import type { AlignedSystem, BarStack, StaffFit } from "./aligned.ts";
import type { MasterBarInput, StaffKind } from "./context.ts";
import type { MeasuredBar, UnsupportedItem } from "./measured.ts";

export interface EngraveResult {
  readonly document: EngravedDocument;
  readonly session: EngraveSession;
  readonly unsupported: readonly UnsupportedItem[];
}

/** An engraved score: what to paint, and where every beat is. */
export interface EngravedDocument extends PaintableDocument {
  readonly addressIndex: AddressIndex;
  readonly hitIndex: HitIndex;
  readonly version: 1;
}

/** Where every beat stands in the document: tracks by index, their staves from top to bottom. */
export interface AddressIndex {
  readonly tracks: readonly { readonly staves: readonly AddressStaff[] }[];
}

export interface AddressStaff {
  readonly kind: StaffKind;
  /** None where nothing was drawn. */
  voicesIn(barIndex: number): readonly AddressVoice[];
}

export interface AddressVoice {
  readonly beats: readonly (BeatGeometry | undefined)[];
  /** By beat, then by grace step. */
  readonly graceBeats: readonly (readonly (BeatGeometry | undefined)[] | undefined)[];
}

/** Where a beat was drawn on one staff. */
export interface BeatGeometry {
  readonly address: EngravedAddress;
  /** The beat's whole column over the staff. */
  readonly rect: Rect;
  /** Its notes or its rest within the column. */
  readonly bodyRect: Rect;
  readonly notes: readonly DrawnNote[];
  /** What is drawn of a rest or a dead slap. Rests that are as long as each other share their sign. */
  readonly sign?: Rect;
  /** From the start of the bar. */
  readonly tick: number;
}

/** A notehead or a fret. */
export interface DrawnNote {
  /** Half line gaps down from the top line. */
  readonly steps: number;
  /** From 1; negative or undefined off string tracks. */
  readonly string: number | undefined;
  /** From side to side, where it doesn't have the beat's body for itself. */
  readonly span?: Pick<Rect, "x" | "width">;
  /** A small head: the note is bent to its pitch, or from there. */
  readonly isSmall?: true;
}

/** A beat, or a step of its grace notes. */
export interface EngravedAddress extends BeatAddress {
  readonly isGrace?: true;
  /** Absent: 0. */
  readonly graceIndex?: number;
}

/** From a point to a beat: one entry for each system, in document pixels. */
export interface HitIndex {
  readonly systems: readonly HitSystem[];
}

export interface HitSystem {
  readonly top: number;
  readonly bottom: number;
  readonly staves: readonly HitStaff[];
  readonly bars: readonly HitBar[];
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

export interface HitBar {
  readonly barIndex: number;
  readonly x: number;
  readonly end: number;
  /** In the order of the system's staves. */
  readonly staves: readonly HitStaffBar[];
}

/** The beats of each voice fill the bar without a gap. */
export interface HitStaffBar {
  readonly voices: readonly { readonly voiceIndex: number; readonly beats: readonly HitBeat[] }[];
}

export interface HitBeat {
  readonly beatIndex: number;
  readonly x: number;
  readonly end: number;
  readonly isGrace?: true;
  /** Absent: 0. */
  readonly graceIndex?: number;
}

/**
 * What one engraving hands to the next. The caller keeps it and passes it back; it stays right for any later
 * song, because everything in it is found again by the identity of records and by keys of their surroundings.
 */
export interface EngraveSession {
  readonly stats: EngraveStats;
  readonly metricsKey: string;
  readonly store: MeasurementStore;
  /** By staff. */
  readonly lanes: readonly StaffLane[];
  /** By bar. */
  readonly stacks: readonly BarStack[];
  /** All that decides how systems are laid out, apart from their bars. */
  readonly layoutKey: string;
  /** By first bar. */
  readonly systems: ReadonlyMap<number, SystemCacheEntry>;
}

/** What one call did anew and what it took over. */
export interface EngraveStats {
  readonly measuredBars: number;
  readonly reusedBars: number;
  readonly alignedSystems: number;
  readonly reusedSystems: number;
}

/**
 * Measurements by bar record, for as long as the record lives: so an undone edit costs nothing, and neither do
 * bars that stand at several places or move. The sessions of one view share it and add to it.
 */
export type MeasurementStore = WeakMap<BarModel, KnownMeasurement[]>;

/** A bar as it was measured in certain surroundings. */
export interface KnownMeasurement {
  readonly kind: StaffKind;
  readonly contextKey: string;
  readonly measurement: MeasuredBar;
}

/** One staff as it was measured. The last three lists run parallel to the song's bars. */
export interface StaffLane {
  readonly trackIndex: number;
  readonly kind: StaffKind;
  /** While these three stay the same, so does the whole lane. */
  readonly track: TrackModel;
  readonly masterBars: readonly MasterBarInput[];
  readonly constantsKey: string;
  readonly bars: readonly BarModel[];
  readonly contextKeys: readonly string[];
  readonly measurements: readonly MeasuredBar[];
}

/** One system as it was drawn. Everything but `top` counts from the system's own top. */
export interface SystemCacheEntry {
  /** Staff spaces from the document's top. */
  readonly top: number;
  readonly fit: StaffFit;
  readonly heightSp: number;
  readonly aligned: AlignedSystem;
  readonly emitted: SystemDrawing;
  readonly hit: HitSystem;
}
