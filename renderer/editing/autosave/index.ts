export { discardAutosave, flushAutosave, startAutosave } from "./autosave.ts";
export { restoreNewestRecovery } from "./recovery.ts";
export { autosaveSettled, discardRecoveries, listRecoveries, recoveriesNewestFirst } from "./storage.ts";
