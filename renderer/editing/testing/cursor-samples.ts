import { NOTE_VALUES } from "@quavrelle/model";
import * as fc from "fast-check";
import { advanceAtSongEnd, advanceCursorAppend } from "../cursor.ts";
import type { CommandSamples } from "./samples.ts";

export const samples = {
  advanceAtSongEnd: fc.constantFrom(...NOTE_VALUES).map(advanceAtSongEnd),
  advanceCursorAppend: fc.constant(advanceCursorAppend()),
} satisfies CommandSamples;
