import type { EditCommand, SongModel } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { createScoreStore } from "./score-store.ts";
import { setChordDiagramDisplay, setInitialTempo, setSongInfo } from "./song-info.ts";
import { edited } from "./testing/edited.ts";

const plain = song("w");
const byAnn: SongModel = { ...plain, artist: "Ann" };
const changing = (bpm: number) =>
  withFields(plain, {
    "masterBars[0].tempoChanges": [
      { position: 0, bpm },
      { position: 0.5, bpm: 70 },
    ],
  });

test.each<[string, SongModel, EditCommand, SongModel | undefined]>([
  ["only given texts change", byAnn, setSongInfo({ title: "Sea", album: "" }), { ...byAnn, title: "Sea" }],
  ["an empty text is removed", byAnn, setSongInfo({ artist: "" }), plain],
  ["the title may be empty", byAnn, setSongInfo({ title: "" }), { ...byAnn, title: "" }],
  ["no artist, as before", plain, setSongInfo({ artist: "" }), undefined],
  ["the fastest tempo", plain, setInitialTempo(400), { ...plain, tempoBpm: 400 }],
  ["a tempo that is overridden at once", changing(90), setInitialTempo(100), changing(100)],
  [
    "a tempo name that became false goes",
    { ...plain, tempoLabel: "Moderate" },
    setInitialTempo(220),
    { ...plain, tempoBpm: 220 },
  ],
  [
    "words that are more than that stay",
    { ...plain, tempoLabel: "Slow blues" },
    setInitialTempo(220),
    { ...plain, tempoLabel: "Slow blues", tempoBpm: 220 },
  ],
  ["too fast", plain, setInitialTempo(401), undefined],
  ["too slow", plain, setInitialTempo(9), undefined],
  [
    "only what differs from the usual diagrams is stored",
    { ...plain, chordDiagramsOnTop: false },
    setChordDiagramDisplay({ chordDiagramsOnTop: true, chordDiagramsInScore: true }),
    { ...plain, chordDiagramsInScore: true },
  ],
  ["the usual diagrams", plain, setChordDiagramDisplay({ chordDiagramsOnTop: true }), undefined],
])("%s", (_, before, command, after) => expect(edited(before, at(0), command)?.model).toStrictEqual(after));

test("a tempo dragged to its place is one step back", () => {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(plain);
  for (const bpm of [121, 122, 123]) store.apply(setInitialTempo(bpm), bpm);
  store.undo();
  expect(store.getState().model).toBe(plain);
});
