import type { ChannelMixerState } from "@quavrelle/sequence";
import type { MasterSection } from "../engine/master-section.ts";
import type { PedalChain } from "../pedals/pedal-modules.ts";
import { RackEntry } from "./rack-entry.ts";
import { DEFAULT_KEY, isSameRoute, planEntries, type TrackRoute, UNMIXED } from "./routes.ts";
import { createTransducer, type PickupResonanceFor, pickupResonanceOf } from "./transducer.ts";

/** What kind of sound enters the rack. */
export type RackInput = "string" | "live" | "instrument" | "percussion";

interface PedalRackOptions extends Pick<MasterSection, "mix" | "bodyIrs" | "drumBus" | "instrumentBus"> {
  readonly context: BaseAudioContext;
  readonly pickupResonanceFor?: PickupResonanceFor;
  /** As for its entries. */
  readonly isForFile?: boolean;
}

/** A node handed out once. It is moved on when its target changes, so that nobody has to connect again. */
interface Tap {
  readonly node: GainNode;
  /** Gives null while nothing comes through. */
  readonly resolve: () => AudioNode | null;
  target: AudioNode | null;
}

const STRING_OUTPUTS = 16;

/** Which entry goes on with a route, the best fit first: its own as it is, any as it is, its own with changes. */
const FITTING_ENTRIES: readonly ((route: TrackRoute, entry: RackEntry, isOwn: boolean) => boolean)[] = [
  (route, entry, isOwn) => isOwn && isSameRoute(route, entry.route),
  (route, entry) => isSameRoute(route, entry.route),
  (_route, _entry, isOwn) => isOwn,
];

/** Plays every track through its own pedals. */
export class PedalRack {
  readonly #options: PedalRackOptions;
  readonly #taps = new Map<string, Tap>();
  /**
   * Hears every tap, and lets nothing through. What plays to nobody stands still, and would sound all at once when the
   * pedals wake.
   */
  readonly #drain: GainNode;
  #entries = new Map<string, RackEntry>();
  #keyOfTrack: ReadonlyMap<number, string> = new Map();
  #defaultChain: PedalChain = [];
  #routes: ReadonlyMap<number, TrackRoute> = new Map();

  constructor(options: PedalRackOptions) {
    this.#options = options;
    this.#drain = new GainNode(options.context, { gain: 0 });
    this.#drain.connect(options.mix);
    this.#reconcile();
  }

