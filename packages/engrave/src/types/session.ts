import type { BarModel, TrackModel } from "@quavrelle/model";
import type { AlignedSystem } from "./aligned.ts";
import type { MasterBarInput } from "./context.ts";
import type { EmittedSystem, EngravedDocument, HitSystem } from "./document.ts";
import type { MeasuredBar } from "./measured-bar.ts";
import type { StaffKind } from "./staff.ts";
import type { UnsupportedItem } from "./unsupported.ts";

/** What one call did anew and what it took over. */
export interface EngraveStats {
  readonly measuredBars: number;
  readonly reusedBars: number;
  readonly alignedSystems: number;
  readonly reusedSystems: number;
}

/** A bar as it was measured in certain surroundings. */
export interface KnownMeasurement {
  readonly kind: StaffKind;
  readonly contextKey: string;
  readonly measurement: MeasuredBar;
}

/**
 * Measurements by bar record, for as long as the record lives: so an undone edit costs nothing, and neither do
 * bars that stand at several places or move. The sessions of one view share it and add to it.
 */
export type MeasurementStore = WeakMap<BarModel, KnownMeasurement[]>;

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
  /** How close its staves stand: 0 is as usual, 1 as close as their ink allows. */
  readonly squeeze: number;
  readonly heightSp: number;
  /** What crosses the system's edges. */
  readonly spannerKey: string;
  readonly connectionKey: string;
  readonly aligned: AlignedSystem;
  readonly emitted: EmittedSystem;
  readonly hit: HitSystem;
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
  /** All that decides how systems are laid out, apart from their bars. */
  readonly layoutKey: string;
  /** By first and last bar: "0:3". */
  readonly systems: ReadonlyMap<string, SystemCacheEntry>;
}

export interface EngraveResult {
  readonly document: EngravedDocument;
  readonly session: EngraveSession;
  readonly unsupported: readonly UnsupportedItem[];
}
