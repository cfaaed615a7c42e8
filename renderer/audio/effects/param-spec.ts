import type { MessageKey } from "@quavrelle/i18n";
import { clamp } from "@quavrelle/model";

type ParamLabelKey = Extract<MessageKey, `pedal.param.${string}`>;
type ParamName = ParamLabelKey extends `pedal.param.${infer Name}` ? Name : never;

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

export type ParamValues<Key extends string = string> = { readonly [K in Key]: number };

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
