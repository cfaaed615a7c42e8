import {
  CRESCENDOS,
  DYNAMICS,
  FADES,
  GOLPES,
  NOTE_VALUES,
  OTTAVAS,
  PICK_STROKES,
  RASGUEADOS,
  STRUM_DIRECTIONS,
  STRUM_SPEEDS,
  WAHS,
  WHAMMY_TYPES,
} from "@quavrelle/model";
import * as fc from "fast-check";
import {
  changeBarre,
  changeDuration,
  changeStrum,
  cycleDynamics,
  deleteBeat,
  insertBeat,
  insertBeatAfter,
  setBarre,
  setBeatText,
  setChordName,
  setCrescendo,
  setDuration,
  setDynamics,
  setFade,
  setGolpe,
  setLyrics,
  setNoteBeatRhythm,
  setOttava,
  setPickStroke,
  setRasgueado,
  setRest,
  setStrum,
  setTremolo,
  setTuplet,
  setWah,
  setWhammy,
  toggleDot,
  toggleDoubleDot,
  togglePop,
  toggleSlap,
  toggleSlashed,
  toggleTap,
} from "../beats.ts";
import {
  applyInputDots,
  applyInputDuration,
  applyInputStep,
  atInputDuration,
  enterRest,
  enterRestInLength,
  enterTuplet,
  playInputDot,
  playInputDuration,
} from "../input-length.ts";
import { keepTime } from "../keep-time.ts";
import { clearTuplets, startTuplet } from "../tuplets.ts";
import type { CommandSamples } from "./samples.ts";

const value = fc.constantFrom(...NOTE_VALUES);
const dots = fc.constantFrom(0, 1, 2);
const maybe = <Value>(arbitrary: fc.Arbitrary<Value>) => fc.option(arbitrary, { nil: undefined });
const orNull = <Value>(values: readonly Value[]) => fc.constantFrom(null, ...values);
const text = fc.string({ maxLength: 3 });

const whammy = fc.record({
  type: fc.constantFrom(...WHAMMY_TYPES),
  points: fc.array(
    fc.record({ offset: fc.constantFrom(0, 30, 60, 61), value: fc.constantFrom(-33, -32, 0, 4) }),
    { maxLength: 3 },
  ),
});

const strum = { direction: fc.constantFrom(...STRUM_DIRECTIONS), speed: fc.constantFrom(...STRUM_SPEEDS) };

const barre = { fret: fc.constantFrom(0, 2.5, 40, 41), shape: fc.constantFrom("half", "full") };

export const samples = {
  insertBeat: maybe(value).map(insertBeat),
  insertBeatAfter: maybe(value).map(insertBeatAfter),
  deleteBeat: fc.constant(deleteBeat()),
  keepTime: fc.constantFrom("longer", "shorter").map((direction) => keepTime(changeDuration(direction))),
  changeDuration: fc.constantFrom("longer", "shorter").map(changeDuration),
  setDuration: value.map(setDuration),
  toggleDot: fc.constant(toggleDot()),
  toggleDoubleDot: fc.constant(toggleDoubleDot()),
  setTuplet: fc.constantFrom(null, 3, 4, 5, 12).map(setTuplet),
  "setTuplet as it is entered": fc
    .tuple(fc.constantFrom(3, 5), value)
    .map((parameters) => startTuplet(...parameters)),
  applyInputDuration: value.map(applyInputDuration),
  applyInputStep: fc.constantFrom("longer", "shorter").map(applyInputStep),
  applyInputDots: fc.constantFrom(1, 2).map(applyInputDots),
  playInputDuration: value.map(playInputDuration),
  playInputDot: fc.constant(playInputDot()),
  atInputDuration: fc.constantFrom(insertBeat, insertBeatAfter).map(atInputDuration),
  enterRest: fc.constant(enterRest()),
  enterRestInLength: fc.constant(enterRestInLength()),
  enterTuplet: fc.constantFrom(null, 3, 4, 5).map(enterTuplet),
  clearTuplets: fc.constant(clearTuplets()),
  setRest: fc.tuple(value, maybe(dots)).map((length) => setRest(...length)),
  setNoteBeatRhythm: fc
    .record({ duration: value, dots }, { requiredKeys: [] })
    .map((length) => setNoteBeatRhythm(length)),
  setDynamics: fc.constantFrom(...DYNAMICS).map(setDynamics),
  cycleDynamics: fc.constantFrom(1, -1).map(cycleDynamics),
  setPickStroke: orNull(PICK_STROKES).map(setPickStroke),
  setTremolo: orNull(["eighth", "thirtySecond"] as const).map(setTremolo),
  setStrum: fc.option(fc.record(strum)).map(setStrum),
  changeStrum: fc.record(strum, { requiredKeys: [] }).map(changeStrum),
  setBarre: fc.option(fc.record(barre)).map(setBarre),
  changeBarre: fc.record(barre, { requiredKeys: [] }).map(changeBarre),
  setWhammy: fc.option(whammy).map(setWhammy),
  setOttava: orNull(OTTAVAS).map(setOttava),
  setFade: orNull(FADES).map(setFade),
  setCrescendo: orNull(CRESCENDOS).map(setCrescendo),
  setWah: orNull(WAHS).map(setWah),
  setGolpe: orNull(GOLPES).map(setGolpe),
  setRasgueado: orNull(RASGUEADOS).map(setRasgueado),
  toggleSlap: fc.constant(toggleSlap()),
  togglePop: fc.constant(togglePop()),
  toggleTap: fc.constant(toggleTap()),
  toggleSlashed: fc.constant(toggleSlashed()),
  setBeatText: text.map(setBeatText),
  setLyrics: fc.option(fc.array(text, { maxLength: 2 })).map(setLyrics),
  setChordName: text.map(setChordName),
} satisfies CommandSamples;
