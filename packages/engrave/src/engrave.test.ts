/*
 * Checks that engraving with the session of an earlier call gives the same document as engraving
 * afresh, and that it measures and aligns no more than the edit calls for. The session tests
 * engrave a song, change a copy of it, pass the session on, and then compare counts, documents or
 * the identity of drawings. The songs and options they share are frozen, so one test cannot alter
 * what the next one starts from. The last two tests need no session: they cover the indexes
 * between beats and places, and the bar ranges that are refused.
 */
import { type NoteModel, type SongModel, updateBar, updateBeat } from "@quavrelle/model";
import { deepFreeze, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions, type EngraveOptions } from "./options.ts";
import { expectSameDocument } from "./testing.ts";
import type { EngraveResult } from "./types/document.ts";

const BARS = 64;
const quarters = Array.from({ length: BARS }, () => "q q q q").join(" | ");
const duo = deepFreeze(song(`guitar: ${quarters}\nbass: ${quarters}`));
const options = deepFreeze(defaultEngraveOptions({ width: 1000 }));

const setFret = (model: SongModel, barIndex: number, fret: number): SongModel =>
  updateBeat(model, { trackIndex: 0, barIndex, voiceIndex: 0, beatIndex: 0 }, (beat) => ({
    ...beat,
    notes: [{ ...beat.notes[0]!, fret } as NoteModel],
  }));

/**
 * Beat 3 is the last of four, so the return to the old loudness falls into the following bar.
 */
const soften = (model: SongModel, barIndex: number): SongModel =>
  updateBeat(model, { trackIndex: 0, barIndex, voiceIndex: 0, beatIndex: 3 }, (beat) => ({
    ...beat,
    dynamics: "p",
  }));

/** All its bars once more behind the last. */
const withCopies = (model: SongModel): SongModel => ({
  ...model,
  masterBars: [...model.masterBars, ...model.masterBars.map((bar) => ({ ...bar }))],
  tracks: model.tracks.map((track) => ({
    ...track,
    bars: [...track.bars, ...track.bars.map((bar) => ({ ...bar }))],
  })),
});

/**
 * One and the same object stands at bars 0 and 4, so a bar record alone does not tell which bar is
 * meant.
 */
const sharedBar = duo.tracks[0]!.bars[0]!;
const withSharedBar: SongModel = {
  ...duo,
  tracks: duo.tracks.map((track) => ({
    ...track,
    bars: track.bars.map((bar, index) => (index === 4 || index === 0 ? sharedBar : bar)),
  })),
};

// The two numbers are the staff bars measured again and the systems aligned again; NaN stands for
// every system of the new document. Two tracks with two staves each make 4 * 64 = 256 staff bars,
// so after one changed fret 2 are measured and 254 reused.
test.each<[string, SongModel, SongModel, Partial<EngraveOptions>, number, number]>([
  ["nothing", duo, duo, {}, 0, 0],
  ["one fret: that bar on both staves", duo, setFret(duo, 10, 7), {}, 2, 1],
  ["the width: every system, no bar", duo, duo, { width: 900 }, 0, Number.NaN],
  ["nothing, with one bar record at several places", withSharedBar, { ...withSharedBar }, {}, 0, 0],
])("after a change of %s", (_, before, after, changed, measuredBars, alignedSystems) => {
  const { session } = engrave(before, options);
  // A new width changes the key of the layout but not that of the metrics, so the systems are laid
  // afresh while the measured bars stay.
  const again = engrave(after, { ...options, ...changed }, session);
  const { stats } = again.session;
  expect(stats.measuredBars).toBe(measuredBars);
  expect(stats.reusedBars).toBe(4 * BARS - measuredBars);
  expect(stats.alignedSystems).toBe(
    Number.isNaN(alignedSystems) ? again.document.systems.length : alignedSystems,
  );
});

test("a soft beat at the end of a bar changes the next one, where forte returns, and no others", () => {
  const { session } = engrave(duo, options);
  // Bars 10 and 11, each on the two staves of the guitar.
  expect(engrave(soften(duo, 10), options, session).session.stats.measuredBars).toBe(2 * 2);
});

test("a track's name beside its staff takes the room that it has after an edit", () => {
  const withBeat = (fields: object) =>
    withFields(song("q q q q"), {
      "tracks[0].shortName": "Rhythm Guitar",
      "tracks[0].showTablature": false,
      "tracks[0].bars[0].voices[0].beats[0]": { ...beat, ottava: "8va", text: "Text", ...fields },
    });
  // `withBeat` reads this constant only when it is called, and the first call comes after this
  // line.
  const beat = { ...song("q").tracks[0]!.bars[0]!.voices[0]!.beats[0]!, chord: { name: "Am" } };
  const before = engrave(withBeat({}), options);
  // Only what was drawn can be kept.
  expect(before.document.systems[0]!.segments).not.toHaveLength(0);
  // The name, the ottava, the text and the chord stay as they were; only the dynamics and the
  // crescendo are new beside them.
  const edited = withBeat({ dynamics: "p", crescendo: "crescendo" });
  expectSameDocument(engrave(edited, options, before.session).document, engrave(edited, options).document);
});

