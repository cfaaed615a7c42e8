import type { GpifDocument, GpifTable } from "../gpif/document.ts";
import { childText, parseIntSafe, splitSafe } from "../gpif/values.ts";
import { GRACE_WORDS } from "../tables/words.ts";
import {
  attributeValue,
  childElement,
  childElements,
  newElement,
  serializeElement,
  serializeNode,
  setAttribute,
  withChildElements,
} from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { withChild, withChildAt, withText } from "./fields.ts";

/** A row of a score's tables. Several places may name the same bar, voice, beat, note or rhythm. */
export interface Row {
  readonly kind: RowKind;
  readonly id: number;
  /** What the row says of itself. Its id and lists in there are brought up to date when the draft is finished. */
  element: XmlElement;
  /** The rows it lists. Null where a bar leaves a voice out. */
  readonly parts: readonly (Row | null)[];
  /** How long a beat lasts. */
  readonly rhythm: Row | null;
}

type RowKind = keyof typeof PARTS;

/** What each kind of row lists: a list is named like the table whose rows it names. */
const PARTS = {
  MasterTrack: "Tracks",
  MasterBars: "Bars",
  Bars: "Voices",
  Voices: "Beats",
  Beats: "Notes",
  Tracks: null,
  Notes: null,
  Rhythms: null,
} as const;

/** The tables of a score, parts before the rows that list them. */
const TABLES = ["Tracks", "Notes", "Rhythms", "Beats", "Voices", "Bars", "MasterBars"] as const;

/**
 * A score while it is being changed. The document stays as it is, and what nobody touches is written as it
 * was read. A row that several places name is copied before one of them changes it; rows that nothing names
 * any more go.
 */
export class ScoreDraft {
  readonly #root: XmlElement;
  readonly #rows = new Map<XmlElement, DraftRow>();
  readonly #added: DraftRow[] = [];
  readonly #nextIds = new Map<RowKind, number>();
  readonly #rhythms = new Map<string, DraftRow>();
  #masterBars: readonly DraftRow[];

  /** Lists the tracks. */
  readonly masterTrack: Row;
  /** Titles and credits. */
  score: XmlElement;

  constructor(document: GpifDocument) {
    this.#root = document.root;
    this.score = document.score ?? newElement("Score");

    const read = (kind: RowKind, id: number, element: XmlElement, parts?: GpifTable): DraftRow => {
      const listed = parts ? this.#listed(element, PARTS[kind]!, parts) : [];
      const reference = kind === "Beats" ? childElement(element, "Rhythm") : null;
      const rhythm = document.rhythms.get(numberOf(reference && attributeValue(reference, "ref")));
      const row = new DraftRow(
        {
          kind,
          id,
          element,
          parts: kind === "Bars" ? listed : listed.filter((part) => part !== null),
          rhythm: rhythm ? this.rowOf(rhythm) : null,
        },
        true,
      );
      this.#rows.set(element, row);
      return row;
    };
    const readTable = (kind: RowKind, table: GpifTable, parts?: GpifTable): void => {
      for (const [id, element] of table) read(kind, id, element, parts);
      this.#nextIds.set(kind, largestOf(table.keys()) + 1);
    };
    readTable("Tracks", document.tracks);
    readTable("Notes", document.notes);
    readTable("Rhythms", document.rhythms);
    readTable("Beats", document.beats, document.notes);
    readTable("Voices", document.voices, document.beats);
    readTable("Bars", document.bars, document.voices);
    for (const rhythm of document.rhythms.values())
      this.#rhythms.set(contentOf(rhythm), this.#rows.get(rhythm)!);
    this.masterTrack = read(
      "MasterTrack",
      0,
      document.masterTrack ?? newElement("MasterTrack"),
      document.tracks,
    );
    this.#masterBars = document.masterBars.map((element) => read("MasterBars", 0, element, document.bars));
    for (const masterBar of this.#masterBars) masterBar.retain();
  }

  /** The rows that a list in the element names; null for an entry that names none. */
  #listed(element: XmlElement, list: string, table: GpifTable): readonly (Row | null)[] {
    return splitSafe(childText(element, list)).map((id) => {
      const row = table.get(numberOf(id));
      return row ? this.rowOf(row) : null;
    });
  }

  /** The row that an element of the document is. */
  rowOf(element: XmlElement): Row {
    return this.#rows.get(element)!;
  }

