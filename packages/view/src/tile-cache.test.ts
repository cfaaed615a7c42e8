/*
 * Strings stand in for bitmaps here: every tile added by the helper weighs a third of the budget,
 * and its upper-cased key lands in `closed` once the cache lets it go, so the tests read what
 * left, and in which order, from that list.
 */
import { expect, test } from "vitest";
import { TileCache } from "./tile-cache.ts";

const MIB = 1024 * 1024;

function smallCache() {
  const closed: string[] = [];
  const cache = new TileCache<string>({ budgetBytes: 3 * MIB, close: (bitmap) => closed.push(bitmap) });
  const add = (...keys: readonly string[]) => {
    for (const key of keys) cache.set(key, key.toUpperCase(), MIB);
  };
  return { cache, closed, add };
}

test("the least recently used tile goes first", () => {
  const { cache, closed, add } = smallCache();
  add("a", "b", "c");
  cache.get("a");
  add("d");
  expect(closed).toEqual(["B"]);
  expect(cache.bytes).toBe(3 * MIB);
});

test("a tile beyond the budget stays until the next one comes", () => {
  const { cache, closed, add } = smallCache();
  cache.set("huge", "HUGE", 9 * MIB);
  expect(cache.get("huge")).toBe("HUGE");
  add("a");
  expect(closed).toEqual(["HUGE"]);
});

test("every bitmap is closed once, however it leaves", () => {
  const { cache, closed, add } = smallCache();
  add("a", "b");
  cache.set("a", "A2", MIB);
  expect(cache.bytes).toBe(2 * MIB);
  cache.delete("b");
  cache.delete("b");
  cache.clear();
  expect(closed).toEqual(["A", "B", "A2"]);
  expect([cache.bytes, cache.size]).toEqual([0, 0]);
});

test("what the viewport needs fits twice, for as long as it needs it", () => {
  const { cache, closed, add } = smallCache();
  cache.fitViewport(2 * MIB);
  add("a", "b", "c", "d", "e");
  // For a 2 MiB viewport the budget is 4 MiB, so the fifth tile pushes out "A" alone. At 1 MiB it
  // falls back to the given 3 MiB, not to 2, and "B" goes without another `set`.
  expect(closed).toEqual(["A"]);
  cache.fitViewport(MIB);
  expect(closed).toEqual(["A", "B"]);
});
