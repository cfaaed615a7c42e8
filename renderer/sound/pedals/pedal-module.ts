import type { MessageKey } from "@quavrelle/i18n";
import { clamp } from "@quavrelle/model";
import { smoothParam } from "../nodes.ts";

export const PEDAL_CATEGORIES = [
  "compressor",
  "overdrive",
  "distortion",
  "eq3",
  "chorus",
  "modulation",
  "delay",
  "reverb",
  "ampsim",
  "cabinet",
] as const;

export type PedalCategory = (typeof PEDAL_CATEGORIES)[number];

/** The category and model of every pedal that has its texts, such as "reverb.hall". */
export type PedalKind = NameIn<MessageKey>;
type NameIn<Key> = Key extends `pedal.model.${infer Name}.name`
  ? `pedal.model.${Name}.description` extends MessageKey
    ? Name
    : never
  : never;

type ModelIn<Name, Category extends PedalCategory> = Name extends `${Category}.${infer Model}`
  ? Model
  : never;

/** What a pedal is called in songs. One without texts doesn't compile. */
export type PedalIdentity<Category extends PedalCategory = PedalCategory> = {
  [Each in Category]: { readonly category: Each; readonly model: ModelIn<PedalKind, Each> };
}[Category];

/** A model of pedal, of which any number can be built. */
export interface PedalModule {
  readonly category: PedalCategory;
  /** Unique within the category. */
  readonly model: string;
  readonly brand: PedalBrand;
  /** In the order in which the pedal shows them. */
  readonly paramSpec: readonly ParamSpec[];
  /** Builds a pedal, switched on, with its knobs where `params` say or else at their defaults; `clipped` as for `set`. */
  create(context: BaseAudioContext, params?: Readonly<Record<string, number>>, clipped?: number): PedalNodes;
  /** How many seconds later the pedal still sounds different for what it has heard. */
  memoryFor(params: Readonly<Record<string, number>>): number;
  /** How much of its waves the pedal clips, from 0 to 1: a clipped wave is louder than a plucked one of its height. */
  clippingFor(params: Readonly<Record<string, number>>): number;
}

interface PedalBrand {
  readonly nameKey: MessageKey;
  /** A style value. */
  readonly enclosureColor: string;
  /** One line on how it sounds. */
  readonly descriptionKey: MessageKey;
}

/** One pedal at work in an audio graph. */
export interface PedalNodes {
  readonly input: AudioNode;
  readonly output: AudioNode;
  /** How many seconds later the pedal passes on what it gets, while it is on. */
  readonly delay: number;
  /**
   * Moves every knob; one that is missing goes to its default. Unusable values do no harm. `clipped` is how much of the
   * wave the pedals before it have clipped, from 0 to 1.
   */
  set(params: Readonly<Record<string, number>>, clipped?: number): void;
  setBypass(bypass: boolean): void;
  /** Stops what the pedal started. Pedals that start nothing have none. */
  dispose?(): void;
}

interface PedalDesign<Key extends string> {
  /** The number of the palette colour that the pedal is painted in. */
  readonly color: 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9;
  readonly paramSpec: readonly ParamSpec<Key>[];
  /**
   * Where the plain signal goes while the pedal is on: nowhere, because the effect stands in its place, or out
   * beside the effect. Where the two share the level, the effect gets `mix` of it and the plain signal the rest.
   */
  readonly plainSignal?: "replaced" | "beside" | "shared";
  /** See `memoryFor`. Without it the pedal forgets at once. */
  readonly memory?: (params: ParamValues<Key>) => number;
  /** See `clippingFor`. Without it the pedal clips nothing to speak of. */
  readonly clipping?: (params: ParamValues<Key>) => number;
  build(context: BaseAudioContext, wetInput: AudioNode, wetOutput: AudioNode): Effect<Key>;
}

/** What an effect does between its two ends. */
interface Effect<Key extends string> {
  /**
   * Gets every parameter, within its bounds, and how much of the wave comes in clipped. Called once before anything sounds,
   * then at every change.
   */
  set(params: ParamValues<Key>, turn: Turn, clipped: number): void;
  /** Seconds; 0 without it. */
  readonly delay?: number;
  dispose?(): void;
}

/** Sets an audio parameter: outright while the pedal is built, in a glide from then on. */
type Turn = (param: AudioParam, value: number) => void;

