import { describeError, GpError } from "../errors.ts";
import { attributeValue, childElement, childElements, listedElements, serializeXml } from "../xml/edit.ts";
import { parseXml, type XmlDocument, type XmlElement } from "../xml/parse.ts";
import { rootChildText } from "./values.ts";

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

interface UnindexedRow {
  readonly table: keyof typeof GPIF_TABLES;
  readonly element: XmlElement;
}

export class GpifFormatError extends GpError {}

const KNOWN_ROOT_ELEMENTS: ReadonlySet<string> = new Set([
  "GPVersion",
  "GPRevision",
  "Encoding",
  "Score",
  "MasterTrack",
  "AudioTracks",
  "MasterBars",
  ...Object.keys(GPIF_TABLES),
]);

/** Twice what 30 tracks of 330 dense bars take. Taken apart, a text can need sixty times its size in memory. */
export const MAX_SCORE_SIZE = 64 * 1024 * 1024;

/** Reads a score. Fails with a `GpifFormatError` or an `XmlSyntaxError`. */
export function parseGpif(bytes: Uint8Array): GpifDocument {
  if (bytes.length > MAX_SCORE_SIZE) {
    throw new GpifFormatError(`the score is larger than ${MAX_SCORE_SIZE} bytes`);
  }
  const xml = parseXml(decodeUtf8Strict(bytes));
  const { root } = xml;
  if (root.name !== "GPIF") throw new GpifFormatError(`the root element is no GPIF: <${root.name}>`);

  const unindexedTableRows: UnindexedRow[] = [];
  const table = (name: keyof typeof GPIF_TABLES): GpifTable => indexById(root, name, unindexedTableRows);
  return {
    xml,
    root,
    gpVersion: rootChildText(root, "GPVersion"),
    gpRevision: rootChildText(root, "GPRevision"),
    score: childElement(root, "Score"),
    masterTrack: childElement(root, "MasterTrack"),
    audioTracks: childElement(root, "AudioTracks"),
    tracks: table("Tracks"),
    masterBars: listedElements(root, "MasterBars", "MasterBar"),
    bars: table("Bars"),
    voices: table("Voices"),
    beats: table("Beats"),
    notes: table("Notes"),
    rhythms: table("Rhythms"),
    unknownRootElements: childElements(root).filter(({ name }) => !KNOWN_ROOT_ELEMENTS.has(name)),
    unindexedTableRows,
  };
}

/** The score as bytes: those it was read from, when nothing was edited. */
export const serializeGpif = ({ xml }: Pick<GpifDocument, "xml">): Uint8Array =>
  new TextEncoder().encode(serializeXml(xml));

function decodeUtf8Strict(bytes: Uint8Array): string {
  const [first, second, third] = bytes;
  if (first === 0xef && second === 0xbb && third === 0xbf) {
    throw new GpifFormatError("the score begins with a byte order mark");
  }
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch (error) {
    throw new GpifFormatError(`the score is no UTF-8: ${describeError(error)}`);
  }
}

/** The rows of a table by id. The last row of an id counts. Rows without a usable id go to `unindexed`. */
function indexById(root: XmlElement, table: keyof typeof GPIF_TABLES, unindexed: UnindexedRow[]): GpifTable {
  const rows = new Map<number, XmlElement>();
  for (const row of listedElements(root, table, GPIF_TABLES[table])) {
    const id = attributeValue(row, "id");
    if (id !== null && /^-?[0-9]+$/.test(id)) rows.set(Number.parseInt(id, 10), row);
    else unindexed.push({ table, element: row });
  }
  return rows;
}
