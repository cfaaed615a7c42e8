/*
 * Checks which runs of empty bars collapse into one multi-bar rest, and how that rest is drawn.
 * Songs are written as short text, and single model fields are then set by path. Most tests
 * normalize such a song and compare the groups it yields, the rests reported as left apart, or the
 * plan clipped to a range; the last ones inspect the position and number of drawn glyphs.
 */
import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { defaultEngraveOptions } from "../options.ts";
import { normalize } from "../plan-document.ts";
import { drawn, drawnGlyphs } from "../testing.ts";
import { clipMultiRest } from "./multi-rest.ts";

/**
 * Both switches are on, so one track and several collapse alike. A test turns one off by passing
 * it as undefined, which works because its own fields are spread last.
 */
const ENABLED = { perTrackMultiBarRest: [0], multiTrackMultiBarRest: true };
const options = defaultEngraveOptions({ width: 1000 });

const normalized = (text: string, fields: object = {}) =>
  normalize(withFields(song(text), { ...ENABLED, ...fields }), options);

/** The bars of each rest, counted from 1: "1-4 6-8". */
const groupsOf = (text: string, fields?: object) =>
  normalized(text, fields)
    .multiRest.groups.map(({ startBar, lastBar }) => `${startBar + 1}-${lastBar + 1}`)
    .join(" ");

const EMPTY_BARS = Array.from({ length: 8 }, () => "rw").join(" | ");
const bar = (index: number, field: string) => `tracks[0].bars[${index}].${field}`;
const restOf = (index: number, field: string) => bar(index, `voices[0].beats[0].${field}`);
const master = (index: number, field: string) => `masterBars[${index}].${field}`;

// A section, pickup or free time keeps its own bar out of any rest. A repeat start still lets its
// bar open a rest, and a repeat end or double bar lets its bar close one. A bar left alone forms
// no group, as the first bar before a double bar would show if the line stood there.
test.each<[string, string, string]>([
  ["two empty bars at least", "w | rw | w | rw | rw | w", "4-5"],
  ["both voices are empty", "rw / h rh | rw / rw | rh rh / rw | rw", "2-4"],
  ["a section stands alone", "rw | rw | +section=B rw | rw | rw", "1-2 4-5"],
  ["a repeat ends with its rest", "rw | rw :| rw | rw", "1-2 3-4"],
  ["a repeat begins with its rest", "rw | rw |: rw | rw", "1-2 3-4"],
  ["a pickup and free time stand alone", "+isAnacrusis rq | rw | rw | +isFreeTime rw | rw | rw", "2-3 5-6"],
  ["a double bar is seen", "rw | +isDoubleBar rw | rw | rw", "1-2 3-4"],
  ["a new metre is seen, also in the rest that opens the song", "rw | rw | 3/4 rh. | rh. | rh.", "1-2 4-5"],
  ["a metre that becomes a C is seen", "rw | rw | +timeSignatureCommon rw | rw | rw", "1-2 4-5"],
  ["the bar after a C joins", "4/4 +timeSignatureCommon rw | rw | rw | w", "1-3"],
  ["a new clef is seen", "rw | rw | +clef=f4 rw | +clef=f4 rw | +clef=f4 rw", "1-2 4-5"],
  ["a simile mark is music", "w | +simileMark=simple rw | +simileMark=simple rw | rw | rw", "4-5"],
  ["a slap is music", "rw | rw | rw+deadSlapped | rw | rw", "1-2 4-5"],
  ["a word is seen", "rw | rw | rw+text=solo | rw | rw", "1-2 4-5"],
  ["a sign is seen", "rw | rw | rw+ottava=8va | rw | rw", "1-2 4-5"],
  ["all shown tracks are silent", "guitar: rw | rw | rw | rw\nbass: w | rw | rw | w", "2-3"],
])("rests of several bars: %s", (_, text, groups) => expect(groupsOf(text)).toBe(groups));

test.each<[string, object, string]>([
  ["a chord", { [restOf(3, "chord")]: { name: "Am" } }, "1-3 5-8"],
  ["lyrics", { [restOf(3, "lyrics")]: ["Oh"] }, "1-3 5-8"],
  ["a fermata", { [master(3, "fermata")]: [{ offset: 0, type: "medium" }] }, "1-3 5-8"],
  ["a jump", { [master(3, "directions")]: ["daCapo"] }, "1-3 5-8"],
  ["an ending", { [master(3, "alternateEndings")]: [1] }, "1-3 5-8"],
  [
    "an ending of several bars",
    { [master(3, "alternateEndings")]: [1], [master(5, "repeatEnd")]: { count: 2 } },
    "1-3 7-8",
  ],
  ["a pedal", { [bar(3, "sustainPedals")]: [{ position: 0, type: "down" }] }, "1-3 5-8"],
  ["a new key of the track", { [bar(3, "keySignature")]: { accidentals: 2, mode: "major" } }, "1-3 5-8"],
  ["a new key of the song", { [master(3, "keySignature")]: { accidentals: 2, mode: "major" } }, "1-3 5-8"],
  ["a new tempo", { [master(3, "tempoChanges")]: [{ position: 0, bpm: 90 }] }, "1-3 4-8"],
  ["the tempo in force", { [master(3, "tempoChanges")]: [{ position: 0, bpm: 120 }] }, "1-8"],
  ["another stem direction", { [restOf(3, "beamDirection")]: "up" }, "1-8"],
])("in a row of eight empty bars, the fourth with %s", (_, fields, groups) => {
  // Most of these fields shut out the fourth bar alone; after a new key, bar 5 matches bar 4 again
  // and may collapse. A new tempo merely cuts the run, so bar 4 opens the next rest. An ending
  // from bar 4 to the repeat end in bar 6 shuts out all three.
  expect(groupsOf(EMPTY_BARS, fields)).toBe(groups);
});

