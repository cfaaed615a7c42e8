import type { PedalboardModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { pedalboardPanelView } from "./shown-board.ts";

/** A board of one pedal, which tells where it was found. */
const board = (id: string): PedalboardModel => ({
  chain: [{ id, type: "delay", model: "standard", bypass: false, params: {} }],
});
const band = withFields(song("guitar: w\nbass: w\ndrums: w\npiano: w\nstaff: w"), {
  "tracks[0].midiProgram": 27,
});

describe("the panel shows", () => {
  const songBoard = withFields(band, { pedalboards: { cleanGuitar: board("song") } });
  const changing = withFields(songBoard, {
    "tracks[0].bars[0].soundChanges": [{ position: 0, midiProgram: 30 }],
  });
  const trackBoard = withFields(band, { "tracks[3].pedalboard": board("track") });
  test.each([
    ["the default of a sound, ready to edit", band, "song", 0, "default cleanGuitar, factory, editable"],
    ["nothing for a sound without pedals", band, "song", 2, ", none"],
    [
      "that of the sound at the cursor's bar",
      changing,
      "song",
      0,
      "default distortionGuitar, factory, editable",
    ],
    ["what a track inherits", songBoard, "track", 0, "song, song"],
    [
      "the dedicated board of an instrument, from any of its staves",
      trackBoard,
      "track",
      4,
      "track, own, editable",
    ],
    [
      "clean guitar for a song without tracks",
      { ...band, tracks: [] },
      "track",
      0,
      "default cleanGuitar, factory, editable",
    ],
  ] as const)("%s", (_, model, scopeKind, trackIndex, expected) => {
    const view = pedalboardPanelView({
      song: model,
      resolveDefault: (sound) =>
        sound === "percussion" ? null : { board: board(`default ${sound}`), source: "factory" },
      scopeKind,
      trackIndex,
      barIndex: 0,
      live: { song: new Map(), tracks: new Map() },
    });
    const shown = `${view.board.chain.map(({ id }) => id)}, ${view.inheritedFrom}`;
    expect(view.editable ? `${shown}, editable` : shown).toBe(expected);
  });
});
