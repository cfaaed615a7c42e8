import { startAutosave } from "../../editing/index.ts";
import { reportFailure } from "../errors.ts";

/** Keeps unsaved changes on the disk, and says once when that fails: the user had better save. */
export const keepUnsavedWork = (): (() => void) =>
  startAutosave((error) => reportFailure("[autosave] work is not kept:", "app.error.saveFailed", error));
