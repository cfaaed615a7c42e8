/*
 * Checks changes of a board at two levels: first applyPedalboardEdit on a plain chain, then the
 * commands of editPedalboard and setPedalboard, which `edited` runs on a song. A command that
 * turns an edit down gives null, which tells "nothing happened" from a real change. The later
 * cases look at what a command leaves behind: its label, its key for the history, and the boards
 * in the song.
 */
import type { PedalboardModel, PedalSlotModel, SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { cursor, edited } from "../../editing/testing/edited.ts";
import {
  applyPedalboardEdit,
  editPedalboard,
  type PedalboardEdit,
  pedalboardOf,
  setPedalboard,
} from "./boards.ts";
import type { PedalboardScope } from "./pedalboard-store.ts";

/**
 * The cases that expect no change repeat these values (mix 0.3, bypass off, model "standard"), so
 * another value here would turn them into real edits.
 */
const slot = (id: string): PedalSlotModel => ({
  id,
  type: "delay",
  model: "standard",
  bypass: false,
  params: { mix: 0.3, time: 320 },
});
const abc: PedalboardModel = { chain: ["a", "b", "c"].map(slot) };
const cleanGuitar: PedalboardScope = { kind: "song", sound: "cleanGuitar" };
const firstTrack: PedalboardScope = { kind: "track", trackIndex: 0 };

/**
 * A missing board gives undefined, not an empty string, so it can be told from a board without
 * pedals.
 */
const ids = (board: PedalboardModel | undefined) => board?.chain.map(({ id }) => id).join("");

// A move takes the pedal out before it counts: a to 2 leaves bc, then inserts at 2, giving bca.
// Index 9 lies past the end and still appends.
test.each<[string, PedalboardEdit]>([
  ["bca", { kind: "move", slotId: "a", targetIndex: 2 }],
  ["cab", { kind: "move", slotId: "c", targetIndex: 0 }],
  ["ac", { kind: "remove", slotId: "b" }],
  ["abcd", { kind: "add", slot: slot("d") }],
  ["abcd", { kind: "add", slot: slot("d"), index: 9 }],
  ["adbc", { kind: "add", slot: slot("d"), index: 1 }],
])("pedals abc become %s", (after, edit) => {
  expect(ids(applyPedalboardEdit(abc, edit))).toBe(after);
});

test("a pedal keeps its other knobs, and a changed model gets its own", () => {
  const turned = applyPedalboardEdit(abc, { kind: "params", slotId: "b", params: { mix: 1 } });
  expect(turned.chain[1]?.params).toEqual({ mix: 1, time: 320 });
  // The pedal beside the edited one must be the same object, not just an equal one.
  expect(turned.chain[0]).toBe(abc.chain[0]);
  const swapped = applyPedalboardEdit(abc, { kind: "model", slotId: "b", model: "tape", params: { wow: 2 } });
  expect(swapped.chain[1]).toMatchObject({ id: "b", model: "tape", params: { wow: 2 } });
});

// Equal values, unknown ids and idle moves give back the very same board. NaN and a repeated id
// produce a new one, so they get past that comparison and must be stopped after it.
describe("an edit that does not apply leaves the song alone", () => {
  test.each<[string, PedalboardEdit]>([
    ["the same value again", { kind: "params", slotId: "a", params: { mix: 0.3 } }],
    ["a value that is no number", { kind: "params", slotId: "a", params: { mix: Number.NaN } }],
    ["the same switch", { kind: "bypass", slotId: "a", bypass: false }],
    ["the same model", { kind: "model", slotId: "a", model: "standard", params: {} }],
    ["a pedal that isn't there", { kind: "remove", slotId: "x" }],
    ["a second pedal of one id", { kind: "add", slot: slot("a") }],
    ["a move to where it stands", { kind: "move", slotId: "a", targetIndex: 0 }],
    ["a move past the end", { kind: "move", slotId: "a", targetIndex: 3 }],
    ["a move before the start", { kind: "move", slotId: "a", targetIndex: -1 }],
  ])("%s", (_, edit) => {
    expect(edited("w", cursor(0), editPedalboard(cleanGuitar, abc, edit))).toBeNull();
  });

  test("a track that isn't there", () => {
    const nowhere = { kind: "track", trackIndex: 5 } as const;
    expect(edited("w", cursor(0), setPedalboard(nowhere, abc))).toBeNull();
  });
});

test("the first edit of an inherited board records it in the song", () => {
  const edit = { kind: "bypass", slotId: "c", bypass: true } as const;
  // The song has no board yet, so the seed is edited and stored whole: a and b are recorded too,
  // though only c was switched.
  const result = edited("w", cursor(0), editPedalboard(cleanGuitar, abc, edit));
  expect(result?.label).toBe("command.setPedalBypass");
  expect(result?.model.pedalboards?.cleanGuitar?.chain.map(({ bypass }) => bypass)).toEqual([
    false,
    false,
    true,
  ]);
});

test("turning one knob makes one step of the history, turning another one the next", () => {
  const turn = (scope: PedalboardScope, params: PedalSlotModel["params"]) =>
    edited("w", cursor(0), editPedalboard(scope, abc, { kind: "params", slotId: "a", params }))?.coalesceKey;
  // The knobs are given as time, mix but sorted in the key, so their order can't split a step.
  expect(turn(cleanGuitar, { time: 1, mix: 1 })).toBe("pedalboard:song:cleanGuitar:a:mix,time");
  expect(turn(firstTrack, { mix: 1 })).toBe("pedalboard:track0:a:mix");
});

test("all staves of an instrument share their board", () => {
  // The three piano staves are tracks 0 to 2 and the guitar is track 3, so an edit through track 0
  // must reach three tracks and stop there.
  const piano = song("piano: w\nstaff: w\nstaff: w\nguitar: w");
  const boards = (model: SongModel | undefined) => model?.tracks.map(({ pedalboard }) => ids(pedalboard));
  const withBoard = edited(piano, cursor(0), setPedalboard(firstTrack, abc))?.model;
  expect(boards(withBoard)).toEqual(["abc", "abc", "abc", undefined]);
  expect(edited(withBoard!, cursor(0), setPedalboard(firstTrack))?.model).toEqual(piano);
});

test("a song without boards has no trace of them", () => {
  const before = song("w");
  // The second command meets the board that the first one wrote. Its removal empties the record of
  // boards, which then has to go as well for the song to equal the one before.
  const result = edited(before, cursor(0), setPedalboard(cleanGuitar, abc), setPedalboard(cleanGuitar));
  expect(result?.model).toEqual(before);
  expect(result?.label).toBe("command.clearPedalboard");
  expect(pedalboardOf(before, cleanGuitar)).toBeUndefined();
  expect(edited(before, cursor(0), setPedalboard(cleanGuitar))).toBeNull();
});
