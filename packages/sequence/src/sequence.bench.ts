/*
 * Defines benchmark rows that time building the sequence document and encoding the MIDI file, both
 * from one shared song.
 */
import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { sequenceDocument } from "./build-document.ts";
import { encodeMidiExport } from "./midi/song-to-smf.ts";

/** Eight guitars, 400 bars of eighths, every eight bars repeated. */
function longSong(): SongModel {
  const bar = "e@1:0 e@2:1 e@3:2 e@4:2 e@5:0 e@1:3 e@2:3 e@3:0";
  // Seven bars with a bar line after each, plus a last one, make eight; 50 such groups give 400.
  const bars = Array.from({ length: 50 }, () => `|: ${`${bar} | `.repeat(7)}${bar} :`);
  const line = bars.join("|");
  return song(Array.from({ length: 8 }, () => line).join("\n"));
}

/**
 * Built once on loading, outside the timed `run` functions.
 */
const long = longSong();

export const rows = [
  {
    name: "sequence document, 8 tracks × 400 bars, all repeated",
    run: () => sequenceDocument(long),
    goal: 300,
  },
  { name: "MIDI file of the same song", run: () => encodeMidiExport(long) },
];
