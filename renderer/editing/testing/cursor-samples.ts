import { NOTE_VALUES } from "@quavrelle/model";
import * as fc from "fast-check";
import { advanceAtSongEnd, createVoice, enterNextBarVoice } from "../cursor.ts";
import type { CommandSamples } from "./samples.ts";

export const samples: CommandSamples = {
  advanceAtSongEnd: fc.constantFrom(...NOTE_VALUES).map(advanceAtSongEnd),
  createVoice: fc.constant(createVoice()),
  enterNextBarVoice: fc.constant(enterNextBarVoice),
};
