import { NOTE_VALUES } from "@quavrelle/model";
import * as fc from "fast-check";
import type { CommandSamples } from "../samples.ts";
import { setDuration } from "./rhythm.ts";

export const samples: CommandSamples = {
  setDuration: fc.constantFrom(...NOTE_VALUES).map(setDuration),
};
