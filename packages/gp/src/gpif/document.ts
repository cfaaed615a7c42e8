import { GpError } from "../errors.ts";
import type { XmlDocument, XmlElement } from "../xml/index.ts";

/** The tables of a score by their element names, with the name of their rows. */
export const GPIF_TABLES = {
  Tracks: "Track",
  Bars: "Bar",
  Voices: "Voice",
  Beats: "Beat",
  Notes: "Note",
  Rhythms: "Rhythm",
} as const;

/** The rows of a table by id. */
export type GpifTable = ReadonlyMap<number, XmlElement>;

/**
 * A score as the file has it: tables of rows that name each other by number. All elements are those of
 * `xml`, so whoever edits the score finds its place in the document by them.
 */
export interface GpifDocument {
  readonly xml: XmlDocument;
  readonly root: XmlElement;
  readonly gpVersion: string | null;
  readonly gpRevision: string | null;
  readonly score: XmlElement | null;
  readonly masterTrack: XmlElement | null;
  readonly audioTracks: XmlElement | null;
  readonly tracks: GpifTable;
  /** What all tracks share at each bar. These have no id: they are counted from the start of the song. */
  readonly masterBars: readonly XmlElement[];
  readonly bars: GpifTable;
  readonly voices: GpifTable;
  readonly beats: GpifTable;
  readonly notes: GpifTable;
  readonly rhythms: GpifTable;
  readonly unknownRootElements: readonly XmlElement[];
  /** Rows that nothing can name, for want of a usable id. */
  readonly unindexedTableRows: readonly UnindexedRow[];
}

export interface UnindexedRow {
  readonly table: keyof typeof GPIF_TABLES;
  readonly element: XmlElement;
}

export class GpifFormatError extends GpError {}
