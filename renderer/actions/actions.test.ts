/*
 * Checks what the menu is told about an action: whether it is available, whether it is on, and
 * what its command does to the song. Songs are written in a short text notation and wrapped by
 * `contextOf` into the context that the action functions take. The last group builds the real
 * context menu from such contexts and looks at the finished items, so it also covers how
 * availability and state reach labels, shortcuts and submenus.
 */
import { formatCombo, type MenuActionId } from "@quavrelle/bridge";
import { createTranslator } from "@quavrelle/i18n";
import { collapseTo } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { describe, expect, test, vi } from "vitest";
import type { MenuItem } from "../controls/index.ts";
import { type ActionContext, isActionAvailable, isActionOn, MENU_COMMANDS } from "./actions.ts";
import { CONTEXT_MENU_TREE, contextMenuItems } from "./score-menu.tsx";

const { t } = createTranslator("en");

/**
 * The changes are spread last and win over the defaults. A `model` among them replaces the one
 * made from the text, which is why the palm mute rows below can pass an empty text.
 */
const contextOf = (text: string, changes: Partial<ActionContext> = {}): ActionContext => ({
  model: song(text),
  selection: collapseTo(at(0)),
  isPlaying: false,
  isLoopEnabled: false,
  scoreViewMode: "multi",
  systemBreakScope: { kind: "song" },
  ...changes,
});

describe("available", () => {
  const isPlaying = true;
  // A duration that the beat already has is not available, so a quarter note can become a half but
  // not a quarter. During playback the edits in this table are off, while copying and printing
  // stay. Ids come up several times with different contexts, so the index in the title tells the
  // cases apart.
  test.each<[MenuActionId, boolean, ActionContext]>([
    ["note.durHalf", true, contextOf("q")],
    ["note.durQuarter", false, contextOf("q")],
    ["note.durWhole", true, contextOf("rw")],
    ["note.dot", true, contextOf("w /", { selection: collapseTo({ ...at(0), voiceIndex: 1 }) })],
    ["note.tie", false, contextOf("rq")],
    ["note.tie", false, contextOf("q", { isPlaying })],
    ["bar.insert", false, contextOf("q", { isPlaying })],
    ["edit.copy", true, contextOf("q", { isPlaying })],
    ["edit.cut", false, contextOf("q", { isPlaying })],
    ["edit.paste", false, contextOf("q", { isPlaying })],
    ["note.bend", true, contextOf("q")],
    ["note.bend", false, contextOf("q@2:1")],
    ["note.whammy", false, contextOf("rq")],
    ["bar.systemBreak", false, contextOf("w | w")],
    ["bar.systemBreak", true, contextOf("w | w", { selection: collapseTo(at(1)) })],
    ["view.scoreMulti", false, contextOf("q")],
    ["track.showAll", false, contextOf("q")],
    ["track.showAll", true, contextOf("q", { scoreViewMode: "single" })],
    ["track.hideFromMulti", true, contextOf("q\nbass: q")],
    ["track.hideFromMulti", false, contextOf("q\nbass: q", { scoreViewMode: "single" })],
    ["file.print", true, contextOf("q", { isPlaying })],
  ])("%s: %s (%#)", (id, expected, context) => expect(isActionAvailable(id, context)).toBe(expected));
});

