/*
 * Checks what stands left of a system's staves, namely brackets, braces and instrument names, from
 * the plan down to the drawn primitives. Short song texts become models. Some tests pass them
 * through `normalize` and compare staff indexes, name lists and reserved widths; others draw them
 * and compare positions. The drawn checks measure in staff spaces with y growing downward, so the
 * smallest y of the staff lines is the top of the upper staff.
 */
import type { BracketExtendMode, SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import type { TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { engrave } from "../engrave.ts";
import { defaultEngraveOptions } from "../options.ts";
import { printEngraveOptions } from "../paper.ts";
import { normalize } from "../plan-document.ts";
import { drawn, drawnGlyphs, widthOf } from "../testing.ts";

const GUITAR_WITH_TWO_STAVES = "guitar: w";
const GRAND_STAFF = "piano: w\nstaff: w";
/**
 * Laid over every track, this gives them all one `midiProgram`, so that `soundAlike` finds no
 * difference between them.
 */
const STRINGS = { tuning: undefined, midiProgram: 48 };

/** "0-1" for a bracket over the first two staves, "0-1{" for a brace. */
function bracketsOf(text: string, mode?: BracketExtendMode, fields: object[] = []) {
  const model = song(text);
  // `fields` pairs with the tracks by index; a track without an entry spreads `undefined` and
  // stays as it was.
  const tracks = model.tracks.map((track, index) => ({ ...track, ...fields[index] }));
  const { brackets } = normalize(
    { ...model, tracks, ...(mode && { bracketExtendMode: mode }) },
    defaultEngraveOptions({ width: 1000 }),
  );
  return brackets
    .map(({ firstStaff, lastStaff, isBrace }) => `${firstStaff}-${lastStaff}${isBrace ? "{" : ""}`)
    .join(" ");
}

// Staves count from 0 across all instruments, and a guitar or bass takes two. Two guitars
// therefore fill 0 to 3 and the bass 4 to 5. In the last row the piano is staff 0 and the drums
// are 1 and 2: `isPercussion` keeps the piano out of their run, and alone on one staff it gets no
// sign.
test.each<[string, string, BracketExtendMode | undefined, string]>([
  ["a bracket joins notation and tablature", GUITAR_WITH_TWO_STAVES, undefined, "0-1"],
  ["a brace joins a grand staff", GRAND_STAFF, undefined, "0-1{"],
  ["a staff alone needs none", "piano: w\ndrums: w", undefined, ""],
  ["each instrument has its own", `${GUITAR_WITH_TWO_STAVES}\n${GRAND_STAFF}`, undefined, "0-1 2-3{"],
  ["they can be left out", `${GUITAR_WITH_TWO_STAVES}\n${GRAND_STAFF}`, "noBrackets", ""],
  ["like instruments share one", "guitar: w\nguitar: w\nbass: w", "groupSimilarInstruments", "0-3 4-5"],
  ["drums are no kind of piano", "piano: w\ndrums: w\ndrums: w", "groupSimilarInstruments", "1-2"],
])("%s", (_, text, mode, brackets) => expect(bracketsOf(text, mode)).toBe(brackets));

test("a grand staff comes between like instruments", () => {
  const text = `piano: w\npiano: w\n${GRAND_STAFF}\npiano: w`;
  const fields = Array.from({ length: 5 }, () => STRINGS);
  // The single pianos are staves 0, 1 and 4, the grand staff 2 to 3. All sound alike, so only the
  // grand staff rule splits the run; staff 4 is left alone and gets nothing.
  expect(bracketsOf(text, "groupSimilarInstruments", fields)).toBe("0-1 2-3{");
});

test("a bracket reaches from the first staff to the last, a brace fits them exactly", () => {
  const [top] = drawnGlyphs(song(GUITAR_WITH_TWO_STAVES), "bracketTop");
  const [bottom] = drawnGlyphs(song(GUITAR_WITH_TWO_STAVES), "bracketBottom");
  const staffLines = (text: string) =>
    drawn(song(text)).flatMap((item) => (item.role === "staffLine" ? [item as { y: number }] : []));
  const lines = staffLines(GUITAR_WITH_TWO_STAVES).map(({ y }) => y);
  // The 0.25 repeats `OVERHANG` from brackets.ts and has to change with it.
  expect([top!.y, bottom!.y]).toEqual([
    expect.closeTo(Math.min(...lines) - 0.25),
    expect.closeTo(Math.max(...lines) + 0.25),
  ]);
  const [brace] = drawnGlyphs(song(GRAND_STAFF), "brace");
  const ys = staffLines(GRAND_STAFF).map(({ y }) => y);
  // A brace glyph is placed by its bottom and grows upward from there.
  expect(brace!.y).toBeCloseTo(Math.max(...ys));
  // `emitBracket` divides the height of the staves by the ink height of the brace to get its size,
  // so size times that ink height, 3.988, gives the height back.
  expect(brace!.size * 3.988).toBeCloseTo(Math.max(...ys) - Math.min(...ys));
});

test("the hooks of a bracket lie inside the system, also around nothing but rests", () => {
  // Bar numbers are hidden so that they can't be what makes room above the staff.
  const model = { ...song("rw"), barNumberDisplay: "hide" } as const;
  const { systems } = engrave(model, defaultEngraveOptions({ width: 1000 })).document;
  const [{ originY, y, height }] = systems as readonly [(typeof systems)[number]];
  const [top] = drawnGlyphs(model, "bracketTop");
  const [bottom] = drawnGlyphs(model, "bracketBottom");
  expect(top!.y - 1.18).toBeGreaterThanOrEqual(0);
  // The system's bottom edge is in px: taking off `originY` and dividing by 6 px per space puts it
  // on the scale of the glyphs. The 1e-9 absorbs rounding.
  expect(bottom!.y + 1.18).toBeLessThanOrEqual((y + height - originY) / 6 + 1e-9);
});

const named = (text: string, ...names: readonly [name: string, shortName?: string][]): SongModel => {
  const model = song(text);
  const tracks = model.tracks.map((track, index) => {
    // The default replaces only `undefined`, so an empty string really makes the name blank.
    const [name = track.name, shortName] = names[index] ?? [];
    return { ...track, name, ...(shortName !== undefined && { shortName }) };
  });
  return { ...model, tracks };
};

const duo = named("guitar: w\nbass: w", ["Lead guitar", "Ld."], ["Bass guitar", "Bs."]);
const solo = named("guitar: w", ["Lead guitar", "Ld."]);

const namesOf = (model: SongModel) => {
  const { firstSystem, otherSystems, ...widths } = normalize(
    model,
    defaultEngraveOptions({ width: 1000 }),
  ).trackNames;
  return {
    first: firstSystem.map(({ text }) => text),
    other: otherSystems.map(({ text }) => text),
    ...widths,
  };
};

// Where no short name is given, `briefName` allows 16 characters beside several staves and 10
// beside one. "Bass in the background" is first cut to 17, "Bass in the backg", then loses its
// broken last word. "Percussionists" has no space to break at and is cut to 10. A grand staff
// takes the name of its first track only.
test.each<[string, SongModel, string[], string[]]>([
  ["short names on the first system", duo, ["Ld.", "Bs."], []],
  [
    "without them, the words that have room beside the staves",
    named(
      "guitar: w\nbass: w\ndrums: w",
      ["Guitar (Drop D)"],
      ["Bass in the background"],
      ["Percussionists"],
    ),
    ["Guitar (Drop D)", "Bass in the", "Percussion"],
    [],
  ],
  ["no such name for a track alone", named("guitar: w", ["Lead guitar"]), [], []],
  ["full names there", { ...duo, firstSystemTrackNameMode: "fullName" }, ["Lead guitar", "Bass guitar"], []],
  ["names everywhere", { ...duo, multiTrackTrackNamePolicy: "allSystems" }, ["Ld.", "Bs."], ["Ld.", "Bs."]],
  ["no names", { ...duo, multiTrackTrackNamePolicy: "hidden" }, [], []],
  ["a single track has a rule of its own", { ...solo, multiTrackTrackNamePolicy: "hidden" }, ["Ld."], []],
  ["one name for a grand staff", named("piano: w\nstaff: w", ["", "Pno."], ["", "Pno."]), ["Pno."], []],
  ["a blank name is none", named("guitar: w", ["Lead guitar", "  "]), [], []],
])("%s", (_, model, first, other) => expect(namesOf(model)).toMatchObject({ first, other }));

test.each<[string, SongModel, number[], string[]]>([
  ["a part says whose it is, above the music and in full", duo, [0], ["Lead guitar"]],
  ["unless names are hidden", { ...duo, singleTrackTrackNamePolicy: "hidden" }, [0], []],
  ["several instruments are named beside their staves", duo, [0, 1], ["Ld.", "Bs."]],
  ["a song of one instrument needs no name", named("piano: w\nstaff: w", ["Piano"]), [0, 1], []],
])("on paper, %s", (_, model, visibleTracks, expected) => {
  const paper = {
    paper: "a4",
    landscape: false,
    scale: 1,
    tracks: visibleTracks,
    includeHeader: false,
  } as const;
  const names = model.tracks.flatMap(({ name, shortName }) => [name, shortName]);
  const texts = drawn(model, printEngraveOptions(model, paper)).filter((item) => item.kind === "text");
  // Other texts are on the page too, so only those equal to a full or short name count, in the
  // order they are drawn.
  expect(texts.map(({ text }) => text).filter((text) => names.includes(text))).toEqual(expected);
});

test("names take the room that they need, and none without any", () => {
  // A vertical name needs its text size, 1.2, plus the gap of 1/3, however long it is.
  expect(namesOf(duo)).toMatchObject({ firstSystemWidth: expect.closeTo(1.2 + 1 / 3), otherSystemsWidth: 0 });
  const level = { ...duo, firstSystemTrackNameOrientation: "horizontal" } as const;
  // Level names are measured as text, and the widest one sets the column for all.
  expect(namesOf(level).firstSystemWidth).toBeCloseTo(widthOf("Bs.") + 1 / 3);
});

test.each(["vertical", "horizontal"] as const)(
  "a %s name stands beside the middle of its staves",
  (orientation) => {
    const items = drawn({ ...solo, firstSystemTrackNameOrientation: orientation });
    const name = items.find((item): item is TextPrimitive => item.kind === "text" && item.text === "Ld.");
    const lines = items.flatMap((item) =>
      item.role === "staffLine" ? [item as { x: number; y: number }] : [],
    );
    const ys = lines.map(({ y }) => y);
    const width = widthOf("Ld.");
    // A vertical name starts at its y and runs upward, so its middle lies half its length above.
    const middle = orientation === "vertical" ? name!.y - width / 2 : name!.y;
    expect(middle).toBeCloseTo((Math.min(...ys) + Math.max(...ys)) / 2);
    // The x of a vertical name is the middle of its line of text, and 0.6 is half the size of 1.2.
    // A level name is anchored at its right end.
    const right = orientation === "vertical" ? name!.x + 0.6 : name!.x;
    expect(name!.anchor).toBe(orientation === "vertical" ? undefined : "end");
    expect(right).toBeLessThan(Math.min(...lines.map(({ x }) => x)));
  },
);

test("long vertical names of neighbouring staves get smaller rather than overlap", () => {
  const names = ["Honky-tonk piano in the corner", "Acoustic grand piano"];
  const model = named("piano: w\npiano: w", [names[0]!, ""], [names[1]!, ""]);
  // Looking for the whole text also proves that the names are not shortened to fit.
  const [upper, lower] = names.map((name) =>
    drawn({ ...model, firstSystemTrackNameMode: "fullName" }).find(
      (item): item is TextPrimitive => item.kind === "text" && item.text === name,
    ),
  );
  // The upper end of the lower name, measured at the size it was drawn with, has to stay below the
  // start of the upper one.
  expect(lower!.y - widthOf(lower!.text, lower!.size)).toBeGreaterThan(upper!.y);
});
