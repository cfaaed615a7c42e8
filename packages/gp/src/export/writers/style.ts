/*
 * Carries changed display settings into the entries of a style sheet. The song is compared with
 * its earlier state field by field, the tables turn each changed field into one or more entries,
 * and these are folded into the sheet one after another. A field that is equal in both songs
 * yields no entry.
 */
import { isSameValue, type SongModel } from "@quavrelle/model";
import type { StylesheetEntry } from "../../archive/index.ts";
import {
  PAGE_TEXT_ALIGNMENTS,
  PAGE_TEXT_PLACES,
  STYLE_CHOICES,
  STYLE_SWITCHES,
  TRACK_NAME_FORMS,
  TRACK_NAME_MODES,
  TRACK_NAME_POLICIES,
} from "../../tables/index.ts";

/** The style sheet with the song's display settings, as far as they changed. */
export function withStyle(
  stylesheet: readonly StylesheetEntry[],
  song: SongModel,
  before: SongModel,
): readonly StylesheetEntry[] {
  const changed = (field: keyof SongModel): boolean => !isSameValue(song[field], before[field]);
  const entries: StylesheetEntry[] = [];
  for (const [field, { default: usual, key }] of entriesOf(STYLE_SWITCHES)) {
    if (changed(field)) entries.push({ key, type: "bool", value: song[field] ?? usual });
  }
  for (const [field, { default: usual, key, options }] of entriesOf(STYLE_CHOICES)) {
    if (changed(field)) entries.push(choice(key, options, song[field] ?? usual));
  }
  for (const [field, { modeKey, showKey }] of entriesOf(TRACK_NAME_POLICIES)) {
    const policy = song[field] ?? "firstSystem";
    if (!changed(field)) continue;
    entries.push({ key: showKey, type: "bool", value: policy !== "hidden" });
    // A hidden policy only switches the show key off; no mode entry is made, so the sheet keeps
    // the mode it has.
    if (policy !== "hidden") entries.push(choice(modeKey, TRACK_NAME_MODES, policy));
  }
  for (const [field, { default: usual, key, whenOn }] of entriesOf(TRACK_NAME_FORMS)) {
    if (changed(field)) entries.push({ key, type: "bool", value: (song[field] ?? usual) === whenOn });
  }
  // A change to one text writes the entries of all places anew.
  if (changed("pageTexts")) entries.push(...pageTextEntries(song));
  return entries.reduce(withEntry, stylesheet);
}

const entriesOf = <Table extends object>(table: Table) =>
  Object.entries(table) as { [Key in keyof Table]: [Key, Table[Key]] }[keyof Table][];

/**
 * The sheet stores a choice as its position in `options`, so the order of those lists is part of
 * the format.
 */
const choice = (key: string, options: readonly string[], value: string): StylesheetEntry => ({
  key,
  type: "int32",
  value: options.indexOf(value),
});

const pageTextEntries = ({ pageTexts = [] }: SongModel): readonly StylesheetEntry[] =>
  PAGE_TEXT_PLACES.flatMap(({ drawKey, element, key, slot }): readonly StylesheetEntry[] => {
    const text = pageTexts.find((entry) => entry.slot === slot && entry.element === element);
    return [
      { key, type: "string", value: text?.template ?? "" },
      choice(`${key}Alignment`, PAGE_TEXT_ALIGNMENTS, text?.align ?? "left"),
      ...(drawKey ? [{ key: drawKey, type: "bool", value: !text?.hidden } as const] : []),
    ];
  });

/** Sets an entry, unless the sheet has another type of value there. */
function withEntry(
  stylesheet: readonly StylesheetEntry[],
  entry: StylesheetEntry,
): readonly StylesheetEntry[] {
  // With duplicate keys the last entry counts. A missing key gives index -1, which reads as
  // undefined and leads to appending.
  const index = stylesheet.findLastIndex(({ key }) => key === entry.key);
  const present = stylesheet[index];
  if (!present) return [...stylesheet, entry];
  // An equal value returns the very same array; otherwise `with` makes a copy, and the given sheet
  // is never modified.
  return present.type !== entry.type || isSameValue(present.value, entry.value)
    ? stylesheet
    : stylesheet.with(index, entry);
}