test("a piano shown alone has one setting for both staves", () => {
  const piano = `piano: ${EMPTY_BARS}\npiano: ${EMPTY_BARS}`;
  const fields = { "tracks[1].staffOfPrevious": true, multiTrackMultiBarRest: undefined };
  expect(groupsOf(piano, fields)).toBe("1-8");
  // The setting is looked up by the first staff of the instrument, index 0, so naming the second
  // staff has no effect.
  expect(groupsOf(piano, { ...fields, perTrackMultiBarRest: [1] })).toBe("");
});

test("one track and several have settings of their own", () => {
  const duo = `guitar: ${EMPTY_BARS}\nbass: ${EMPTY_BARS}`;
  expect(groupsOf(duo, { multiTrackMultiBarRest: undefined })).toBe("");
  expect(groupsOf(duo, { perTrackMultiBarRest: undefined })).toBe("1-8");
  expect(groupsOf(EMPTY_BARS, { multiTrackMultiBarRest: undefined })).toBe("1-8");
  expect(groupsOf(EMPTY_BARS, { perTrackMultiBarRest: [1] })).toBe("");
});

test("rests that stay apart although they should collapse are reported, once for each run", () => {
  // The first two bars are a silent run that their sections keep apart, which gives the one
  // report. The fourth bar is a run of one and does not count.
  const apart = "+section=A rw | +section=B rw | w | rw | w";
  expect(normalized(apart).unsupported).toMatchObject([{ code: "multi-bar-rest", count: 1 }]);
  expect(normalized(apart, { perTrackMultiBarRest: undefined }).unsupported).toEqual([]);
  // Bars 1 and 2 collapse, and that is enough for the whole silent run of three to go unreported.
  expect(normalized("rw | rw | +section=B rw").unsupported).toEqual([]);
});

test("a range of bars drops the rests that it cuts", () => {
  const plan = normalized("rw | rw | w | rw | rw | rw").multiRest;
  // When no group is cut, the very same plan object comes back.
  expect(clipMultiRest(plan, { firstBar: 0, lastBar: 5 })).toBe(plan);
  const clipped = clipMultiRest(plan, { firstBar: 0, lastBar: 4 });
  expect(clipped.groups).toEqual([{ startBar: 0, lastBar: 1 }]);
  // The lookup by bar still covers the whole song, so it can be indexed by song bar after
  // clipping.
  expect(clipped.groupOf.map(Boolean)).toEqual([true, true, false, false, false, false]);
});

const drawnRests = (text: string, fields: object = {}): SongModel =>
  withFields(song(text), { ...ENABLED, "tracks[0].showTablature": false, ...fields });

test("the sign is centred with its count, which is written once for all bars", () => {
  const model = drawnRests(`${Array.from({ length: 12 }, () => "rw").join(" | ")} | w`);
  const [left] = drawnGlyphs(model, "restHBarLeft");
  const [right] = drawnGlyphs(model, "restHBarRight");
  const [one, two] = drawnGlyphs(model, "timeSig1", "timeSig2");
  expect((left!.x + right!.x + 1.508) / 2).toBeCloseTo((one!.x + two!.x + 1.784) / 2);
  // The sign sits on the middle line, 2 gaps below the top line, and the count stands 1.5 gaps
  // above it.
  expect(left!.y - one!.y).toBeCloseTo(2 + 1.5);
  expect(drawnGlyphs(model, "restWhole")).toEqual([]);
});

test("what follows a rest at the end of a system is announced there", () => {
  // The break is set on the song and on the track, because a track shown alone follows its own
  // breaks.
  const model = drawnRests("rw | rw | w", {
    systemBreaks: [2],
    "tracks[0].systemBreaks": [2],
    [master(2, "keySignature")]: { accidentals: 1, mode: "major" },
  });
  // One sharp closes the first system as an announcement, the other opens the second.
  expect(drawnGlyphs(model, "accidentalSharp")).toHaveLength(2);
});

test("the sign keeps clear of a time signature and a repeat sign, also where no room is spare", () => {
  // With a width of 1 nothing is left to stretch the bars, so the clearance must come from their
  // least width. The repeat sign belongs to the hidden third bar, whose end the rest shows.
  const glyphs = drawn(drawnRests("rw | rw | rw :| w"), { layoutMode: "horizontal", width: 1 }).flatMap(
    (item) => (item.kind === "glyph" ? [item] : []),
  );
  const xOf = (name: string) => glyphs.find(({ glyph }) => glyph === name)!.x;
  expect(xOf("restHBarLeft")).toBeGreaterThan(xOf("timeSig4") + 1.88);
  expect(xOf("repeatDot")).toBeGreaterThan(xOf("restHBarRight") + 1.508);
});
