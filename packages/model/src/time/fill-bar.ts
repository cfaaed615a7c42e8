import { createRestBeat } from "../edit/create.ts";
import type { EditCommand } from "../edit/edit.ts";
import { updateVoice } from "../edit/update.ts";
import { barFillMeter } from "./bar-fill.ts";
import { restsToFillBar } from "./durations.ts";

/** Ends the voice at the cursor with the rests it lacks. Does not apply where none are lacking. */
export const fillBarWithRests = (): EditCommand => (state) => {
  const meter = barFillMeter(state.model, state.selection.focus);
  if (meter?.status !== "short") return null;
  const rests = restsToFillBar(meter.deltaTicks).map(createRestBeat);
  if (rests.length === 0) return null;
  const model = updateVoice(state.model, state.selection.focus, (voice) => ({
    ...voice,
    beats: [...voice.beats, ...rests],
  }));
  return { model, selection: state.selection, label: "command.fillBarWithRests" };
};
