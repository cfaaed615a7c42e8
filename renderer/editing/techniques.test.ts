import type { EditCommand, Selection, Whammy } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import {
  cycleDynamics,
  setBarre,
  setBeatText,
  setChordName,
  setCrescendo,
  setDynamics,
  setLyrics,
  setTremolo,
  setWhammy,
  toggleSlap,
  whammyEditorTarget,
} from "./beats.ts";
import { cursor, edited, range } from "./testing/edited.ts";

test.each<[string, string, Selection, EditCommand, string | null]>([
  ["forte is how it starts", "q", cursor(0), setDynamics("f"), null],
  ["forte again", "q+dynamics=pp q", range(0, 1), setDynamics("f"), "q q"],
  ["each a level louder", "q q+dynamics=mf", range(0, 1), cycleDynamics(1), "q+dynamics=ff q"],
  ["each a level softer", "q+dynamics=ff q", range(0, 1), cycleDynamics(-1), "q q+dynamics=mf"],
  ["nothing is softer", "q+dynamics=ppp", cursor(0), cycleDynamics(-1), null],
  ["slap for all", "q+slap q", range(0, 1), toggleSlap(), "q+slap q+slap"],
  ["slap for none", "q+slap q+slap", range(0, 1), toggleSlap(), "q q"],
  ["a hairpin goes", "q+crescendo=crescendo q", range(0, 1), setCrescendo(null), "q q"],
  ["tremolo", "q q", range(0, 1), setTremolo("eighth"), "q+tremoloPicking=eighth q+tremoloPicking=eighth"],
  ["no tremolo from beyond the last beat", "q q", range(0, 5), setTremolo("eighth"), null],
  ["text without its blanks", "q q", range(0, 1), setBeatText(" loud "), "q q+text=loud"],
  ["blank text is none", "q", cursor(0), setBeatText("   "), null],
])("%s", (_, before, selection, command, after) =>
  expect(edited(before, selection, command)?.model ?? null).toStrictEqual(after && song(after)),
);

/** What the command makes of a beat with these fields: its new fields, or null when it does not apply. */
function beatAfter(fields: Readonly<Record<string, unknown>>, command: EditCommand) {
  const path = "tracks[0].bars[0].voices[0].beats[0]";
  const entries = Object.entries(fields).map(([name, value]) => [`${path}.${name}`, value]);
  const model = withFields(song("q"), Object.fromEntries(entries));
  return command({ model, selection: cursor(0) })?.model.tracks[0]?.bars[0]?.voices[0]?.beats[0] ?? null;
}

const diagram = { name: "Am", strings: [0, 1, 2, 2, 0, -1] };
const whammy = (...points: readonly (readonly [number, number])[]): Whammy => ({
  type: "custom",
  points: points.map(([offset, value]) => ({ offset, value })),
});

test.each<[string, Readonly<Record<string, unknown>>, EditCommand, object | null]>([
  [
    "a renamed chord keeps its diagram",
    { chord: diagram },
    setChordName(" C "),
    { chord: { ...diagram, name: "C" } },
  ],
  ["a chord of a name", {}, setChordName("C"), { chord: { name: "C" } }],
  ["the same name", { chord: diagram }, setChordName("Am "), null],
  ["lyrics", {}, setLyrics(["", "la"]), { lyrics: ["", "la"] }],
  ["the same lyrics", { lyrics: ["la"] }, setLyrics(["la"]), null],
  ["a full barre has no shape", {}, setBarre({ fret: 40, shape: "full" }), { barre: { fret: 40 } }],
  [
    "a half one from a full one",
    { barre: { fret: 2 } },
    setBarre({ fret: 2, shape: "half" }),
    { barre: { fret: 2, shape: "half" } },
  ],
  ["no barre beyond the neck", {}, setBarre({ fret: 41 }), null],
  ["no barre between frets", {}, setBarre({ fret: 2.5 }), null],
  ["the whammy bar's end", {}, setWhammy(whammy([60, -32])), { whammy: whammy([60, -32]) }],
  ["not back in time", {}, setWhammy(whammy([0, 0], [30, 4], [20, 0])), null],
  ["not beyond the beat", {}, setWhammy(whammy([61, 0])), null],
  ["not beyond its reach", {}, setWhammy(whammy([0, 33])), null],
  ["not without points", {}, setWhammy(whammy()), null],
  ["the same curve", { whammy: whammy([0, 4]) }, setWhammy(whammy([0, 4])), null],
])("%s", (_, fields, command, changed) =>
  expect(beatAfter(fields, command)).toEqual(changed && expect.objectContaining(changed)),
);

test.each([
  ["chord", { chord: diagram }, setChordName(" ")],
  ["lyrics", { lyrics: ["la"] }, setLyrics(["", ""])],
  ["whammy", { isRest: true, notes: [], whammy: whammy([0, 4]) }, setWhammy(null)],
])("no %s any more", (field, fields, command) =>
  expect(beatAfter(fields, command)).not.toHaveProperty(field),
);

test("rests are not whammied, and each beat has a curve of its own", () => {
  const result = edited("q rq q", range(0, 2), setWhammy(whammy([0, 4])));
  const [first, rest, last] = result!.model.tracks[0]!.bars[0]!.voices[0]!.beats;
  expect(rest).not.toHaveProperty("whammy");
  expect(last?.whammy).toEqual(first?.whammy);
  expect(last?.whammy).not.toBe(first?.whammy);
});

test("the whammy bar editor edits the beat under the cursor, unless it is a rest", () => {
  const model = song("q rq");
  expect(whammyEditorTarget(model, cursor(0))).toBe(model.tracks[0]?.bars[0]?.voices[0]?.beats[0]);
  expect(whammyEditorTarget(model, cursor(1))).toBeNull();
  expect(whammyEditorTarget(model, { anchor: at(3), focus: at(3) })).toBeNull();
});
