import { createPedalDefinition, type PedalCategory } from "../../audio/index.ts";
import type { PedalChain } from "../../contracts/index.ts";

/**
 * One pedal of a chain: its category, followed by the model where that is not the first, and the knobs that
 * differ from the model's defaults.
 */
export type PedalRow = readonly [
  pedal: PedalCategory | `${PedalCategory}/${string}`,
  knobs: Readonly<Record<string, number>> | "bypassed",
];

/** The pedals of a table, each with an id of its own. */
export const buildChain = (rows: readonly PedalRow[]): PedalChain =>
  rows.map(([pedal, knobs]) => {
    const [type, model] = pedal.split("/") as [PedalCategory, string?];
    const definition = createPedalDefinition(type, model === undefined ? {} : { model });
    return knobs === "bypassed"
      ? { ...definition, bypass: true }
      : { ...definition, params: { ...definition.params, ...knobs } };
  });