/** Makes a pedal of an effect: what all pedals have in common is added here. */
export function definePedal<Key extends string>({
  category,
  model,
  color,
  paramSpec,
  plainSignal = "replaced",
  memory = () => 0,
  clipping = () => 0,
  build,
}: PedalIdentity & PedalDesign<Key>): PedalModule {
  const levelsFor = (params: Readonly<Record<string, number>>) => plainLevels[plainSignal](params.mix ?? 1);
  return {
    category,
    model,
    brand: {
      nameKey: `pedal.model.${category}.${model}.name` as MessageKey,
      enclosureColor: `var(--qv-track-${color})`,
      descriptionKey: `pedal.model.${category}.${model}.description` as MessageKey,
    },
    paramSpec,
    memoryFor: (params) => memory(resolveParams(paramSpec, params)),
    clippingFor: (params) => clipping(resolveParams(paramSpec, params)),
    create(context, params = {}, clipped = 0) {
      const start = resolveParams(paramSpec, params);
      const initial = levelsFor(start);
      const router = createBypassRouter(context, initial.dry, initial.wet);
      const effect = build(context, router.input, router.wetOutput);
      const setOutright: Turn = (param, value) => {
        param.value = value;
      };
      effect.set(start, setOutright, clipped);
      return {
        input: router.input,
        output: router.output,
        delay: effect.delay ?? 0,
        set(params, clipped = 0) {
          const resolved = resolveParams(paramSpec, params);
          effect.set(resolved, (param, value) => smoothParam(context, param, value), clipped);
          const { dry, wet } = levelsFor(resolved);
          router.setActiveLevels(dry, wet);
        },
        setBypass: router.setBypass,
        ...(effect.dispose && { dispose: effect.dispose }),
      };
    },
  };
}

const plainLevels = {
  replaced: () => ({ dry: 0, wet: 1 }),
  beside: (mix: number) => ({ dry: 1, wet: mix }),
  shared: (mix: number) => ({ dry: 1 - mix, wet: mix }),
};

/** The frame of every pedal: the signal beside the effect, the signal through it, and a switch between them. */
interface BypassRouter {
  readonly input: GainNode;
  readonly output: GainNode;
  /** The effect stands between `input` and this. */
  readonly wetOutput: GainNode;
  /** How much is heard of the plain signal and of the effect while the pedal is on. */
  setActiveLevels(dry: number, wet: number): void;
  /**
   * A bypassed pedal passes its input at unity. The effect keeps hearing it, so what it holds at the moment
   * of switching on again (the repeats of a delay) is heard.
   */
  setBypass(bypass: boolean): void;
}

function createBypassRouter(context: BaseAudioContext, dry: number, wet: number): BypassRouter {
  const gain = (value = 1) => new GainNode(context, { gain: value });
  const [input, output] = [gain(), gain()];
  const dryGain = gain(dry);
  const wetOutput = gain(wet);
  input.connect(dryGain).connect(output);
  wetOutput.connect(output);

  let levels = { dry, wet };
  let isBypassed = false;
  const apply = () => {
    smoothParam(context, dryGain.gain, isBypassed ? 1 : levels.dry);
    smoothParam(context, wetOutput.gain, isBypassed ? 0 : levels.wet);
  };
  return {
    input,
    output,
    wetOutput,
    setActiveLevels(dry, wet) {
      levels = { dry, wet };
      apply();
    },
    setBypass(bypass) {
      isBypassed = bypass;
      apply();
    },
  };
}

/** What is left of a sound when nobody hears it any more. */
const INAUDIBLE = 1e-5;

/** How often a sound is heard that comes back with so much of its level each time. */
export const repeatsUntilSilence = (feedback: number): number =>
  1 + Math.log(INAUDIBLE) / Math.log(Math.max(feedback, INAUDIBLE));

/** One knob or choice of a pedal. */
export interface ParamSpec<Key extends string = string> {
  /** The name under which a pedal's `params` hold the value. */
  readonly key: Key;
  readonly labelKey: ParamLabelKey;
  readonly min: number;
  readonly max: number;
  readonly default: number;
  /** Stands directly behind the shown value. */
  readonly unit?: "dB" | "Hz" | "ms" | "s" | ":1";
  /** "log": the knob turns by equal ratios. */
  readonly curve?: "log";
  /** The value is the index of one of these, chosen from a list instead of turned. */
  readonly options?: readonly string[];
}

type ParamLabelKey = Extract<MessageKey, `pedal.param.${string}`>;
type ParamName = ParamLabelKey extends `pedal.param.${infer Name}` ? Name : never;

type ParamValues<Key extends string = string> = { readonly [K in Key]: number };

type KnobLook = Pick<ParamSpec, "unit" | "curve">;

/** A knob from `min` to `max`; its label is that of its key unless `name` gives another. */
export const knob = <Key extends string>(
  key: Key,
  [min, max, initial]: readonly [min: number, max: number, initial: number],
  { name, ...look }: KnobLook & { readonly name?: ParamName } = {},
): ParamSpec<Key> => ({
  key,
  labelKey: `pedal.param.${name ?? (key as string as ParamName)}`,
  min,
  max,
  default: initial,
  ...look,
});

/** A choice among texts, the first at the start. */
export const choice = <Key extends string>(
  key: Key,
  name: ParamName,
  options: readonly string[],
): ParamSpec<Key> => ({
  key,
  labelKey: `pedal.param.${name}`,
  min: 0,
  max: options.length - 1,
  default: 0,
  options,
});

/** A value for every parameter and nothing else: usable ones clamped, the others at their default. */
export function resolveParams<Key extends string>(
  specs: readonly ParamSpec<Key>[],
  params: Readonly<Record<string, unknown>>,
): ParamValues<Key> {
  const entries = specs.map(({ key, min, max, default: initial }) => {
    const value = Object.hasOwn(params, key) ? params[key] : undefined;
    return [key, clamp(Number.isFinite(value) ? (value as number) : initial, min, max)];
  });
  return Object.fromEntries(entries);
}