  /** What all tracks share at each bar, with the bars of all staves as parts. */
  get masterBars(): readonly Row[] {
    return this.#masterBars;
  }

  set masterBars(masterBars: readonly Row[]) {
    const before = this.#masterBars;
    this.#masterBars = masterBars as readonly DraftRow[];
    for (const masterBar of this.#masterBars) masterBar.retain();
    for (const masterBar of before) masterBar.release();
  }

  /** A new row. It becomes part of the score when something names it. */
  add(
    kind: RowKind,
    element: XmlElement,
    parts: readonly (Row | null)[] = [],
    rhythm: Row | null = null,
  ): Row {
    const id = this.#nextIds.get(kind) ?? 0;
    this.#nextIds.set(kind, id + 1);
    const row = new DraftRow({ kind, id, element, parts, rhythm }, false);
    this.#added.push(row);
    return row;
  }

  /** The row at the end of a path of parts, to be changed there and nowhere else. */
  own(from: Row, ...path: readonly number[]): Row {
    let row = from;
    for (const index of path) {
      const part = row.parts[index] as DraftRow;
      const own = part.users === 1 ? part : this.add(part.kind, part.element, part.parts, part.rhythm);
      if (own !== part) this.setParts(row, row.parts.with(index, own));
      row = own;
    }
    return row;
  }

  /** Changes what the row at the end of the path says of itself. Where nothing changes, nothing is copied. */
  change(from: Row, path: readonly number[], change: (element: XmlElement) => XmlElement): void {
    const { element } = partAt(from, path);
    const changed = change(element);
    if (changed !== element) this.own(from, ...path).element = changed;
  }

  /** Whether several places name the row. */
  isShared(row: Row): boolean {
    return (row as DraftRow).users > 1;
  }

  setParts(row: Row, parts: readonly (Row | null)[]): void {
    const draft = row as DraftRow;
    const before = draft.parts;
    draft.parts = parts as readonly DraftRow[];
    for (const part of draft.parts) part?.retain();
    for (const part of before) part?.release();
  }

  /** Changes how long the beat at the end of the path lasts. Beats that last equally long share a rhythm. */
  changeRhythm(from: Row, path: readonly number[], change: (rhythm: XmlElement) => XmlElement): void {
    const element = change(partAt(from, path).rhythm?.element ?? newElement("Rhythm"));
    if (element === partAt(from, path).rhythm?.element) return;
    const beat = this.own(from, ...path) as DraftRow;
    const before = beat.rhythm;
    const content = contentOf(element);
    let rhythm = this.#rhythms.get(content);
    if (!rhythm && before?.users === 1) {
      this.#rhythms.delete(contentOf(before.element));
      before.element = element;
      rhythm = before;
    }
    rhythm ??= this.add("Rhythms", element) as DraftRow;
    this.#rhythms.set(content, rhythm);
    if (rhythm === before) return;
    beat.rhythm = rhythm;
    rhythm.retain();
    before?.release();
  }

  /** The score's root element with all changes; the very same when there are none. */
  finish(): XmlElement {
    this.#shareEqual("Notes", "Beats");
    this.#shareEqual("Beats", "Voices");
    this.#numberTracks();
    let root = withChild(this.#root, "MasterTrack", (this.masterTrack as DraftRow).finish());
    if (this.score.children.length > 0) root = withChild(root, "Score", this.score);
    for (const table of TABLES) root = this.#finishTable(root, table);
    return root;
  }

  /** Lets the rows that list them name one of several new parts that say the same. */
  #shareEqual(kind: RowKind, listKind: RowKind): void {
    const first = new Map<string, DraftRow>();
    const same = new Map<DraftRow | null, DraftRow>();
    for (const row of this.#added) {
      if (row.kind !== kind || row.users === 0) continue;
      const says = [row.parts.map((part) => part?.id), row.rhythm?.id, serializeElement(row.element)].join(
        " ",
      );
      const known = first.get(says);
      if (known) same.set(row, known);
      else first.set(says, row);
    }
    if (same.size === 0) return;
    for (const row of [...this.#rows.values(), ...this.#added]) {
      if (row.kind !== listKind || !row.parts.some((part) => same.has(part))) continue;
      this.setParts(
        row,
        row.parts.map((part) => same.get(part) ?? part),
      );
    }
  }

  /**
   * Counts the tracks in the order of the song, and those that it doesn't list behind them. Many programs know a track
   * by its place in the file alone.
   */
  #numberTracks(): void {
    const listed = this.masterTrack.parts as readonly DraftRow[];
    const present = [...this.#rows.values()].filter(({ isGone, kind }) => kind === "Tracks" && !isGone);
    [...new Set([...listed, ...present])].forEach((track, index) => {
      track.id = index;
    });
  }

  #finishTable(root: XmlElement, table: RowKind): XmlElement {
    const container = childElement(root, table) ?? newElement(table);
    const added = this.#added.filter((row) => row.kind === table && row.users > 0);
    const rows =
      table === "MasterBars"
        ? this.#masterBars.map((row) => row.finish())
        : [
            ...childElements(container).flatMap((element) => {
              const row = this.#rows.get(element);
              if (!row) return element;
              return row.isGone ? [] : row.finish();
            }),
            ...added.map((row) => row.finish()),
          ];
    if (table === "Tracks") rows.sort((a, b) => idOf(a) - idOf(b));
    return rows.length === 0 && !childElement(root, table)
      ? root
      : withChild(root, table, withChildElements(container, rows));
  }
}

/** The row at the end of a path of parts. */
export const partAt = (from: Row, path: readonly number[]): Row =>
  path.reduce((row, index) => row.parts[index]!, from);

/** Where the rows of a beat stand in their voice. */
export interface BeatPlaces {
  readonly graces: readonly number[];
  readonly main: number;
}

/** The beats of a voice as the song counts them: the file's grace beats belong to the beat that they lead to. */
export function beatPlaces(voice: Row | null | undefined): readonly BeatPlaces[] {
  const places: BeatPlaces[] = [];
  let graces: number[] = [];
  voice?.parts.forEach((beat, index) => {
    if (GRACE_WORDS.read(childText(beat!.element, "GraceNotes"))) {
      graces.push(index);
      return;
    }
    places.push({ graces, main: index });
    graces = [];
  });
  return places;
}

class DraftRow implements Row {
  readonly kind: RowKind;
  id: number;
  element: XmlElement;
  parts: readonly (DraftRow | null)[];
  rhythm: DraftRow | null;
  /** How many places name it. */
  users = 0;
  /** Something named it, and nothing does any more. */
  isGone = false;
  readonly #read: Pick<DraftRow, "id" | "parts" | "rhythm"> | null;

