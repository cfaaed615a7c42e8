/*
 * Checks the read tools from the client's side: a test opens a song, calls a tool by name, and
 * compares the text of the answer, its data, or both. Songs come from a short text notation, or
 * from a model with single fields set on it. The calls carry no song, so open has to come first;
 * edits and playback toggles made between the two show up in the answer.
 */
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { playbackStore } from "../state/index.ts";
import { connectClient } from "./testing/client.ts";

startAfresh();
const client = connectClient();

/**
 * toBar is included and counts from 0, so bars(0) asks for the first bar alone, and bars(9) on a
 * song of two bars is cut to 0-1.
 */
const bars = (toBar: number, trackIndex = 0) => ({ trackIndex, fromBar: 0, toBar });
/**
 * The default of 5 lies beyond the last bar of each song passed here, so the whole song is read.
 */
const ascii = async (text: string, toBar = 5) => {
  open(text);
  // The first block, up to the first blank line, is the heading with track name and bar range. The
  // rest is joined again with blank lines, because these also part the systems.
  const [, ...body] = (await client().call("readSongAscii", bars(toBar))).text.split("\n\n");
  return body.join("\n\n");
};

// The slash starts a second voice. Its one note never reaches the strings, only the closing count;
// a dead note shows as x, and a rest leaves dashes on all six lines.
test("string tracks are tablature of the first voice", async () => {
  expect(await ascii("h@1:3,2:12 rh | q@6:0+isDead h. / w@3:2 | w")).toBe(
    [
      "E|3----|--0-|0-|",
      "B|12---|----|--|",
      "G|-----|----|--|",
      "D|-----|----|--|",
      "A|-----|----|--|",
      "E|-----|x---|--|",
      "",
      "(note: 1 note(s) live in voice 2+; the tab above shows voice 1 only)",
    ].join("\n"),
  );
});

// A bar of 16 sixteenths takes 32 columns and a bar line. Two of them after "E|" make 2 + 33 + 33
// = 68 columns; a third would make 101, so it opens the next system, where the short fourth bar
// still fits.
test("systems end before column 76, never within a bar", async () => {
  const bar = "s ".repeat(16);
  const [first, second] = (await ascii(`${bar}| ${bar}| ${bar}| w`)).split("\n\n");
  expect([first, second].map((system) => system!.split("\n")[0])).toEqual([
    `E|${"0-".repeat(16)}|${"0-".repeat(16)}|`,
    `E|${"0-".repeat(16)}|0-|`,
  ]);
});

test("all other tracks are lists of beats, and middle C reads as the tuner shows it", async () => {
  open("piano: 3/4 q@C4,E4 q. re / h.");
  expect((await client().call("readSongAscii", bars(0))).text).toBe(
    [
      "Song — track 0: Piano (pitched)",
      "bars 1-1 (index 0-0)  3/4",
      "",
      "bar 1 (3/4)",
      "  [voice 1]",
      "  0. quarter: C4, E4",
      "  1. quarter.: C4",
      "  2. eighth: rest",
      "  [voice 2]",
      "  0. half.: C4",
    ].join("\n"),
  );
});

// The file mutes track 0, so its toggle unmutes it. It is silent all the same, because track 2 is
// solo.
test("a track is muted or solo when the user hears it so, whatever the file says", async () => {
  open(withFields(song("w\nw\nw"), { "tracks[0].isMute": true }));
  playbackStore.toggleTrackMute(0);
  playbackStore.toggleTrackMute(1);
  playbackStore.toggleTrackSolo(2);
  const { text, data } = await client().call("getTracksSummary");
  expect(text.split("\n").map((line) => line.split("1 bars")[1])).toEqual([
    ", silent while others are solo)",
    ", muted)",
    ", solo)",
  ]);
  // The data holds only the track's own two flags: track 0 has both false, and that it is silent
  // stands in the words alone.
  expect(data?.tracks).toMatchObject([
    { isMute: false, isSolo: false },
    { isMute: true, isSolo: false },
    { isMute: false, isSolo: true },
  ]);
});

