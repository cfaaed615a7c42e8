/*
 * Hands each action to the function for its kind and passes the result on. Refusals come back as
 * results with `ok: false`; errors those functions leave uncaught reject the promise.
 */
import type { WindowServices } from "../window-services.ts";
import type { AppAction, AppActionResult } from "./action.ts";
import { exportAudioToPath, exportGpToPath, exportMidiToPath } from "./export.ts";
import { replaceCurrentDocument } from "./replace.ts";
import { saveCurrentDocument } from "./save.ts";

/** Carries the action out. The signal says that nobody waits for it any more. */
export async function runAppAction(
  action: AppAction,
  services: WindowServices,
  signal: AbortSignal,
): Promise<AppActionResult> {
  // Without a default, strict checking reports a new kind that has no case.
  switch (action.kind) {
    case "save":
      return saveCurrentDocument(services);
    case "exportGp":
      return exportGpToPath(action);
    case "exportMidi":
      return exportMidiToPath(action);
    case "exportAudio":
      return exportAudioToPath(action, services, signal);
    case "replaceDocument":
      return replaceCurrentDocument(action.song, services);
  }
}
