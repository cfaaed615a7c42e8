import type { MessageKey } from "@quavrelle/i18n";
import { createBypassRouter } from "./bypass-router.ts";
import { smoothParam } from "./glide.ts";
import { type ParamSpec, type ParamValues, resolveParams } from "./param-spec.ts";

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

export interface PedalBrand {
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
  /** Moves every knob; one that is missing goes to its default. Unusable values do no harm. */
  set(params: Readonly<Record<string, number>>): void;
  setBypass(bypass: boolean): void;
  /** Stops what the pedal started. Pedals that start nothing have none. */
  dispose?(): void;
}

/** A model of pedal, of which any number can be built. */
export interface PedalModule {
  readonly category: PedalCategory;
  /** Unique within the category. */
  readonly model: string;
  readonly brand: PedalBrand;
  /** In the order in which the pedal shows them. */
  readonly paramSpec: readonly ParamSpec[];
  /** Builds a pedal, switched on, with its knobs where `params` say or else at their defaults. */
  create(context: BaseAudioContext, params?: Readonly<Record<string, number>>): PedalNodes;
}

/** Sets an audio parameter: outright while the pedal is built, in a glide from then on. */
export type Turn = (param: AudioParam, value: number) => void;

/** What an effect does between its two ends. */
export interface Effect<Key extends string> {
  /** Gets every parameter, within its bounds. Called once before anything sounds, then at every change. */
  set(params: ParamValues<Key>, turn: Turn): void;
  /** Seconds; 0 without it. */
  readonly delay?: number;
  dispose?(): void;
}

interface PedalDesign<Key extends string> {
  readonly category: PedalCategory;
  readonly model: string;
  /** The number of the palette colour that the pedal is painted in. */
  readonly color: 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9;
  readonly paramSpec: readonly ParamSpec<Key>[];
  /**
   * Where the plain signal goes while the pedal is on: nowhere, because the effect stands in its place, or out
   * beside the effect. Where the two share the level, the effect gets `mix` of it and the plain signal the rest.
   */
  readonly plainSignal?: "replaced" | "beside" | "shared";
  build(context: BaseAudioContext, wetInput: AudioNode, wetOutput: AudioNode): Effect<Key>;
}

const plainLevels = {
  replaced: () => ({ dry: 0, wet: 1 }),
  beside: (mix: number) => ({ dry: 1, wet: mix }),
  shared: (mix: number) => ({ dry: 1 - mix, wet: mix }),
};

/** Makes a pedal of an effect: what all pedals have in common is added here. */
export function definePedal<Key extends string>({
  category,
  model,
  color,
  paramSpec,
  plainSignal = "replaced",
  build,
}: PedalDesign<Key>): PedalModule {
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
    create(context, params = {}) {
      const start = resolveParams(paramSpec, params);
      const initial = levelsFor(start);
      const router = createBypassRouter(context, initial.dry, initial.wet);
      const effect = build(context, router.wetInput, router.wetOutput);
      effect.set(start, (param, value) => {
        param.value = value;
      });
      return {
        input: router.input,
        output: router.output,
        delay: effect.delay ?? 0,
        set(params) {
          const resolved = resolveParams(paramSpec, params);
          effect.set(resolved, (param, value) => smoothParam(context, param, value));
          const { dry, wet } = levelsFor(resolved);
          router.setActiveLevels(dry, wet);
        },
        setBypass: router.setBypass,
        ...(effect.dispose && { dispose: effect.dispose }),
      };
    },
  };
}
