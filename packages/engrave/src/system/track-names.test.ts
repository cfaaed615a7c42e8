import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import type { TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { defaultEngraveOptions } from "../options.ts";
import { normalize } from "../plan-document.ts";
import { drawn, widthOf } from "../testing.ts";

const named = (text: string, ...names: readonly [name: string, shortName?: string][]): SongModel => {
  const model = song(text);
  const tracks = model.tracks.map((track, index) => {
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

test.each<[string, SongModel, string[], string[]]>([
  ["short names on the first system", duo, ["Ld.", "Bs."], []],
  [
    "the beginning of names without a short one",
    named("guitar: w\nbass: w", ["Lead guitar"]),
    ["Lead guita", "Bass"],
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

test("names take the room that they need, and none without any", () => {
  expect(namesOf(duo)).toMatchObject({ firstSystemWidth: expect.closeTo(1.2 + 1 / 3), otherSystemsWidth: 0 });
  const level = { ...duo, firstSystemTrackNameOrientation: "horizontal" } as const;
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
    const middle = orientation === "vertical" ? name!.y - width / 2 : name!.y;
    expect(middle).toBeCloseTo((Math.min(...ys) + Math.max(...ys)) / 2);
    const right = orientation === "vertical" ? name!.x + 0.6 : name!.x + width;
    expect(right).toBeLessThan(Math.min(...lines.map(({ x }) => x)));
  },
);

test("long vertical names of neighbouring staves get smaller rather than overlap", () => {
  const names = ["Honky-tonk piano in the corner", "Acoustic grand piano"];
  const model = named("piano: w\npiano: w", [names[0]!, ""], [names[1]!, ""]);
  const [upper, lower] = names.map((name) =>
    drawn({ ...model, firstSystemTrackNameMode: "fullName" }).find(
      (item): item is TextPrimitive => item.kind === "text" && item.text === name,
    ),
  );
  expect(lower!.y - widthOf(lower!.text, lower!.size)).toBeGreaterThan(upper!.y);
});
