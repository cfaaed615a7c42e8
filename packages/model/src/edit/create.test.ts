import { expect, test } from "vitest";
import { createPresetSong } from "./create.ts";

test("a new song for an instrument", () => {
  const bass = createPresetSong("bass", { title: "Untitled", trackName: "Baixo" });
  expect(bass).toMatchObject({ title: "Untitled", tempoBpm: 120, masterBars: [{}] });
  expect(bass.tracks).toEqual([
    {
      name: "Baixo",
      midiProgram: 33,
      tuning: [28, 33, 38, 43],
      displayTransposition: -12,
      bars: [{ clef: "f4", voices: [{ beats: [{ duration: "whole", isRest: true, notes: [] }] }] }],
    },
  ]);
  const piano = createPresetSong("grandPiano", { title: "", trackName: "Piano" });
  expect(piano.tracks.map((track) => [track.staffOfPrevious, track.bars[0]?.clef])).toEqual([
    [undefined, undefined],
    [true, "f4"],
  ]);
});
