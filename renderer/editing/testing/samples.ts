import type { EditCommand } from "@quavrelle/model";
import type { Arbitrary } from "fast-check";
import type * as editing from "../index.ts";

/**
 * The commands of a module with parameters worth trying, for the test that runs all commands in random
 * sequences on every kind of song. Some parameters should be out of range: the command then does nothing.
 *
 * ```ts
 * export const samples = {
 *   toggleDot: fc.constant(toggleDot()),
 *   setFret: fc.integer({ min: -1, max: 41 }).map((fret) => setFret(fret)),
 *   deleteNoteAt: fc.nat(3).map((index) => (state) => deleteNoteAt(state.selection.focus, index)(state)),
 * } satisfies CommandSamples;
 * ```
 */
export type CommandSamples = Readonly<Record<string, Arbitrary<EditCommand>>>;

/** The commands that other rooms can give: none of them may lack a sample. */
export type CommandName = {
  [Name in keyof typeof editing]: (typeof editing)[Name] extends (...parameters: never) => EditCommand
    ? Name
    : never;
}[keyof typeof editing];