  get defaultRoute(): TrackRoute {
    return { chain: this.#defaultChain, instrument: "electricGuitar" };
  }

  /** Where tracks without a route of their own play their strings. */
  setDefaultChain(chain: PedalChain): void {
    this.#defaultChain = chain;
    this.#reconcile();
  }

  setTrackRoutes(routes: ReadonlyMap<number, TrackRoute>): void {
    this.#routes = routes;
    this.#reconcile();
  }

  /** Where the track's sound enters: the same node for as long as the rack lives. */
  inputFor(input: RackInput, trackIndex: number): AudioNode {
    return this.#tapFor(`${input}:${trackIndex}`, () => this.#targetFor(input, trackIndex));
  }

  /** Sixteen ways in for strings that are mixed before they arrive; `channelOutputs` says which track uses which. */
  get stringOutputs(): readonly AudioNode[] {
    return Array.from({ length: STRING_OUTPUTS }, (_, index) =>
      this.#tapFor(`string-out:${index}`, () => this.#ownerOf(index)?.strings ?? null),
    );
  }

  /** The string output of each track that doesn't use the first, which is that of the default chain. */
  get channelOutputs(): ReadonlyMap<number, number> {
    const outputs = new Map<number, number>();
    for (const [trackIndex, key] of this.#keyOfTrack) {
      const output = this.#entries.get(key)?.outputIndex;
      if (output) outputs.set(trackIndex, output);
    }
    return outputs;
  }

  /** The pedals that live input runs through; those of the default chain for a track without its own. */
  chainForLive(trackIndex: number | null): PedalChain {
    return this.#entryOf(trackIndex).route.chain;
  }

  /**
   * Places the track in the mix, and gives what is left for its voices to do. Muting always is: what still rings in
   * the pedals may end, and live input stays.
   */
  mix(trackIndex: number, state: ChannelMixerState): ChannelMixerState {
    const entry = this.#entryOf(trackIndex);
    const key = this.#keyOfTrack.get(trackIndex);
    const isShared = [...this.#keyOfTrack].some(([other, itsKey]) => itsKey === key && other !== trackIndex);
    // Where strings of other tracks may come through, each track is mixed before the pedals.
    const isItsOwn = entry !== this.#entryOf(null) && !isShared;
    // Drums stand in their own places, from one side to the other.
    entry.place(isItsOwn ? state : UNMIXED, isItsOwn && entry.route.instrument !== "percussion");
    return isItsOwn ? { ...UNMIXED, muted: state.muted } : state;
  }

  /** How many seconds a note of the track takes to come through its own pedals. */
  delayOf(trackIndex: number): number {
    return this.#keyOfTrack.has(trackIndex) ? this.#entryOf(trackIndex).delay : 0;
  }

  /** Builds all pedals that are still to be built, which otherwise happens little by little. */
  prepare(): void {
    for (const entry of this.#entries.values()) entry.prepare();
  }

  /** To be called before the track sounds. What goes past all pedals wakes none. */
  wake(trackIndex: number, input: RackInput = "string"): void {
    if (this.#hasPedals(input, trackIndex)) this.#entryOf(trackIndex).wake();
  }

  /** Whether all pedals are silent. */
  get isResting(): boolean {
    return [...this.#entries.values()].every((entry) => entry.isResting);
  }

  /** To be called now and then: spares the pedals that are silent, and keeps those awake that live input runs through. */
  restWhenSilent(liveTrack: number | null): void {
    const live = liveTrack === null ? null : this.#entryOf(liveTrack);
    for (const entry of this.#entries.values()) {
      if (entry === live) entry.wake();
      else entry.restWhenSilent();
    }
  }

  /** Gives back what silent pedals take: a reverb holds megabytes. */
  packUp(): void {
    for (const entry of this.#entries.values()) entry.packUp();
  }

  dispose(): void {
    for (const entry of this.#entries.values()) entry.dispose();
  }

  /** Brings the entries in line with the routes. What is still needed sounds on. */
  #reconcile(): void {
    const { routes, keyOfTrack } = planEntries(this.defaultRoute, this.#routes, STRING_OUTPUTS);
    const old = new Map(this.#entries);
    const kept = new Map<string, RackEntry>();
    for (const fits of FITTING_ENTRIES)
      for (const [key, route] of routes) {
        const fitting = [...old].find(([oldKey, entry]) => fits(route, entry, key === oldKey));
        if (!fitting || kept.has(key)) continue;
        old.delete(fitting[0]);
        kept.set(key, fitting[1]);
      }
    this.#entries = new Map(
      [...routes].map(([key, route]) => {
        const entry = kept.get(key) ?? this.#createEntry(route);
        entry.setRoute(route);
        return [key, entry];
      }),
    );
    this.#keyOfTrack = keyOfTrack;
    this.#assignOutputs();
    for (const tap of this.#taps.values()) this.#routeTap(tap);
    // Strings that ring there, and live input, go on through the default chain.
    if ([...old.values()].some((entry) => !entry.isResting)) this.#entryOf(null).wake();
    for (const entry of old.values()) entry.dispose();
  }

  #createEntry(route: TrackRoute): RackEntry {
    const {
      context,
      mix,
      bodyIrs,
      pickupResonanceFor = pickupResonanceOf,
      isForFile = false,
    } = this.#options;
    return new RackEntry({
      context,
      route,
      output: mix,
      isForFile,
      createTransducer: (instrument) => createTransducer(context, instrument, bodyIrs, pickupResonanceFor),
    });
  }

  /** The default entry has the first output. The others keep theirs where they can. */
  #assignOutputs(): void {
    const others = [...this.#entries].filter(([key]) => key !== DEFAULT_KEY).map(([, entry]) => entry);
    const free = new Set(Array.from({ length: STRING_OUTPUTS - 1 }, (_, index) => index + 1));
    for (const entry of others) if (!free.delete(entry.outputIndex ?? 0)) entry.outputIndex = null;
    const [...unused] = free;
    for (const entry of others) entry.outputIndex ??= unused.shift()!;
    this.#entryOf(null).outputIndex = 0;
  }

  #tapFor(key: string, resolve: () => AudioNode | null): AudioNode {
    const known = this.#taps.get(key);
    if (known) return known.node;
    const tap: Tap = { node: new GainNode(this.#options.context), resolve, target: null };
    this.#routeTap(tap);
    this.#taps.set(key, tap);
    return tap.node;
  }

  #routeTap(tap: Tap): void {
    const target = tap.resolve();
    if (target === tap.target) return;
    if (tap.target) tap.node.disconnect(tap.target);
    if (target) tap.node.connect(target);
    if (!target) tap.node.disconnect();
    else if (!tap.target) tap.node.connect(this.#drain);
    tap.target = target;
  }

  #targetFor(input: RackInput, trackIndex: number): AudioNode {
    if (!this.#hasPedals(input, trackIndex))
      return input === "percussion" ? this.#options.drumBus : this.#options.instrumentBus;
    const entry = this.#entryOf(trackIndex);
    return input === "string" ? entry.strings : entry.direct;
  }

  /** Drums and oscillators on a track without a route have none. */
  #hasPedals(input: RackInput, trackIndex: number): boolean {
    return input === "string" || input === "live" || this.#keyOfTrack.has(trackIndex);
  }

  /** The track's entry; the default entry for a track without a route. */
  #entryOf(trackIndex: number | null): RackEntry {
    const key = trackIndex === null ? undefined : this.#keyOfTrack.get(trackIndex);
    return this.#entries.get(key ?? DEFAULT_KEY)!;
  }

  #ownerOf(outputIndex: number): RackEntry | undefined {
    return [...this.#entries.values()].find((entry) => entry.outputIndex === outputIndex);
  }
}
