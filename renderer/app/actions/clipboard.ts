import { getIpcClient } from "@quavrelle/bridge";
import { clearBeats, extractBeats, parsePayload, pasteBeats, scoreStore } from "../../editing/index.ts";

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

export const copy = (): Promise<boolean> => writeSelection("copy");

/** Clears the copied beats once they are safe on the clipboard, unless the song has changed meanwhile. */
export async function cut(): Promise<void> {
  const { model, selection } = scoreStore.getState();
  if (await writeSelection("cut"))
    scoreStore.apply((state) => (state.model === model ? clearBeats()({ model, selection }) : null));
}

/** Text that isn't copied beats does nothing. */
export async function paste(): Promise<void> {
  const { documentInstance } = scoreStore.getState();
  try {
    const payload = parsePayload(await getIpcClient().clipboard.readText());
    if (payload && scoreStore.getState().documentInstance === documentInstance)
      scoreStore.apply(pasteBeats(payload));
  } catch (error) {
    console.error("[clipboard] paste failed:", error);
  }
}
