/*
 * Keeps the document window's score view mode, starting from the default and replaced whenever
 * another document comes.
 */
import { DEFAULT_DOCUMENT_VIEW, type DocumentView } from "@quavrelle/model";
import { createPageStore, type DocumentViewActions } from "../contracts/index.ts";

/** The document window's document view store. */
export const documentViewStore = createPageStore<DocumentView, DocumentViewActions>(
  DEFAULT_DOCUMENT_VIEW,
  ({ getState, setState }) => ({
    setScoreViewMode: (scoreViewMode) => setState({ scoreViewMode }),
    toggleScoreViewMode: () =>
      setState(({ scoreViewMode }) => ({ scoreViewMode: scoreViewMode === "single" ? "multi" : "single" })),
    // Null, as imports have it, gives the default, so the previous document's mode doesn't stay.
    resetForDocument: (view) => setState(view ?? DEFAULT_DOCUMENT_VIEW),
    snapshot: () => ({ scoreViewMode: getState().scoreViewMode }),
  }),
);
