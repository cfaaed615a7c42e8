/*
 * Describes the two tools that set playing techniques on notes: one for simple marks, the other
 * for bend curves. The permitted values come from toolChoices in the bridge package, so the
 * schemas follow that list instead of repeating it. Both tools locate the note with the shared
 * beat address and string number. For the techniques with named choices, a missing field and null
 * differ: missing leaves the technique alone, null clears it.
 */
import { toolChoices } from "@quavrelle/bridge";
import { z } from "zod";
import { beatAddress, stringNumber } from "./fields.ts";
import type { WindowToolEntry } from "./window-tools.ts";

/**
 * Turns the list of flag names into one optional boolean field per name, so a name added to the
 * list becomes an input of setNoteEffects without a change here.
 */
const flags = Object.fromEntries(toolChoices.flags.map((name) => [name, z.boolean().optional()]));

/** Null takes the technique away. */
const technique = <const Choices extends readonly string[]>(choices: Choices) =>
  z.enum(choices).nullable().optional();

/**
 * Offset is relative to the beat, whatever its duration: 30 is halfway through. The limit of 12
 * quarter tones equals three whole tones. One point cannot see its neighbours, so the ascending
 * order is asked for in the descriptions.
 */
const point = z.object({
  offset: z.int().min(0).max(60).describe("Time position within the beat (0-60)"),
  quarterTones: z.int().min(0).max(12).describe("Pitch in quarter-tone steps (4 = a whole tone)"),
});

/** Playing techniques. */
export const effectTools: readonly WindowToolEntry[] = [
  {
    name: "setNoteEffects",
    title: "Set note techniques",
    description:
      "Sets techniques on the note. It is an explicit set, not a toggle, so the same call twice gives the same result. " +
      "Techniques that you don't pass stay as they are, and null clears one. On string tracks it targets the one note " +
      "on the given string; on other tracks (piano, percussion) every note of the beat.",
    input: {
      ...beatAddress,
      string: stringNumber.describe(`${stringNumber.description}. Ignored on non-string tracks`),
      ...flags,
      harmonic: technique(toolChoices.harmonics).describe("Harmonic type"),
      vibrato: technique(toolChoices.vibratos).describe("Vibrato"),
      accent: technique(toolChoices.accents).describe("Accent or tenuto"),
      slide: technique(toolChoices.slides).describe(
        "Slide into the next note (shift = re-picked / legato = not re-picked)",
      ),
    },
  },
  {
    name: "setBend",
    title: "Set bend",
    description:
      "Sets the bend curve of a note; type null clears it. points are two or more pairs in ascending offset order: " +
      "offset 0 is the start of the beat and 60 its end; quarterTones counts quarter-tone steps (2 = a semitone, 4 = a " +
      'whole tone, 12 at most). A whole-tone bend: type "bend" with points ' +
      '[{"offset":0,"quarterTones":0},{"offset":60,"quarterTones":4}].',
    input: {
      ...beatAddress,
      string: stringNumber,
      type: z.enum(toolChoices.bendTypes).nullable().describe("Bend type (null clears it)"),
      points: z
        .array(point)
        .min(2)
        .optional()
        .describe("Control points of the curve, in ascending offset order. Required unless type is null"),
    },
  },
];
