import { audioInputStore } from "../../audio-input/index.ts";
import { pedalboardStore } from "../../pedalboard/index.ts";
import { initializeSettingsSync } from "../../settings/index.ts";

/** Loads the user's settings and keeps them stored. */
export function keepSettings(): () => void {
  const sync = initializeSettingsSync({ pedalboardStore, audioInputStore });
  return () => void sync.then((end) => end());
}
