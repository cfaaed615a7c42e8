import { toolChoices } from "@quavrelle/bridge";
import { z } from "zod";
import { barAddress, trackIndex } from "./fields.ts";
import type { WindowToolEntry } from "./window-tools.ts";

/** Bars, their signatures, and tunings. */
export const structureTools: readonly WindowToolEntry[] = [
  {
    name: "setTimeSignature",
    title: "Set time signature",
    description:
      "Sets an explicit time signature on the bar. Later bars inherit it until another one is set. Existing beats are " +
      "not moved: the fill field of getBarRange shows whether bars are now short or over-full.",
    input: {
      ...barAddress,
      numerator: z.int().min(1).max(32).describe("Numerator (1-32)"),
      denominator: z.literal(toolChoices.denominators).describe("Denominator (1 / 2 / 4 / 8 / 16 / 32)"),
    },
  },
  {
    name: "setKeySignature",
    title: "Set key signature",
    description:
      "Sets an explicit key signature on the bar. Later bars inherit it. accidentals counts sharps as positive and " +
      "flats as negative (G major = 1, F major = -1).",
    input: {
      ...barAddress,
      accidentals: z
        .int()
        .min(-7)
        .max(7)
        .describe("Number of sharps (positive) or flats (negative), -7 to +7"),
      mode: z.enum(toolChoices.modes).default("major").describe("Major or minor"),
    },
  },
  {
    name: "insertBar",
    title: "Insert bar",
    description:
      "Inserts an empty bar immediately after the given bar, on every track at once, so that bar counts stay in step " +
      "across tracks. The new bar is filled with rests that match the time signature.",
    input: barAddress,
  },
  {
    name: "deleteBar",
    title: "Delete bar",
    description:
      "Deletes the bar from every track. The last remaining bar cannot be deleted. Time and key signatures carry over " +
      "to the next bar where needed.",
    input: barAddress,
  },
  {
    name: "setTuning",
    title: "Set tuning",
    description:
      "Sets the tuning of a string track as MIDI numbers, lowest string first. Standard is [40,45,50,55,59,64], drop D " +
      "is [38,45,50,55,59,64]. When the string count shrinks, outOfRange says what happens to notes that fall outside.",
    input: {
      trackIndex,
      tuning: z
        .array(z.int().min(0).max(127))
        .min(3)
        .max(10)
        .describe("Open-string MIDI number for each string (lowest string first)"),
      outOfRange: z
        .enum(toolChoices.outOfRange)
        .default("delete")
        .describe(
          "Whether to delete out-of-range notes or move them to the lowest string when the string count shrinks",
        ),
    },
  },
];
