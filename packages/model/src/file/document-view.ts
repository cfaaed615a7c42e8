import { isRecord } from "../plain-values.ts";

const SCORE_VIEW_MODES = ["single", "multi"] as const;
/** The score shows the focused track alone, or all tracks. */
export type ScoreViewMode = (typeof SCORE_VIEW_MODES)[number];

/** How a document is looked at. It is saved with the song but is no part of it. */
export interface DocumentView {
  readonly scoreViewMode: ScoreViewMode;
}

export const DEFAULT_DOCUMENT_VIEW: DocumentView = Object.freeze({ scoreViewMode: "multi" });

export const isScoreViewMode = (value: unknown): value is ScoreViewMode =>
  (SCORE_VIEW_MODES as readonly unknown[]).includes(value);

/** A stored view, or the default when the value is none. */
export const parseDocumentView = (value: unknown): DocumentView =>
  isRecord(value) && isScoreViewMode(value.scoreViewMode)
    ? { scoreViewMode: value.scoreViewMode }
    : DEFAULT_DOCUMENT_VIEW;
