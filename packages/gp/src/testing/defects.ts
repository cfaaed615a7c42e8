import { GPIF_TABLES, type GpifDocument, type GpifTable } from "../gpif/document.ts";
import { parseIntSafe } from "../gpif/values.ts";
import { attributeValue, childElement, elementText, listedElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";

type TableName = keyof typeof GPIF_TABLES;

/** Something wrong with the tables of a score. */
interface GpifDefect {
  readonly kind: "unindexed-row" | "duplicate-id" | "unreachable-row" | "dangling-reference";
  readonly table: TableName;
  readonly detail: string;
}

const TABLE_NAMES: readonly TableName[] = ["Tracks", "Bars", "Voices", "Beats", "Notes", "Rhythms"];

const tableRows = (document: GpifDocument, table: TableName): GpifTable =>
  document[table.toLowerCase() as Lowercase<TableName>];

/** The ids that a list in the element names. "-1" and what is no number name nothing. */
function referenceTokens(element: XmlElement | null, list: string): readonly number[] {
  const child = element && childElement(element, list);
  return (child ? elementText(child) : "")
    .split(/\s+/)
    .map((token) => parseIntSafe(token, -1))
    .filter((id) => id >= 0);
}

const rhythmReference = (beat: XmlElement): string | null | undefined => {
  const rhythm = childElement(beat, "Rhythm");
  return rhythm ? attributeValue(rhythm, "ref") : undefined;
};

/** The rows of each table that the song is made of. */
function reachable(document: GpifDocument): Readonly<Record<TableName, ReadonlySet<XmlElement>>> {
  const follow = (sources: Iterable<XmlElement | null>, table: TableName): ReadonlySet<XmlElement> => {
    const rows = tableRows(document, table);
    const found = new Set<XmlElement>();
    for (const source of sources) {
      for (const id of referenceTokens(source, table)) {
        const row = rows.get(id);
        if (row) found.add(row);
      }
    }
    return found;
  };
  const Bars = follow(document.masterBars, "Bars");
  const Voices = follow(Bars, "Voices");
  const Beats = follow(Voices, "Beats");
  const Rhythms = new Set(
    [...Beats].flatMap((beat) => document.rhythms.get(parseIntSafe(rhythmReference(beat) ?? null, -1)) ?? []),
  );
  return {
    Tracks: follow([document.masterTrack], "Tracks"),
    Bars,
    Voices,
    Beats,
    Notes: follow(Beats, "Notes"),
    Rhythms,
  };
}

/** What is wrong with a score's tables: nothing in a sound one. For diagnostics. */
export function gpifDefects(document: GpifDocument): readonly GpifDefect[] {
  const defects: GpifDefect[] = document.unindexedTableRows.map(({ element, table }) => ({
    kind: "unindexed-row",
    table,
    detail: `<${element.name}> has no id`,
  }));

  const used = reachable(document);
  for (const table of TABLE_NAMES) {
    const seen = new Set<string>();
    for (const row of listedElements(document.root, table, GPIF_TABLES[table])) {
      const id = attributeValue(row, "id");
      if (id === null) continue;
      if (seen.has(id)) defects.push({ kind: "duplicate-id", table, detail: `id=${id} stands there twice` });
      seen.add(id);
    }
    for (const [id, row] of tableRows(document, table)) {
      if (used[table].has(row)) continue;
      defects.push({ kind: "unreachable-row", table, detail: `nothing names id=${id}` });
    }
  }

  const sources: readonly (readonly [table: TableName, rows: Iterable<XmlElement | null>])[] = [
    ["Tracks", [document.masterTrack]],
    ["Bars", document.masterBars],
    ["Voices", document.bars.values()],
    ["Beats", document.voices.values()],
    ["Notes", document.beats.values()],
  ];
  const dangling = (table: TableName, detail: string): void => {
    defects.push({ kind: "dangling-reference", table, detail: `${detail} doesn't exist` });
  };
  for (const [table, rows] of sources) {
    for (const row of rows) {
      for (const id of referenceTokens(row, table)) {
        if (!tableRows(document, table).has(id)) dangling(table, `id=${id}`);
      }
    }
  }
  for (const beat of document.beats.values()) {
    const reference = rhythmReference(beat);
    if (reference === undefined || document.rhythms.has(parseIntSafe(reference, -1))) continue;
    dangling("Rhythms", `<Rhythm ref="${reference ?? ""}">`);
  }
  return defects;
}
