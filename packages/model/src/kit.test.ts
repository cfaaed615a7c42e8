import { describe, expect, test } from "vitest";
import {
  buildPads,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  DEFAULT_PRIMARY_DRUM_MIDIS,
  DRUM_FAMILIES,
  defaultArticulationIndexForId,
  drumChoices,
  drumLabel,
  resolveDrumLabel,
  sanitizePrimaryDrumMidis,
} from "./kit.ts";
import type { PercussionArticulation } from "./records/track.ts";

const drum = (outputMidiNumber: number, elementType = "Snare"): PercussionArticulation => ({
  id: outputMidiNumber,
  elementType,
  staffLine: 0,
  outputMidiNumber,
});

describe("the default kit", () => {
  const kit = DEFAULT_PERCUSSION_ARTICULATIONS;

  test("holds every General MIDI drum under its own number, all with a translated name", () => {
    expect(kit.map(({ id }) => id)).toEqual(Array.from({ length: 81 - 35 + 1 }, (_, index) => 35 + index));
    expect(kit.every(({ id, outputMidiNumber }) => id === outputMidiNumber)).toBe(true);
    expect(kit.filter((articulation) => drumLabel(articulation).kind === "raw")).toEqual([]);
    expect(DEFAULT_PRIMARY_DRUM_MIDIS.map(defaultArticulationIndexForId)).not.toContain(-1);
    expect(defaultArticulationIndexForId(34)).toBe(-1);
  });

  test("has no two drums that look the same on the staff or have one name", () => {
    const looks = kit.map(({ staffLine, noteHeadDefault, techniqueSymbol }) =>
      [staffLine, noteHeadDefault, techniqueSymbol].join(),
    );
    expect(new Set(looks).size).toBe(kit.length);
    expect(new Set(kit.map((articulation) => JSON.stringify(drumLabel(articulation)))).size).toBe(kit.length);
  });

  test("offers pads of every family, the primary drums first", () => {
    const groups = buildPads(kit);
    expect(groups.map(({ family }) => family)).toEqual(DRUM_FAMILIES);
    const snares = groups[1]!;
    expect(snares.pads.map((pad) => pad.outputMidiNumber)).toEqual([37, 38]);
    expect(snares.extras.map((pad) => pad.outputMidiNumber)).toEqual([39, 40]);
  });
});

test.each([
  [drum(44, "Charley"), "music.drum.hihatPedal 44"],
  [drum(47, "Charley"), "music.drum.hihat 47"],
  [drum(38, " Snare "), "music.drum.snare 38"],
  [drum(38, "  "), "music.drum.unknown 38"],
  [drum(38, " Bucket "), "Bucket"],
  [drum(38, "constructor"), "constructor"],
])("the name of $elementType $outputMidiNumber", (articulation, name) => {
  const translate = (key: string, { midi }: { midi: number }): string => `${key} ${midi}`;
  expect(resolveDrumLabel(drumLabel(articulation), articulation.outputMidiNumber, translate)).toBe(name);
});

test("pads of an imported kit keep the order of their notes and leave out empty families", () => {
  const groups = buildPads([drum(38), drum(36), drum(38)]);
  expect(groups.map(({ family, pads }) => [family, pads.map((pad) => pad.articulationIndex)])).toEqual([
    ["kick", [1]],
    ["snare", [0, 2]],
  ]);
});

test("a note is offered once, under its first name", () => {
  const choices = drumChoices([drum(38, "Snare"), drum(38, "Claves"), drum(36, "Kick Drum")]);
  expect(choices.map(({ label }) => label)).toEqual([
    { kind: "key", key: "music.drum.snare" },
    { kind: "key", key: "music.drum.kickDrum" },
  ]);
});

test.each([
  [
    [36, 36, 128, 40.5, 38],
    [36, 38],
  ],
  [[], DEFAULT_PRIMARY_DRUM_MIDIS],
  ["36", DEFAULT_PRIMARY_DRUM_MIDIS],
])("stored primary drums %j", (stored, usable) => {
  expect(sanitizePrimaryDrumMidis(stored)).toEqual(usable);
});
