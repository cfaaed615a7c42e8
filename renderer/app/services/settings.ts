import { initializeSettingsSync } from "../../settings/index.ts";

/** Loads the user's settings and keeps them stored. */
export function keepSettings(): () => void {
  const sync = initializeSettingsSync();
  return () => void sync.then((end) => end());
}