test("a first note between rests measures its own bar only, and leaves the drawings of silent staves", () => {
  const rests = song("guitar: rw | rw | rw\nguitar: rw | rw | rw\nbass: q q q q | w | rw");
  const written = updateBar(rests, { trackIndex: 0, barIndex: 0 }, () => song("q rq rh").tracks[0]!.bars[0]!);
  // Finds a staff's segments by their y, which equals the top of that staff, and gives one list of
  // primitives for each.
  const drawnOn = ({ document: { systems } }: EngraveResult, staff: number) =>
    systems[0]!.segments.flatMap(({ y, primitives }) =>
      y === systems[0]!.staves[staff]!.top ? [primitives] : [],
    );
  const before = engrave(rests, options);
  // Read before the edit, because the lists must exist by then to be found again afterwards. Staff
  // 3 is the second one of the second guitar, which rests throughout. The loop at the end compares
  // by identity, so an equal but newly drawn list would fail.
  const silent = drawnOn(before, 3);
  const after = engrave(written, options, before.session);
  expect(after.session.stats.measuredBars).toBe(2);
  expect(silent).toHaveLength(3);
  for (const [index, list] of drawnOn(after, 3).entries()) expect(list).toBe(silent[index]);
});

test("bars that an inserted one moves are not measured again", () => {
  const { session } = engrave(duo, options);
  // The old first bar moves to index 1 and its copy in front is a new record. The bar at index 8
  // moves to 9, so its number goes from 9 to 10. Three bars on four staves make 12.
  const inserted = {
    ...duo,
    masterBars: [{}, ...duo.masterBars],
    tracks: duo.tracks.map((track) => ({ ...track, bars: [{ ...track.bars[0]! }, ...track.bars] })),
  };
  // The new one, the one that was first, and the one whose number gets a second digit.
  expect(engrave(inserted, options, session).session.stats.measuredBars).toBe(3 * 4);
});

test("an upbeat that gets longer on one staff does so on all", () => {
  const before = song("+isAnacrusis q | w\npiano: rw | w");
  // Only the piano's bar is edited, yet the guitar's unchanged bar has to follow it, so reusing
  // that bar's old layout would show up as a difference from the fresh document.
  const after = updateBar(before, { trackIndex: 1, barIndex: 0 }, () => song("piano: h").tracks[0]!.bars[0]!);
  const again = engrave(after, options, engrave(before, options).session);
  expectSameDocument(again.document, engrave(after, options).document);
});

test("where no track is shown any more, nothing is reported of it", () => {
  const model = withFields(song("w | w"), { "masterBars[0].displayScale": 2 });
  const { session, unsupported } = engrave(model, options);
  expect(unsupported).toMatchObject([{ code: "bar-display-scale" }]);
  // The session passed in comes from a call that did report the bar, so this shows that reports
  // are not carried over from it.
  expect(engrave(model, { ...options, visibleTracks: [] }, session).unsupported).toEqual([]);
});

test("engraving with the last session gives the same document as engraving afresh", () => {
  const renamed: SongModel = { ...duo, tracks: duo.tracks.map((track) => ({ ...track, shortName: "New" })) };
  // The order matters, since each step is engraved over the session of the one before. Going from
  // the second to the third takes back the fret in bar 3 and softens bar 20 in one go; the copies
  // then double the song to 128 bars, and the renamed one halves it again. The last two drop the
  // first bar and bring it back.
  const steps = [
    duo,
    setFret(duo, 3, 12),
    soften(duo, 20),
    withCopies(soften(duo, 20)),
    renamed,
    { ...renamed, bracketExtendMode: "noBrackets" } as const,
    {
      ...duo,
      masterBars: duo.masterBars.slice(1),
      tracks: duo.tracks.map((t) => ({ ...t, bars: t.bars.slice(1) })),
    },
    duo,
  ];
  let session = engrave(duo, options).session;
  for (const step of steps) {
    const again = engrave(step, options, session);
    expectSameDocument(again.document, engrave(step, options).document);
    // Handing on the reused session, not a fresh one, lets a mistake in one step surface in a
    // later one.
    session = again.session;
  }
});

test("every beat has its place, and the way back leads to it", () => {
  const { document } = engrave(duo, options);
  const staves = document.addressIndex.tracks.flatMap((track) => track.staves);
  expect(staves.map((staff) => staff.kind)).toEqual(["standard", "tab", "standard", "tab"]);
  for (const staff of staves) {
    // Empty places are filtered out before counting, so a beat without a place makes the count
    // fall below four.
    for (const barIndex of duo.masterBars.keys())
      expect(staff.voicesIn(barIndex)[0]!.beats.filter(Boolean)).toHaveLength(4);
  }
  for (const system of document.hitIndex.systems) {
    for (const bar of system.bars) {
      for (const { voices } of bar.staves) {
        const { beats } = voices[0]!;
        // Compares two lists shifted by one: x0, end0, end1, end2, end3 against x0, x1, x2, x3 and
        // the bar's end. Each beat thus has to end exactly where the next begins, and the last at
        // the end of the bar, leaving no gap or overlap.
        expect([beats[0]!.x, ...beats.map((beat) => beat.end)]).toEqual([
          ...beats.map((beat) => beat.x),
          bar.end,
        ]);
      }
    }
  }
});

// Bars count from 0, so 64 is one past the last bar, 63. Each text is a part of the message that
// its own check throws.
test.each([
  [{ firstBar: 3, lastBar: 2 }, "before it begins"],
  [{ firstBar: 0, lastBar: BARS }, "leaves the score"],
  [{ firstBar: 0.5, lastBar: 2 }, "whole bar indexes"],
])("the bar range %o is refused", (barRange, text) => {
  expect(() => engrave(duo, { ...options, barRange })).toThrow(text);
});
