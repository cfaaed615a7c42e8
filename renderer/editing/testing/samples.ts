import type { EditCommand } from "@quavrelle/model";
import type { Arbitrary } from "fast-check";

/**
 * The commands of a module with parameters worth trying, for the test that runs all commands in random
 * sequences on every kind of song. Some parameters should be out of range: the command then does nothing.
 *
 * ```ts
 * export const samples: CommandSamples = {
 *   toggleDot: fc.constant(toggleDot()),
 *   setFret: fc.integer({ min: -1, max: 41 }).map((fret) => setFret(fret)),
 *   deleteNoteAt: fc.nat(3).map((index) => (state) => deleteNoteAt(state.selection.focus, index)(state)),
 * };
 * ```
 */
export type CommandSamples = Readonly<Record<string, Arbitrary<EditCommand>>>;