describe("on", () => {
  const range = { anchor: at(0), focus: at(0, 1) };
  // Only one note of the chord is palm-muted. With string 6 in the selection the action is on, but
  // for the range over the chord it is off.
  const chord = withFields(song("q@5:5,6:3"), {
    "tracks[0].bars[0].voices[0].beats[0].notes[0].isPalmMute": true,
  });
  // Over a range, an action is on only if the whole range has it: "q. q" is not dotted. The kind
  // of an effect doesn't matter, so a heavy and a normal accent together still count as accented.
  // One dot and two dots exclude each other, and a rest is not dead although it has no note to
  // contradict that.
  test.each<[MenuActionId, string, Partial<ActionContext>, boolean]>([
    ["note.durQuarter", "rq", {}, true],
    ["note.dot", "q.", {}, true],
    ["note.dot", "q..", {}, false],
    ["note.doubleDot", "q..", {}, true],
    ["note.tuplet", "3(q q q)", {}, true],
    ["note.rest", "rq", {}, true],
    ["note.tie", "q~ ~q", { selection: collapseTo(at(0, 1)) }, true],
    ["note.tie", "q~ ~q", { selection: range }, true],
    ["note.dot", "q. q", { selection: range }, false],
    ["note.dead", "rq", {}, false],
    ["note.accent", "q+accent=heavy q+accent=normal", { selection: range }, true],
    ["note.palmMute", "", { model: chord, selection: collapseTo({ ...at(0), string: 6 }) }, true],
    ["note.palmMute", "", { model: chord, selection: range }, false],
    ["note.slide", "q+slide=legato", {}, true],
    ["note.harmonic", "q+harmonic=pinch", {}, true],
    ["note.bend", "q", {}, false],
    ["bar.repeatStart", "|: q", {}, true],
    ["bar.repeatEnd", "q :3", {}, true],
    ["play.loop", "q", { isLoopEnabled: true }, true],
    ["file.save", "q", {}, false],
  ])("%s of %s", (id, text, changes, expected) =>
    expect(isActionOn(id, contextOf(text, changes))).toBe(expected),
  );
});

// The selection is made once forwards and once backwards: the anchor may be the later bar, and the
// repeat must still open at bar index 1 and close at 3.
test.each([
  [at(1), at(3)],
  [at(3), at(1)],
])("selected bars are repeated from the first to the last (%#)", (anchor, focus) => {
  const selection = { anchor, focus };
  const chosen = ["bar.repeatStart", "bar.repeatEnd"] as const;
  let state = contextOf("w | w | w | w | w", { selection });
  // Each command's result is spread over the context, so the second command works on the model
  // that the first one changed.
  for (const id of chosen) state = { ...state, ...MENU_COMMANDS[id]!()(state) };
  expect(state.model).toEqual(song("w |: w | w | w :| w"));
  // Compared by identity: the commands must leave the very selection object in place, not an equal
  // copy.
  expect(state.selection).toBe(selection);
  expect(chosen.map((id) => isActionOn(id, state))).toEqual([true, true]);
});

describe("the context menu", () => {
  const itemsOf = (
    context: ActionContext,
    onSelect = (_: MenuActionId) => {},
  ): ReadonlyMap<string, MenuItem> => {
    // Puts each submenu before its children in one flat list, so that the tests find nested items
    // and the submenus themselves by key.
    const flat = (items: readonly MenuItem[]): readonly MenuItem[] =>
      items.flatMap((item) => [item, ...flat(item.children ?? [])]);
    const items = flat(contextMenuItems(CONTEXT_MENU_TREE, context, t, onSelect));
    return new Map(items.map((item) => [item.key, item]));
  };

  test("tells which action was chosen", () => {
    const onSelect = vi.fn();
    const items = itemsOf(contextOf("q"), onSelect);
    items.get("note.tie")?.onSelect();
    expect(onSelect).toHaveBeenCalledExactlyOnceWith("note.tie");
  });

  test("an item says all about its action", () => {
    // Disabled and active at once is intended: the beat is a quarter already, so the item is
    // marked but choosing it would change nothing.
    expect(itemsOf(contextOf("q")).get("note.durQuarter")).toMatchObject({
      label: "Quarter Note",
      shortcut: formatCombo("Alt+3"),
      disabled: true,
      active: true,
    });
    expect(itemsOf(contextOf("q")).get("view.scoreSingle")?.label).toBe(t("menu.track.showOnly"));
  });

  test("while the song plays, submenus of edits are disabled as a whole", () => {
    const items = itemsOf(contextOf("q", { isPlaying: true }));
    // A missing key gives undefined, which matches neither true nor false, so a renamed item fails
    // the test.
    const isDisabled = (key: string) => items.get(key)?.disabled;
    expect(["menu.note", "menu.note.techniques", "menu.bar"].map(isDisabled)).toEqual([true, true, true]);
    expect(["edit.copy", "menu.play", "play.loop"].map(isDisabled)).toEqual([false, false, false]);
  });
});
