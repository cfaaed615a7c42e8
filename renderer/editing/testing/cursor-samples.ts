import { NOTE_VALUES } from "@quavrelle/model";
import * as fc from "fast-check";
import { advanceAtSongEnd, advanceCursorAppend, createVoice, enterNextBarVoice } from "../cursor.ts";
import type { CommandSamples } from "./samples.ts";

export const samples = {
  advanceAtSongEnd: fc.constantFrom(...NOTE_VALUES).map(advanceAtSongEnd),
  advanceCursorAppend: fc.constant(advanceCursorAppend()),
  createVoice: fc.constant(createVoice()),
  enterNextBarVoice: fc.constant(enterNextBarVoice),
} satisfies CommandSamples;
