import type { BarModel, SongModel } from "@quavrelle/model";
import { barContextKey, contextAt, staffSourceOf } from "./bar-context.ts";
import { measureBar } from "./measure-bar.ts";
import type { EngraveMetrics } from "./metrics.ts";
import type { EngraveOptions } from "./options.ts";
import type { EngraveStaff, StaffBarContext, StaffKind } from "./types/context.ts";
import type { KnownMeasurement, MeasurementStore, StaffLane } from "./types/document.ts";
import type { MeasuredBar } from "./types/measured.ts";

/**
 * Measures every bar of every staff, or takes over what is known: a whole lane of the previous engraving when
 * neither the track nor the master bars changed, else bar by bar from the store, which gets the new ones.
 */
export function measureSong(
  song: SongModel,
  options: EngraveOptions,
  staves: readonly EngraveStaff[],
  previousLanes: readonly StaffLane[],
  store: MeasurementStore,
): MeasuredSong {
  let measuredBars = 0;
  let reusedBars = 0;
  const alike = new AlikeBars(options.metrics);

  const lanes = staves.map((staff): StaffLane => {
    const { track, trackIndex, kind } = staff;
    const source = staffSourceOf(song, options, staff, staves);
    const { constantsKey } = source;
    const masterBars = source.songBars.inputs;
    const sameTrack = previousLanes.find((lane) => lane.track === track && lane.kind === kind);
    if (sameTrack?.masterBars === masterBars && sameTrack.constantsKey === constantsKey) {
      reusedBars += sameTrack.measurements.length;
      return sameTrack.trackIndex === trackIndex ? sameTrack : { ...sameTrack, trackIndex };
    }

    const likely =
      sameTrack ?? previousLanes.find((lane) => lane.trackIndex === trackIndex && lane.kind === kind);
    const bars: BarModel[] = [];
    const contextKeys: string[] = [];
    const measurements: MeasuredBar[] = [];
    let newBars = 0;
    for (let index = 0; index < masterBars.length; index += 1) {
      const bar = track.bars[index] ?? MISSING_BAR;
      const context = contextAt(source, index);
      const contextKey = barContextKey(context);
      const known =
        likely?.bars[index] === bar && likely.contextKeys[index] === contextKey
          ? likely.measurements[index]
          : findMeasurement(store, bar, kind, contextKey);
      if (!known && newBars === MANY_NEW && likely) alike.takeIn(likely);
      const measurement = known ?? alike.measure(bar, context, contextKey);
      if (known) {
        reusedBars += 1;
      } else {
        newBars += 1;
        measuredBars += 1;
        keep(store, bar, { kind, contextKey, measurement });
      }
      bars.push(bar);
      contextKeys.push(contextKey);
      measurements.push(measurement);
    }
    return {
      trackIndex,
      kind,
      track,
      masterBars,
      constantsKey,
      bars,
      contextKeys,
      measurements,
    };
  });
  return { lanes, changedBars: changedBarsOf(lanes, previousLanes), measuredBars, reusedBars };
}

export interface MeasuredSong {
  readonly lanes: readonly StaffLane[];
  /** The bars that are not, on every staff, what they were in the previous engraving. */
  readonly changedBars: ReadonlySet<number>;
  readonly measuredBars: number;
  readonly reusedBars: number;
}

function changedBarsOf(lanes: readonly StaffLane[], previous: readonly StaffLane[]): ReadonlySet<number> {
  const changed = new Set<number>();
  const known = lanes.length === previous.length ? previous : [];
  for (const [staff, { measurements }] of lanes.entries()) {
    const before = known[staff]?.measurements ?? [];
    if (measurements === before) continue;
    const barCount = Math.max(measurements.length, before.length);
    for (let bar = 0; bar < barCount; bar += 1) if (measurements[bar] !== before[bar]) changed.add(bar);
  }
  return changed;
}

/**
 * Measures bars, and those that hold the same in the same surroundings only once: most songs repeat themselves. Each bar
 * still gets a record of its own, by which it is known later.
 */
class AlikeBars {
  readonly #metrics: EngraveMetrics;
  readonly #measured = new Map<string, MeasuredBar>();

  constructor(metrics: EngraveMetrics) {
    this.#metrics = metrics;
  }

  measure(bar: BarModel, context: StaffBarContext, contextKey: string): MeasuredBar {
    const key = contextKey + JSON.stringify(bar);
    const alike = this.#measured.get(key);
    if (alike) return { ...alike };
    const measurement = measureBar(bar, context, this.#metrics);
    this.#measured.set(key, measurement);
    return measurement;
  }

  /** Knows the bars of an earlier lane, too. */
  takeIn({ bars, contextKeys, measurements }: StaffLane): void {
    for (const [index, bar] of bars.entries()) {
      this.#measured.set(contextKeys[index] + JSON.stringify(bar), measurements[index]!);
    }
  }
}

/** Where so many bars of a staff are new, as after a paste, most are copies of others. */
const MANY_NEW = 16;

/** Stands in for the bars that a track lacks. */
const MISSING_BAR: BarModel = Object.freeze({ voices: [] });

/** So many surroundings of a bar are remembered for each kind of staff: an edit and its undoing need two. */
const MAX_KNOWN = 2;

function findMeasurement(
  store: MeasurementStore,
  bar: BarModel,
  kind: StaffKind,
  contextKey: string,
): MeasuredBar | undefined {
  return store.get(bar)?.find((known) => known.kind === kind && known.contextKey === contextKey)?.measurement;
}

function keep(store: MeasurementStore, bar: BarModel, known: KnownMeasurement): void {
  const others = store.get(bar) ?? [];
  const ofKind = others.filter(({ kind }) => kind === known.kind);
  const oldest = ofKind.length < MAX_KNOWN ? undefined : ofKind[0];
  store.set(bar, [...others.filter((other) => other !== oldest), known]);
}
