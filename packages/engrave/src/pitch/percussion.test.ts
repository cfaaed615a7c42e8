import {
  type BarModel,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  type PercussionArticulation,
} from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { buildPercussionBeats, buildSlashBeats, slashNoteSteps, techniqueStack } from "./percussion.ts";

const barOf = (notation: string): BarModel => song(notation).tracks[0]!.bars[0]!;

const headsOf = (notation: string, articulations: readonly PercussionArticulation[]) =>
  buildPercussionBeats(barOf(notation), { articulations }).map((beat) =>
    beat.heads.map(({ steps, glyph }) => `${steps} ${glyph}`).join(),
  );

const drum = (fields: Partial<PercussionArticulation>): PercussionArticulation => ({
  id: 1,
  staffLine: 3,
  outputMidiNumber: 38,
  noteHeadDefault: "NoteheadBlack",
  ...fields,
});

test("drums stand where the kit puts them, with the head for their length", () => {
  const snare = DEFAULT_PERCUSSION_ARTICULATIONS.findIndex(({ id }) => id === 38);
  const hiHat = DEFAULT_PERCUSSION_ARTICULATIONS.findIndex(({ id }) => id === 42);
  expect(
    headsOf(`drums: q@${snare} q@${hiHat},${snare} h@${hiHat}`, DEFAULT_PERCUSSION_ARTICULATIONS),
  ).toEqual(["3 noteheadBlack", "-1 noteheadXBlack,3 noteheadBlack", "-1 noteheadXHalf"]);
});

test.each<[string, Partial<PercussionArticulation>, string]>([
  ["no head for whole notes: its default", { noteHeadDefault: "NoteheadHeavyX" }, "3 noteheadHeavyX"],
  ["a head unknown here: a plain one", { noteHeadDefault: "constructor" }, "3 noteheadWhole"],
  ["an empty head: none", { noteHeadDefault: "NoteheadNull" }, ""],
  ["a staff line beyond all paper: a near one", { staffLine: 1e9 }, "100 noteheadBlack"],
])("a kit with %s", (_, fields, expected) => expect(headsOf("drums: w", [drum(fields)])).toEqual([expected]));

test("a drum that the kit lacks stands on the top line", () => {
  expect(headsOf("drums: h@7", [drum({})])).toEqual(["0 noteheadHalf"]);
});

test("techniques stand on the side that they name, else away from the stem, each once", () => {
  const glyph = "stringsUpBow" as const;
  const techniques = ["above", "elsewhere", "elsewhere", "inside"].map((placement) => ({
    glyph,
    placement,
    steps: 3,
  }));
  const inside = [techniques[3]];
  expect(techniqueStack(techniques, "up")).toEqual({ above: [glyph], below: [glyph], inside });
  expect(techniqueStack(techniques, "down")).toEqual({ above: [glyph], below: [], inside });
});

test("a slash staff shows the rhythm of the first voice on its middle line", () => {
  const beats = buildSlashBeats(barOf("h@1:3,2:3 rq q / w"), slashNoteSteps(5));
  expect(beats.map((beat) => beat.heads.map(({ steps, glyph }) => `${steps} ${glyph}`))).toEqual([
    ["4 noteheadSlashWhiteHalf"],
    [],
    ["4 noteheadSlashHorizontalEnds"],
  ]);
});
