import type { ConversionWarning, SongModel } from "@quavrelle/model";
import { previewGpExportWarnings, scoreStore } from "../../editing/index.ts";

/** What can be read of the open document. */
export interface ReadContext {
  readonly model: SongModel;
  readonly filePath: string | null;
  readonly dirty: boolean;
  readonly importWarnings: readonly ConversionWarning[];
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** What a .gp export of the song would lose. */
  previewExportWarnings(): Promise<readonly ConversionWarning[]>;
}

/** The open document as it is now. */
export function readContext(): ReadContext {
  const { model, filePath, dirty, importWarnings, undoStack, redoStack, gpSeed } = scoreStore.getState();
  return {
    model,
    filePath,
    dirty,
    importWarnings,
    canUndo: undoStack.length > 0,
    canRedo: redoStack.length > 0,
    previewExportWarnings: () => previewGpExportWarnings(model, gpSeed),
  };
}
