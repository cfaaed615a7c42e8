/*
 * Holds the rich song to two rules: it validates without fault, and each field that the
 * validator's kinds name is present in at least one record. A field added to those kinds therefore
 * fails here until the rich song sets it.
 */
import { expect, test } from "vitest";
import { song } from "../validate/fields.ts";
import type { Kind } from "../validate/kinds.ts";
import { validateSong } from "../validate/song.ts";
import { isRecord } from "../values.ts";
import { richSong } from "./rich-song.ts";

test("the rich song has no fault", () => expect(validateSong(richSong)).toEqual([]));

test("it sets every field that a record can have", () => {
  const records = recordsOf(song, [richSong]);
  const unset = [...records].flatMap(([fields, { path, values }]) =>
    [...fields.keys()]
      .filter((name) => !values.some((value) => name in value))
      .map((name) => `${path}.${name}`),
  );
  expect(unset).toEqual([]);
});

type Records = Map<NonNullable<Kind["fields"]>, { readonly path: string; readonly values: object[] }>;

/** The records within values of a kind, by what they can have. */
function recordsOf(
  { fields, entry }: Kind,
  values: readonly unknown[],
  path = "song",
  found: Records = new Map(),
): Records {
  if (entry) return recordsOf(entry, values.flat(), path, found);
  if (!fields) return found;
  const records = values.filter(isRecord);
  // Keyed by the identity of the fields, so a kind met at several paths pools its records under
  // the first path.
  if (!found.has(fields)) found.set(fields, { path, values: [] });
  found.get(fields)!.values.push(...records);
  for (const [name, kind] of fields) {
    // The walk goes on even when nothing is held, so the fields of a record that is missing
    // altogether are reported too.
    const held = records.flatMap((record) => (record[name] === undefined ? [] : [record[name]]));
    recordsOf(kind, held, `${path}.${name}`, found);
  }
  return found;
}
