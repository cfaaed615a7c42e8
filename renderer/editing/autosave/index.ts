export { discardAutosave, flushAutosave, startAutosave } from "./autosave.ts";
export { type RestoredDocument, restoreNewestRecovery, restoreOneRecovery } from "./recovery.ts";
export {
  autosaveSettled,
  discardRecoveries,
  listRecoveries,
  type Recovery,
  recoveriesNewestFirst,
  recoveryOfFile,
} from "./storage.ts";
