import type { FileFilter, MessageOptions, Rect, ShellTexts, WindowOptions } from "../api.ts";

/** What the shell's main process and the frame of a window say to each other. */

export type FrameMenuItem =
  | { kind: "separator" }
  | { kind: "submenu"; label: string; items: FrameMenuItem[] }
  | {
      kind: "item";
      id: number;
      label: string;
      /** As shown: "Ctrl+Shift+T". */
      keys: string | null;
      /** The key that the menu handles itself. */
      accelerator: Accelerator | null;
    };

export interface Accelerator {
  ctrl: boolean;
  shift: boolean;
  alt: boolean;
  meta: boolean;
  /** As in `KeyboardEvent.key`, letters in lower case. */
  key: string;
}

export interface FrameSpeech {
  language: string;
  texts: ShellTexts;
}

/** Stands in the frame's page as JSON. */
export interface FrameState {
  menu: FrameMenuItem[];
  speech: FrameSpeech;
  title: string;
  /** Without menu bar and document: a window for one message. */
  isBare: boolean;
  backgroundColor: WindowOptions["backgroundColor"] | null;
  /** A data address; null for the frame's own. */
  icon: string | null;
  /** The document to show, as far as it is known already. */
  url: string | null;
}

/** From the main process, without an answer. */
export interface FrameNotices {
  menu: FrameMenuItem[];
  speech: FrameSpeech;
  title: string;
}

export interface FileQuestion {
  /** To open a file that is there, or to find a place for one. */
  purpose: "open" | "save";
  folder: string;
  name: string;
  filters: readonly FileFilter[];
}

export interface PrintQuestion {
  title: string;
  printers: string[];
  defaultPrinter: string | null;
}

export interface PrintChoice {
  printer: string;
  copies: number;
  /** "1-3,5", or empty for all. */
  pages: string;
}

/** From the main process, answered when the user has decided. */
export interface FrameQuestions {
  load: { question: string; answer: true };
  /** Where the document lies on the display, and how high the page is with the menu bar. */
  area: { question: null; answer: Rect & { pageHeight: number } };
  message: { question: MessageOptions; answer: number };
  file: { question: FileQuestion; answer: string | null };
  print: { question: PrintQuestion; answer: PrintChoice | null };
}

export interface FolderEntry {
  name: string;
  isFolder: boolean;
  /** Milliseconds since 1970. */
  changed: number;
}

export interface Folder {
  path: string;
  /** From the topmost folder down to this one. */
  trail: { name: string; path: string }[];
  entries: FolderEntry[];
}

/** The message with which an answer fails when its drive keeps everybody waiting. */
export const NO_ANSWER = "no answer";

/** The message for a folder that the user may not see. */
export const NOT_ALLOWED = "not allowed";

/** Begins the message for a folder that isn't there, whose path follows. */
export const NO_FOLDER = "no folder: ";

/** The message for a name that no file can have here. */
export const UNFIT_NAME = "unfit name";

/** From the frame's dialogs, answered by the main process. */
export interface FrameAnswers {
  /** Rejects when the folder cannot be read. */
  listFolder(path: string): Promise<Folder>;
  makeFolder(place: { folder: string; name: string }): Promise<string>;
  /** Folders that are a click away. */
  places(): Promise<{ name: string; path: string }[]>;
  /**
   * The full path for a typed name, with its extension, and whether a file is there. Where the name leads through a
   * folder that doesn't exist, that folder's.
   */
  resolveFile(place: {
    purpose: FileQuestion["purpose"];
    folder: string;
    name: string;
    filters: readonly FileFilter[];
  }): Promise<{ path: string; exists: boolean; isFolder: boolean }>;
}
