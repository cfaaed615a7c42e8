import { clamp, isRecord } from "@quavrelle/model";
import type { PdfPreferences } from "../contracts/index.ts";

export const MIN_PDF_SCALE = 0.7;
export const MAX_PDF_SCALE = 1.2;

export const defaultPdfPreferences: PdfPreferences = {
  paper: "a4",
  scale: 0.9,
  landscape: false,
  includeHeader: true,
  includePageNumbers: true,
};

/** The scale of a printed score; the zoom of the window has limits of its own. */
export const clampScale = (scale: number): number => clamp(scale, MIN_PDF_SCALE, MAX_PDF_SCALE);

/** What to remember of the options of a PDF or print job: all but the choice of tracks. */
export const pdfPreferencesOf = (options: PdfPreferences): PdfPreferences => ({
  paper: options.paper,
  scale: clampScale(options.scale),
  landscape: options.landscape === true,
  includeHeader: options.includeHeader,
  includePageNumbers: options.includePageNumbers,
});

/** Reads stored preferences, whatever their shape: each field by itself, with its default where it is unusable. */
export function sanitizePdfPreferences(stored: unknown): PdfPreferences {
  const values = isRecord(stored) ? stored : {};
  const flag = (name: "landscape" | "includeHeader" | "includePageNumbers") => {
    const value = values[name];
    return typeof value === "boolean" ? value : defaultPdfPreferences[name];
  };
  return {
    paper: values.paper === "letter" ? "letter" : "a4",
    scale: Number.isFinite(values.scale) ? clampScale(values.scale as number) : defaultPdfPreferences.scale,
    landscape: flag("landscape"),
    includeHeader: flag("includeHeader"),
    includePageNumbers: flag("includePageNumbers"),
  };
}
