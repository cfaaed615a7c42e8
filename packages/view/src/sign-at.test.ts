/*
 * Engraves short notations and asks `signAt` what stands at points measured from the same
 * engraving. The points come from the address index, the cursor's rectangle or the painted glyphs,
 * and the answers are compared as voice, beat and string. Most cases are asked with each voice
 * preferred in turn, since the preference may settle a tie but must not override a sign that is
 * hit directly.
 */
import { defaultEngraveOptions, engrave } from "@quavrelle/engrave";
import { at, song, withFields } from "@quavrelle/model/testing";
import { placedPrimitives } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { cursorRect } from "./address-geometry.ts";
import { horizontalBounds, verticalBounds } from "./primitive-bounds.ts";
import { signAt } from "./sign-at.ts";

const engraved = (notation: string) =>
  engrave(song(notation), defaultEngraveOptions({ width: 700 })).document;

const inVoice = (voiceIndex: number, beatIndex: number, string: number) => ({
  ...at(0, beatIndex, 0, voiceIndex),
  string,
});

test("a note is found on each staff, in whatever voice, and beside it up to the next beat", () => {
  const document = engraved("q@1:4 q@1:5 h@1:7 / h@5:7 e@4:4 e@2:0 q@3:2");
  const [system] = document.hitIndex.systems;
  const found = document.addressIndex.tracks[0]!.staves.map((staff) => {
    // The beats come from the address index and the line positions from the hit index, so the two
    // staves are paired by their kind.
    const { lineTop, lineGap } = system!.staves.find(({ kind }) => kind === staff.kind)!;
    return staff.voicesIn(0).flatMap(({ beats }) =>
      beats.map((beat) => {
        const { x, width } = beat!.bodyRect;
        // Steps count half line gaps down from the top line: 4 steps stand two gaps below it.
        const y = lineTop + (beat!.notes[0]!.steps * lineGap) / 2;
        const sign = signAt(document, x + width / 2, y, {});
        // Five pixels past the body the point is no longer on the note, only beside it. There
        // `signAt` gives null for a note of the preferred voice, so each note is found only while
        // the other voice is preferred.
        const beside = [0, 1].map((preferredVoice) => signAt(document, x + width + 5, y, { preferredVoice }));
        expect(beside).toEqual(beat!.address.voiceIndex === 0 ? [null, sign] : [sign, null]);
        // Twenty gaps is far more than the 1.25 gaps that a note reaches up or down on a standard
        // staff, or the half gap on a tablature.
        expect(signAt(document, x, lineTop + lineGap * 20, {})).toBeNull();
        return sign;
      }),
    );
  });
  const places = [
    ...[0, 1, 2].map((beat) => inVoice(0, beat, 1)),
    ...[5, 4, 2, 3].map((string, beat) => inVoice(1, beat, string)),
  ];
  // Both staves must lead to the same strings, though only the tablature has a line for each.
  expect(found).toEqual([places, places]);
});

test("a guitar's lowest notehead is found where it is nearer to the tablature, too", () => {
  const document = engraved("w@6:0");
  const { staves } = document.hitIndex.systems[0]!;
  const { lineTop, lineGap } = staves.find(({ kind }) => kind === "standard")!;
  const [low] = document.addressIndex.tracks[0]!.staves[0]!.voicesIn(0)[0]!.beats;
  const { bodyRect, notes } = low!;
  const middle = lineTop + (notes[0]!.steps * lineGap) / 2;
  // A third of a gap off the middle is still within the half gap that counts as on the head. The
  // note's own string 6 must then win over the preferred string 1.
  for (const y of [middle - lineGap / 3, middle + lineGap / 3])
    expect(signAt(document, bodyRect.x + bodyRect.width / 2, y, { preferredString: 1 })).toEqual({
      ...at(0),
      string: 6,
    });
});

test("frets of two voices on one string are found each where it stands, whichever the cursor was in", () => {
  const document = engraved("q@1:5 h. / q@1:3,6:0 h.");
  const places = [0, 1].map((voiceIndex) => inVoice(voiceIndex, 0, 1));
  const [first, second] = places.map((place) => cursorRect(document, place)!);
  // The boxes must not overlap, or the middle of one could lie on both frets and the preference
  // would decide.
  expect(second!.x).toBeGreaterThan(first!.x + first!.width);
  for (const [index, { x, y, width, height }] of [first!, second!].entries()) {
    for (const preferredVoice of [0, 1]) {
      expect(signAt(document, x + width / 2, y + height / 2, { preferredVoice })).toEqual(places[index]);
    }
  }
});

