import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions } from "./options.ts";

const summary = (notation: string) =>
  engrave(song(notation), defaultEngraveOptions({ width: 800 })).unsupported.map(
    ({ code, count, locations }) =>
      `${code} ${count}: ${locations.map(({ trackIndex, barIndex, beatIndex }) => `${trackIndex}.${barIndex}.${beatIndex}`).join(" ")}`,
  );

test("both staves of a track report a beat once", () => {
  expect(summary("guitar: w | q q+slashed q+slashed q\nbass: w+slashed | w")).toEqual([
    "slashed-beat 3: 0.1.1 0.1.2 1.0.0",
  ]);
});

test("only the first places of many are listed", () => {
  expect(summary("q+slashed q+slashed q+slashed q | q+slashed q+slashed q+slashed q")).toEqual([
    "slashed-beat 6: 0.0.0 0.0.1 0.0.2 0.1.0 0.1.1",
  ]);
});
