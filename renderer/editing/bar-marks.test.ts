import type { EditCommand, MasterBarModel, SustainPedal } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import {
  addSustainPedal,
  addTempoChange,
  cycleFermata,
  removeSustainPedal,
  removeTempoChange,
  setAlternateEndings,
  setFermata,
  setRepeatEnd,
  setSustainPedals,
  toggleDirection,
  toggleRepeatEnd,
  toggleTempoChangeLinear,
} from "./bar-marks.ts";
import { setBarLine, setKeySignature, setSection, setTimeSignature, toggleFreeTime } from "./bars.ts";
import { edited } from "./testing/edited.ts";

/** The second of two bars, cursor on its third quarter, after the commands; null when the last did nothing. */
function masterBarAfter(before: MasterBarModel, commands: readonly EditCommand[]): MasterBarModel | null {
  const plain = song("3/4 h. | q q q");
  const model = { ...plain, masterBars: [plain.masterBars[0]!, before] };
  return edited(model, at(1, 2), ...commands)?.model.masterBars[1] ?? null;
}

const tempo = (position: number, bpm: number) => ({ position, bpm });

test.each<[string, MasterBarModel, EditCommand[], MasterBarModel | null]>([
  [
    "an inherited time signature can be written out",
    {},
    [setTimeSignature({ numerator: 3, denominator: 4 })],
    { timeSignature: { numerator: 3, denominator: 4 } },
  ],
  ["thirds do not exist", {}, [setTimeSignature({ numerator: 4, denominator: 3 })], null],
  ["eight sharps do not exist", {}, [setKeySignature({ accidentals: 8, mode: "major" })], null],
  ["a repeat is played twice at first", {}, [toggleRepeatEnd()], { repeatEnd: { count: 2 } }],
  ["a repeat goes whatever its count", { repeatEnd: { count: 5 } }, [toggleRepeatEnd()], {}],
  ["100 times at most", {}, [setRepeatEnd(100), setRepeatEnd(101)], null],
  ["not zero times", {}, [setRepeatEnd(0)], null],
  ["endings are sorted, each once", {}, [setAlternateEndings([3, 1, 3])], { alternateEndings: [1, 3] }],
  ["no ninth ending", {}, [setAlternateEndings([1, 9])], null],
  ["no endings", { alternateEndings: [1] }, [setAlternateEndings([])], {}],
  ["a section without a letter", {}, [setSection("Intro", "")], { section: { text: "Intro" } }],
  ["the same section", { section: { text: "Intro" } }, [setSection("Intro")], null],
  ["a section with a letter only", {}, [setSection("", "A")], { section: { text: "", marker: "A" } }],
  ["neither name nor letter", { section: { text: "Intro" } }, [setSection("")], {}],
  [
    "directions keep their order",
    {},
    [toggleDirection("coda"), toggleDirection("fine")],
    { directions: ["fine", "coda"] },
  ],
  ["the last direction", { directions: ["coda"] }, [toggleDirection("coda")], {}],
  [
    "tempo changes are sorted, the newer one later",
    { tempoChanges: [tempo(0.5, 90), tempo(1, 100)] },
    [addTempoChange(60, 0.5), addTempoChange(70, 0)],
    { tempoChanges: [tempo(0, 70), tempo(0.5, 90), tempo(0.5, 60), tempo(1, 100)] },
  ],
  ["no tempo 0", {}, [addTempoChange(0, 0.5)], null],
  ["no tempo after the bar", {}, [addTempoChange(90, 1.01)], null],
  ["the last tempo change", { tempoChanges: [tempo(0, 90)] }, [removeTempoChange(0)], {}],
  ["a tempo change that is not there", { tempoChanges: [tempo(0, 90)] }, [removeTempoChange(1)], null],
  [
    "a gliding tempo",
    { tempoChanges: [tempo(0, 90)] },
    [toggleTempoChangeLinear(0)],
    { tempoChanges: [{ ...tempo(0, 90), isLinear: true }] },
  ],
  [
    "a bar line replaces the double bar",
    { isDoubleBar: true },
    [setBarLine("right", "heavy")],
    { barLineRight: "heavy" },
  ],
  [
    "but not on the left",
    { isDoubleBar: true },
    [setBarLine("left", "heavy")],
    { isDoubleBar: true, barLineLeft: "heavy" },
  ],
  ["the automatic bar line, as before", { isDoubleBar: true }, [setBarLine("right", null)], null],
  ["a flag on and off", {}, [toggleFreeTime(), toggleFreeTime()], {}],
  [
    "fermatas stand where the beat starts",
    {
      fermata: [
        { offset: 2880, type: "short" },
        { offset: 0, type: "long" },
      ],
    },
    [setFermata("medium")],
    {
      fermata: [
        { offset: 0, type: "long" },
        { offset: 1920, type: "medium" },
        { offset: 2880, type: "short" },
      ],
    },
  ],
  [
    "a fermata grows",
    {},
    [cycleFermata(), cycleFermata(), cycleFermata()],
    { fermata: [{ offset: 1920, type: "long" }] },
  ],
  ["and ends", {}, [cycleFermata(), cycleFermata(), cycleFermata(), cycleFermata()], {}],
  ["no fermata to remove", { fermata: [{ offset: 0, type: "long" }] }, [setFermata(null)], null],
])("%s", (_, before, commands, after) => expect(masterBarAfter(before, commands)).toStrictEqual(after));