test("heads of two voices side by side are found each where it stands, whichever the cursor was in", () => {
  const document = engraved("piano: q.@G4 e@A4 h@E5 / h@G4 h@D5");
  const { segments, originY } = document.systems[0]!;
  const found = placedPrimitives(segments).flatMap((item) => {
    if (item.kind !== "glyph" || !item.glyph.startsWith("notehead")) return [];
    const { left, right } = horizontalBounds(item);
    const { top, bottom } = verticalBounds(item);
    // Bounds count from the system's origin, hence `originY`. The points at 0.2 and 0.8 of the
    // height lie off the middle, where a neighbouring voice's head could come nearer.
    const heights = [0.2, 0.8].map((part) => originY + top + part * (bottom - top));
    const places = heights.flatMap((y) =>
      [0, 1].map((preferredVoice) => signAt(document, (left + right) / 2, y, { preferredVoice })),
    );
    // The set merges the four answers for a head, from two heights and two preferences. A single
    // entry after the glyph's name means that all agreed.
    return [[item.glyph, ...new Set(places.map((place) => `${place?.voiceIndex}:${place?.beatIndex}`))]];
  });
  expect(found).toEqual([
    ["noteheadBlack", "0:0"],
    ["noteheadHalf", "1:0"],
    ["noteheadBlack", "0:1"],
    ["noteheadHalf", "0:2"],
    ["noteheadHalf", "1:1"],
  ]);
});

test("a rest is found where its sign stands, and one sign for two voices is the preferred one's", () => {
  const document = engraved("rq q@1:5 rh / q@6:0 re e@6:0 rh");
  const signs = placedPrimitives(document.systems[0]!.segments).flatMap((item) =>
    item.kind === "glyph" && item.glyph.startsWith("rest") ? [item] : [],
  );
  const found = signs.map((sign) => {
    const { left, right } = horizontalBounds(sign);
    const { top, bottom } = verticalBounds(sign);
    const y = (top + bottom) / 2 + document.systems[0]!.originY;
    return [0, 1].map((preferredVoice) => {
      // A miss becomes "undefined:undefined", which fails the comparison below instead of throwing
      // here.
      const { voiceIndex, beatIndex } = signAt(document, (left + right) / 2, y, { preferredVoice }) ?? {};
      return `${voiceIndex}:${beatIndex}`;
    });
  });
  // Each pair holds the answers with voice 0 and then voice 1 preferred. Only the last differs:
  // both half rests start after two quarters and share one sign, so being on it and the distance
  // are equal and the preference decides.
  const staff = [
    ["0:0", "0:0"],
    ["1:1", "1:1"],
    ["0:2", "1:3"],
  ];
  // The rests are expected once for each of the two staves, and sorting makes the painting order
  // irrelevant.
  expect(found.sort()).toEqual([...staff, ...staff].sort());
});

test("the small heads of bends and harmonics lead to their note", () => {
  // Four quarter tones are two frets, so fret 8 on string 2 rises to the pitch of fret 10, which
  // is also that of fret 5 on string 1.
  const bend = {
    type: "bend",
    points: [
      { offset: 0, quarterTones: 0 },
      { offset: 60, quarterTones: 4 },
    ],
  };
  // The bent note ends as high as the other one is.
  const unison = song("h@1:5,2:8 h@3:2+harmonic=artificial");
  const bent = withFields(unison, { "tracks[0].bars[0].voices[0].beats[0].notes[1].bend": bend });
  const { document } = engrave(bent, defaultEngraveOptions({ width: 700 }));
  const { segments, originY } = document.systems[0]!;
  const found = placedPrimitives(segments).flatMap((item) => {
    if (item.kind !== "glyph" || !item.glyph.startsWith("notehead")) return [];
    const { left, right } = horizontalBounds(item);
    const { beatIndex, string } = signAt(document, (left + right) / 2, item.y + originY, {}) ?? {};
    return `${item.glyph} ${beatIndex} ${string}`;
  });
  // Each entry reads glyph, beat, string. The black head leads to string 2 although string 1's
  // note is as high, because being within a head's own width ranks before distance.
  expect(found.sort()).toEqual([
    "noteheadBlack 0 2",
    "noteheadDiamondWhiteWide 1 3",
    "noteheadHalf 0 1",
    "noteheadHalf 0 2",
    "noteheadHalf 1 3",
  ]);
});
