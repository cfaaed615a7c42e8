/** One choice of a file dialog's type list; extensions stand without the dot. */
export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface OpenFileRequest {
  filters: FileFilter[];
}

/** A file that the user chose, read whole. */
export interface ChosenFile {
  path: string;
  bytes: Uint8Array;
}

export interface FileReadRequest {
  path: string;
  /** The user can do without it: nobody waits for a drive that has gone, and file dialogs stay where they were. */
  isOptional?: boolean;
}

export interface SaveFileRequest {
  /** The suggested file name or path. */
  defaultName: string;
  filters: FileFilter[];
  /** Without them the user only chooses the place, and nothing is written. */
  bytes?: Uint8Array;
}

export interface FileWriteRequest {
  path: string;
  bytes: Uint8Array;
  /** A name of its own for a write that can be cancelled. */
  job?: string;
  /** It grew from another version than stands there: the user is asked before that goes. */
  isOutdated?: boolean;
}

export interface FileExportRequest {
  path: string;
  bytes: Uint8Array;
  filters: FileFilter[];
  /** Fails with "File already exists: …" instead of replacing a file. */
  failIfExists?: boolean;
}

export interface FileExportResult {
  /** Where the file went. */
  path: string;
  /** The user chose the place in a save dialog. */
  viaDialog: boolean;
}

export interface AutosaveWriteRequest {
  /** ASCII letters, digits, "_" and "-" only. */
  key: string;
  /** The document in its native form: as text, a long one would hold up the page. */
  bytes: Uint8Array;
}

/** A document that was being edited, kept for recovery. */
export interface AutosaveEntry {
  key: string;
  /** ISO 8601, UTC. */
  savedAt: string;
}

export interface RecentFileRequest {
  path: string;
  title: string;
}

/** One line of the recent list ("recent.json"), newest first, at most ten. */
export interface RecentFile extends RecentFileRequest {
  /** ISO 8601, UTC. */
  openedAt: string;
}

/** "settings.json": a flat map of keys, dotted for groups. Each reader checks its own values. */
export interface SettingsFile {
  version: 1;
  values: SettingValues;
}

export type SettingValues = Record<string, unknown>;

/** What the document window's page is drawn of before the browser gets it. */
export interface StartPageFacts {
  /** The page's text. */
  page: string;
  /** The user's, with the language that the program speaks. */
  settings: SettingValues & { locale: string };
  recentFiles: RecentFile[];
  /** The user's own folder. */
  home: string;
}
