/** What the user last chose for PDF and print. */
export interface PdfPreferences {
  paper: "a4" | "letter";
  /** Engraving scale, 0.7 to 1.2. */
  scale: number;
  landscape: boolean;
  includeHeader: boolean;
  includePageNumbers: boolean;
}

/** "all", or the track indexes to draw. */
type TrackChoice = "all" | number[];

/** Options of a PDF or print job. */
export interface PrintOptions extends PdfPreferences {
  tracks: TrackChoice;
}

export interface PdfRequest {
  /** The song as JSON text. */
  modelJson: string;
  options: PrintOptions;
  /** The file name, without extension, that the save dialog suggests. */
  defaultBaseName: string;
}

export interface PdfExportResult {
  /** Null when the user cancelled the save dialog. */
  path: string | null;
  pageCount: number;
}

export interface PrintResult {
  canceled: boolean;
}

/** Options of a score image: a run of bars in one drawing of fixed width. */
export interface ScoreImageOptions {
  tracks: TrackChoice;
  /** From 1. */
  startBar: number;
  barCount: number;
  scale: number;
  widthPx: number;
  caption?: string;
}

/** What the print page's hooks are given, as one JSON text. */
export interface PrintRenderRequest<Options = PrintOptions> {
  modelJson: string;
  options: Options;
  /** What a PDF is called when its song has no title. */
  untitledName?: string;
  /** The user's: some characters look different from language to language. */
  language?: string;
}

export interface PrintRenderResult {
  /** Page drawings placed. */
  partials: number;
  /** Engraved pages: printing the document yields exactly as many. */
  pages: number;
  /** The song prints a footer of its own, so the PDF gets none. */
  printsEngraveFooter: boolean;
}

export interface ImageRenderResult {
  /** Engraved systems drawn. */
  partials: number;
  width: number;
  height: number;
}

/** The hooks that the print page sets on its global object for the main process. */
export interface PrintPageHooks {
  __printRender(request: string): Promise<PrintRenderResult>;
  __imageRender(request: string): Promise<ImageRenderResult>;
  __imageMeasure(): { width: number; height: number };
}
