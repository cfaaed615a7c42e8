import * as fc from "fast-check";
import { samples as beats } from "./beats-samples.ts";
import { samples as clipboard } from "./clipboard-samples.ts";
import { samples as cursor } from "./cursor-samples.ts";
import { samples as notes } from "./notes-samples.ts";
import type { CommandName, CommandSamples } from "./samples.ts";
import { samples as structure } from "./structure-samples.ts";

/** Each command with parameters worth trying. */
export const everyCommand = {
  ...beats,
  ...clipboard,
  ...cursor,
  ...notes,
  ...structure,
} satisfies CommandSamples & Readonly<Record<CommandName, unknown>>;

/** The values with a name for the report of a failure. */
export const named = <Value extends object>(
  name: string,
  arbitrary: fc.Arbitrary<Value>,
): fc.Arbitrary<Value> => arbitrary.map((value) => Object.assign(value, { [fc.toStringMethod]: () => name }));
