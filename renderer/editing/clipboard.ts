import { getIpcClient } from "@quavrelle/bridge";
import type { EditCommand } from "@quavrelle/model";
import { extractBeats, parsePayload } from "./clipboard-payload.ts";
import { pasteBeats, toRestBeat } from "./paste.ts";
import { holdSelection, scoreStore } from "./score-store.ts";
import { forEachBeatInRange } from "./steps.ts";

export const copy = (): Promise<boolean> => writeSelection("copy");

/** Clears the copied beats once they are safe on the clipboard, unless the song has changed meanwhile. */
export async function cut(): Promise<void> {
  const { model, selection } = scoreStore.getState();
  if (await writeSelection("cut"))
    scoreStore.apply((state) => (state.model === model ? clearBeats()({ model, selection }) : null));
}

/** Leaves rests where the selection has notes: the second half of cutting, after the copy has succeeded. */
export const clearBeats = (): EditCommand => (state) =>
  forEachBeatInRange(state, "command.cut", (beat) => (beat.notes.length > 0 ? toRestBeat(beat) : beat));

/**
 * Text that isn't copied beats does nothing. The beats land where the cursor stood when they were asked for;
 * if it has moved on since, it stays where it is now.
 */
export async function paste(): Promise<void> {
  const { documentInstance, selection } = scoreStore.getState();
  const letGo = holdSelection(selection);
  try {
    const payload = parsePayload(await getIpcClient().clipboard.readText());
    if (!payload || scoreStore.getState().documentInstance !== documentInstance) return;
    const place = letGo();
    scoreStore.apply((state) => {
      const isGone = place.focus.beatIndex < 0;
      const pasted = pasteBeats(payload)({ model: state.model, selection: isGone ? state.selection : place });
      return pasted && state.selection !== selection ? { ...pasted, selection: state.selection } : pasted;
    });
  } catch (error) {
    console.error("[clipboard] paste failed:", error);
  } finally {
    letGo();
  }
}

/** Copies the selected beats. False when there are none, or the clipboard can't be written. */
async function writeSelection(action: "copy" | "cut"): Promise<boolean> {
  const { model, selection } = scoreStore.getState();
  const payload = extractBeats(model, selection);
  if (!payload) return false;
  try {
    await getIpcClient().clipboard.writeText(JSON.stringify(payload));
    return true;
  } catch (error) {
    console.error(`[clipboard] ${action} failed:`, error);
    return false;
  }
}
