/*
 * Checks when SongLayout engraves and when it hands back what it already has, by the identity of
 * the results: a document that is the same object was not laid out again. The songs and the
 * options are shared, while each test makes its own SongLayout.
 */
import { defaultEngraveOptions } from "@quavrelle/engrave";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test, vi } from "vitest";
import { SongLayout } from "./song-layout.ts";

const options = defaultEngraveOptions({ width: 700 });
const plain = song("q q q q | w");
const edits = ["e e q q q | w", "h q q | w"].map((notation) => song(notation));

test("a song is laid out once, whoever asks first", () => {
  const layout = new SongLayout();
  const first = layout.layOut(plain, options);
  expect(layout.shown).toBeNull();
  // The last song is found by identity and its options by value, so a copy of the options still
  // hits.
  expect(layout.show(plain, { ...options })).toBe(first?.document);
  expect(layout.layOut(plain, defaultEngraveOptions({ width: 500 }))).not.toBe(first);
});

test("a likely edit is there when it comes, until another one has come", () => {
  const layout = new SongLayout();
  layout.show(plain, options);
  const [likely, other] = edits.map((edit) => layout.foresee(edit, options, true));
  const unlikely = layout.foresee(plain, options, false);
  // A clone can only be found by value, among the foreseen edits.
  expect(layout.show(structuredClone(edits[0]!), options)).toBe(likely);
  // The show before this emptied that list, so this edit is engraved again.
  expect(layout.show(structuredClone(edits[1]!), options)).not.toBe(other);
  expect(layout.show(structuredClone(plain), options)).not.toBe(unlikely);
});

test("a song that can't be drawn is not tried again, and the next one is", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const layout = new SongLayout();
  layout.show(plain, options);
  const broken = withFields(plain, { pageTexts: [null] });
  expect([layout.show(broken, options), layout.show(broken, options)]).toEqual([null, null]);
  expect(log).toHaveBeenCalledOnce();
  expect(layout).toMatchObject({ shown: null, isFailed: true });
  layout.show(plain, options);
  // Puts null in place of the last result, which the same song then gets.
  layout.fail();
  expect(layout.show(plain, options)).toBeNull();
  expect(layout.show(edits[0]!, options)).not.toBeNull();
  expect(layout.isFailed).toBe(false);
  log.mockRestore();
});
