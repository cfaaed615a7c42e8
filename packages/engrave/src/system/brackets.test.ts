import type { BracketExtendMode } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { engrave } from "../engrave.ts";
import { defaultEngraveOptions } from "../options.ts";
import { normalize } from "../plan-document.ts";
import { drawn, drawnGlyphs } from "../testing.ts";

const GUITAR_WITH_TWO_STAVES = "guitar: w";
const GRAND_STAFF = "piano: w\nstaff: w";
const STRINGS = { tuning: undefined, midiProgram: 48 };

/** "0-1" for a bracket over the first two staves, "0-1{" for a brace. */
function bracketsOf(text: string, mode?: BracketExtendMode, fields: object[] = []) {
  const model = song(text);
  const tracks = model.tracks.map((track, index) => ({ ...track, ...fields[index] }));
  const { brackets } = normalize(
    { ...model, tracks, ...(mode && { bracketExtendMode: mode }) },
    defaultEngraveOptions({ width: 1000 }),
  );
  return brackets
    .map(({ firstStaff, lastStaff, isBrace }) => `${firstStaff}-${lastStaff}${isBrace ? "{" : ""}`)
    .join(" ");
}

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
  expect(bracketsOf(text, "groupSimilarInstruments", fields)).toBe("0-1 2-3{");
});

test("a bracket reaches from the first staff to the last, a brace fits them exactly", () => {
  const [top] = drawnGlyphs(song(GUITAR_WITH_TWO_STAVES), "bracketTop");
  const [bottom] = drawnGlyphs(song(GUITAR_WITH_TWO_STAVES), "bracketBottom");
  const staffLines = (text: string) =>
    drawn(song(text)).flatMap((item) => (item.role === "staffLine" ? [item as { y: number }] : []));
  const lines = staffLines(GUITAR_WITH_TWO_STAVES).map(({ y }) => y);
  expect([top!.y, bottom!.y]).toEqual([
    expect.closeTo(Math.min(...lines) - 0.25),
    expect.closeTo(Math.max(...lines) + 0.25),
  ]);
  const [brace] = drawnGlyphs(song(GRAND_STAFF), "brace");
  const ys = staffLines(GRAND_STAFF).map(({ y }) => y);
  expect(brace!.y).toBeCloseTo(Math.max(...ys));
  expect(brace!.size * 3.988).toBeCloseTo(Math.max(...ys) - Math.min(...ys));
});

test("the hooks of a bracket lie inside the system, also around nothing but rests", () => {
  const model = { ...song("rw"), barNumberDisplay: "hide" } as const;
  const { systems } = engrave(model, defaultEngraveOptions({ width: 1000 })).document;
  const [{ originY, y, height }] = systems as readonly [(typeof systems)[number]];
  const [top] = drawnGlyphs(model, "bracketTop");
  const [bottom] = drawnGlyphs(model, "bracketBottom");
  expect(top!.y - 1.18).toBeGreaterThanOrEqual(0);
  expect(bottom!.y + 1.18).toBeLessThanOrEqual((y + height - originY) / 6 + 1e-9);
});