test("behind the last beat there is none to hold", () =>
  expect(edited("h q", at(0, 2), cycleFermata())).toBeNull());

const down = (position: number): SustainPedal => ({ position, type: "down" });
const up = (position: number): SustainPedal => ({ position, type: "up" });

/** The pedal is down when the third of four bars begins. */
const pedalled = withFields(song("w | w | w | w"), { "tracks[0].bars[0].sustainPedals": [down(0.5)] });

test.each([
  ["marks are sorted", 2, [down(0.8), up(0.2)], [up(0.2), down(0.8)]],
  ["no second press", 2, [down(0)], null],
  ["no other types", 2, [{ position: 0, type: "half" }], null],
  ["none after the bar", 2, [up(1.5)], null],
  ["all marks removed", 0, [], undefined],
  ["none to remove", 1, [], null],
  ["the same marks", 0, [down(0.5)], null],
  ["a bar that is not there", 4, [up(0)], null],
])("pedal marks: %s", (_, barIndex, marks, stored) => {
  const result = edited(pedalled, at(0), setSustainPedals(0, barIndex, marks as SustainPedal[]));
  expect(result ? result.model.tracks[0]?.bars[barIndex]?.sustainPedals : null).toEqual(stored);
});

test.each<[string, SustainPedal[][], EditCommand, SustainPedal[][] | null]>([
  ["a press in an empty bar", [[], []], addSustainPedal(0, 0), [[down(0)], []]],
  ["its release in the next", [[down(0)], []], addSustainPedal(0, 1), [[down(0)], [up(1)]]],
  [
    "a pair before others",
    [[], [down(0), up(1)]],
    addSustainPedal(0, 0),
    [
      [down(0), up(1)],
      [down(0), up(1)],
    ],
  ],
  [
    "a change while it is down",
    [[down(0)], [up(1)]],
    addSustainPedal(0, 0),
    [[down(0), up(0.5), down(0.5)], [up(1)]],
  ],
  ["the last mark goes alone", [[down(0)], [up(1)]], removeSustainPedal(0, 1, 0), [[down(0)], []]],
  [
    "a press takes its release along",
    [[down(0)], [up(0.5), down(0.5)]],
    removeSustainPedal(0, 0, 0),
    [[], [down(0.5)]],
  ],
  [
    "a release takes its press along",
    [[down(0)], [up(0.5), down(0.5)]],
    removeSustainPedal(0, 1, 0),
    [[], [down(0.5)]],
  ],
  ["no mark to remove", [[down(0)], []], removeSustainPedal(0, 1, 0), null],
])("pedal marks come and go in pairs where others follow: %s", (_, before, command, after) => {
  const withMarks = (bars: SustainPedal[][]) =>
    withFields(
      song("w | w"),
      Object.fromEntries(
        bars.flatMap((marks, index) =>
          marks.length > 0 ? [[`tracks[0].bars[${index}].sustainPedals`, marks]] : [],
        ),
      ),
    );
  expect(edited(withMarks(before), at(0), command)?.model ?? null).toStrictEqual(after && withMarks(after));
});