  constructor(fields: Pick<Row, "kind" | "id" | "element" | "parts" | "rhythm">, isRead: boolean) {
    this.kind = fields.kind;
    this.id = fields.id;
    this.element = fields.element;
    this.parts = fields.parts as readonly DraftRow[];
    this.rhythm = fields.rhythm as DraftRow | null;
    this.#read = isRead ? { id: this.id, parts: this.parts, rhythm: this.rhythm } : null;
    for (const part of [...this.parts, this.rhythm]) part?.retain();
  }

  retain(): void {
    this.users += 1;
    if (!this.isGone) return;
    this.isGone = false;
    for (const part of [...this.parts, this.rhythm]) part?.retain();
  }

  release(): void {
    this.users -= 1;
    if (this.users > 0) return;
    this.isGone = true;
    for (const part of [...this.parts, this.rhythm]) part?.release();
  }

  /** The element with its id and lists as they are now. */
  finish(): XmlElement {
    const { id, kind, parts, rhythm } = this;
    const isNamed = this.#read?.id === id || kind === "MasterBars";
    let element = isNamed ? this.element : setAttribute(this.element, "id", String(id));
    if (rhythm && rhythm !== this.#read?.rhythm) {
      element = withChildAt(element, "Rhythm", (child) => setAttribute(child, "ref", String(rhythm.id)));
    }
    const list = PARTS[kind];
    if (!list || (parts === this.#read?.parts && kind !== "MasterTrack")) return element;
    const ids = parts.map((part) => part?.id ?? -1).join(" ");
    return withText(element, list, kind === "Beats" && ids === "" ? null : ids);
  }
}

function largestOf(ids: Iterable<number>): number {
  let largest = -1;
  for (const id of ids) largest = Math.max(largest, id);
  return largest;
}

const idOf = (element: XmlElement): number =>
  parseIntSafe(attributeValue(element, "id"), Number.MAX_SAFE_INTEGER);

const numberOf = (text: string | null): number => parseIntSafe(text, Number.NaN);

/** What a rhythm says, however it is laid out. */
const contentOf = (rhythm: XmlElement): string =>
  rhythm.children.map(serializeNode).join("").replaceAll(/\s/g, "");
