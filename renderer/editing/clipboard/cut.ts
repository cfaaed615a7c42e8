import type { EditCommand } from "@quavrelle/model";
import { forEachBeatInRange } from "../steps/index.ts";
import { toRestBeat } from "./rest-beat.ts";

/** Leaves rests where the selection has notes: the second half of cutting, after the copy has succeeded. */
export const clearBeats = (): EditCommand => (state) =>
  forEachBeatInRange(state, "command.cut", (beat) => (beat.notes.length > 0 ? toRestBeat(beat) : beat));
