import type { DocumentView, ScoreViewMode } from "@quavrelle/model";
import type { PageStore } from "./page-store.ts";

export interface DocumentViewActions {
  setScoreViewMode(mode: ScoreViewMode): void;
  toggleScoreViewMode(): void;
  /** Takes the view that came with a document, or the default one. */
  resetForDocument(view?: DocumentView | null): void;
  /** The view as it is written into the document's file. */
  snapshot(): DocumentView;
}

/** How the open document is looked at; saved in its file. */
export type DocumentViewStore = PageStore<DocumentView, DocumentViewActions>;