// Fill is counted in beats of the signature: a quarter in 6/8 is 2 of 6 eighths, hence "short".
// The second bar sets no signature of its own and still reports 6/8.
test("a range of bars says how full they are, and what sounds", async () => {
  open("piano: 6/8 q@C4 | +section=End w\ndrums: q@4 | w");
  const { text, data } = await client().call("getBarRange", bars(9));
  expect(text).toBe("returned 2 bar(s) 0-1 of Piano (track 0)");
  expect(data?.bars).toMatchObject([
    { barNumber: 1, fill: { current: 2, capacity: 6, status: "short" }, section: null },
    { barNumber: 2, timeSignature: { numerator: 6, denominator: 8 }, section: { text: "End" } },
  ]);
  const noteOf = async (trackIndex: number) =>
    JSON.stringify((await client().call("getBarRange", bars(0, trackIndex))).data);
  // The model's octave is one above the printed name: 5 * 12 + 0 = 60, which the tablature tool
  // writes as C4.
  expect(await noteOf(0)).toContain('{"octave":5,"tone":0,"midi":60}');
  expect(await noteOf(1)).toContain('{"articulation":4,"articulationName":"Hand Clap"}');
  // An unknown track is an ordinary answer with an empty list, not a rejected call.
  expect(await client().call("getBarRange", bars(0, 9))).toEqual({
    text: "no track at index 9 (valid: 0-1)",
    data: { trackIndex: 9, bars: [] },
  });
  const behind = await client().call("getBarRange", { trackIndex: 1, fromBar: 5, toBar: 6 });
  expect(behind.text).toBe("track 1 has no bars 5-6 (2 bars in total)");
});

test("a range of bars tells all that happens in them", async () => {
  const master = {
    tempoChanges: [{ position: 0, bpm: 90, isLinear: true }],
    alternateEndings: [1],
    directions: ["segno"],
    fermata: [{ offset: 0, type: "long" }],
  };
  const beat = { slap: true, strum: { direction: "down", speed: "slow" }, grace: { type: "onBeat" } };
  // Turns a nested object into the paths that withFields takes: alternateEndings under
  // "masterBars[0]" becomes "masterBars[0].alternateEndings".
  const under = (path: string, fields: object) =>
    Object.fromEntries(Object.entries(fields).map(([name, value]) => [`${path}.${name}`, value]));
  const fields = {
    ...under("masterBars[0]", master),
    ...under("tracks[0].bars[0].voices[0].beats[0]", beat),
    "tracks[0].bars[0].simileMark": "simple",
  };
  open(withFields(song("w"), fields));
  const { data } = await client().call("getBarRange", bars(0));
  // The very objects that were set are expected back, so a field dropped or renamed on the way out
  // fails here. Fields added to the answer do not.
  expect(data?.bars).toMatchObject([{ ...master, simileMark: "simple", voices: [{ beats: [beat] }] }]);
});

// Arguments count bars from 0, startBar from 1. fromBar 35 asks for 32 bars, but the song ends at
// index 39, so 5 remain; 90-99 falls back to the last bar. truncated tells only of bars left out
// after the range, not before it.
test.each([
  [{}, { tracks: "all", startBar: 1, barCount: 32, caption: "Song — all tracks, bars 1-32" }, true],
  [{ fromBar: 35 }, { startBar: 36, barCount: 5 }, false],
  [{ toBar: 0, trackIndex: 0 }, { tracks: [0], startBar: 1, barCount: 1 }, true],
  [{ fromBar: 90, toBar: 99, scale: 2 }, { startBar: 40, barCount: 1, scale: 2 }, false],
])("the image of %j", async (args, render, truncated) => {
  open(Array(40).fill("w").join(" | "));
  const { text, data } = await client().call("readScoreImageRequest", args);
  expect(data).toMatchObject({ render, scope: { songBarCount: 40, truncated } });
  expect(JSON.parse(text).masterBars).toHaveLength(40);
});

// With fromBar left out, toBar 32 means 33 bars, one too many. The range is judged as asked,
// before it is cut to the song, which has a single bar here.
test.each([
  [{ toBar: 32 }, "at most 32 bars per image; split the range into several calls"],
  [{ fromBar: 3, toBar: 2 }, "fromBar must be <= toBar"],
  [{ fromBar: -1 }, "fromBar / toBar must be integers >= 0"],
  [{ trackIndex: 0.5 }, "trackIndex must be an integer >= 0"],
  [{ scale: 3 }, "scale must be a number between 0.5 and 2"],
])("there is no image of %j", async (args, text) => {
  open("w");
  await expect(client().call("readScoreImageRequest", args)).rejects.toThrow(`invalid-args: ${text}`);
});

test("a summary names the song, and what an unsaved one lacks", async () => {
  open("q@1:3 | w");
  // This edit is what makes the song count as unsaved in the next answer.
  await client().call("setSongInfo", { title: "Song", artist: "Band" });
  expect((await client().call("getSongMetadata")).text).toBe(
    '"Song" / Band — 120 bpm, 1 tracks, 2 bars (unsaved changes)',
  );
  expect((await client().call("getTracksSummary")).text).toBe("0: Guitar (strings, 2 bars)");
  expect(await client().call("getValidation")).toMatchObject({
    text: "validation: 0 error(s) / 1 warning(s)",
    data: { issues: [{ message: expect.stringContaining("does not match the time signature") }] },
  });
});
