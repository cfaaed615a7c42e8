/*
 * Supplies fast-check with this folder's edit commands: `createVoice` is called to make one,
 * whereas `enterNextBarVoice` already is one and goes in uncalled.
 */
import { NOTE_VALUES } from "@quavrelle/model";
import * as fc from "fast-check";
import type { CommandSamples } from "../samples.ts";
import { advanceAtSongEnd } from "./advance.ts";
import { createVoice } from "./index.ts";
import { enterNextBarVoice } from "./second-voice.ts";

export const samples: CommandSamples = {
  advanceAtSongEnd: fc.constantFrom(...NOTE_VALUES).map(advanceAtSongEnd),
  createVoice: fc.constant(createVoice()),
  enterNextBarVoice: fc.constant(enterNextBarVoice),
};
