/*
 * Pins exact keys, because a changed hash would no longer lead to autosaves already kept.
 */
import { expect, test } from "vitest";
import { documentKeyForPath } from "./document-key.ts";

test.each([
  ["", "pcbf29ce484222325"],
  ["a", "paf63dc4c8601ec8c"],
  ["/songs/é.quavrelle", "pd29c4a5662db44ad"],
])("the document key of %j", (path, key) => expect(documentKeyForPath(path)).toBe(key));
