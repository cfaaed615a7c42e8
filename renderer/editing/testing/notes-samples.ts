import {
  ACCENTS,
  BEND_TYPES,
  type EditCommand,
  FINGERS,
  GRACE_TYPES,
  HARMONIC_TYPES,
  NOTE_VALUES,
  ORNAMENTS,
  SLIDE_OUTS,
  VIBRATOS,
} from "@quavrelle/model";
import * as fc from "fast-check";
import {
  addGrace,
  convertBeatToGrace,
  convertGraceToBeat,
  deleteGrace,
  removeGrace,
  setGraceArticulation,
  setGraceBend,
  setGraceDead,
  setGraceFret,
  setGracePitch,
  setGraceTransition,
  setGraceType,
  toggleGrace,
} from "../grace-notes.ts";
import { enterFret, inInputLength } from "../input-length.ts";
import {
  addPercussionNote,
  addPitchedNote,
  deleteNote,
  deleteNoteAt,
  setFret,
  setNoteArticulation,
  setNotePitch,
} from "../notes.ts";
import {
  changeTrill,
  cycleHarmonic,
  cycleOrnament,
  cycleSlide,
  NOTE_FLAGS,
  type NoteFlag,
  setAccent,
  setBend,
  setChordAccent,
  setFingering,
  setHarmonic,
  setNoteFlagEffect,
  setOrnament,
  setSlideOut,
  setTrill,
  setVibrato,
  toggleAccent,
  toggleDead,
  toggleFlag,
  toggleGhost,
  toggleHammerPull,
  toggleLetRing,
  togglePalmMute,
  toggleStaccato,
  toggleTapping,
  toggleVibrato,
} from "../techniques.ts";
import { toggleTie } from "../ties.ts";
import type { CommandSamples } from "./samples.ts";

const fret = fc.constantFrom(-1, 0, 7, 12, 40, 41);
const value = fc.constantFrom(...NOTE_VALUES);
const pitch = fc.tuple(fc.integer({ min: 3, max: 11 }), fc.integer({ min: -1, max: 12 }));
const drum = fc.integer({ min: -1, max: 4 });
const noteIndex = fc.nat(2);
const flag = fc.constantFrom(...(Object.keys(NOTE_FLAGS) as NoteFlag[]));
const orNull = <Value>(values: readonly Value[]) => fc.constantFrom(null, ...values);

const bend = fc.option(
  fc.record({
    type: fc.constantFrom(...BEND_TYPES),
    points: fc.array(
      fc.record({ offset: fc.constantFrom(0, 30, 60, 61), quarterTones: fc.constantFrom(-1, 0, 4, 12) }),
      { maxLength: 3 },
    ),
  }),
);

/** A command for a note of the beat under the cursor. */
const atFocus =
  (create: (focus: Parameters<EditCommand>[0]["selection"]["focus"]) => EditCommand): EditCommand =>
  (state) =>
    create(state.selection.focus)(state);

export const samples = {
  setFret: fret.map((number) => setFret(number)),
  "setFret with a length": fc
    .tuple(fret, value, fc.constantFrom(0, 1, 2))
    .map((parameters) => setFret(...parameters)),
  enterFret: fc
    .tuple(fret, fc.record({ duration: value, dots: fc.constantFrom(0, 1, 2) }, { requiredKeys: [] }))
    .map((parameters) => enterFret(...parameters)),
  inInputLength: pitch.map((key) => inInputLength((place) => addPitchedNote(place, ...key))),
  addPercussionNote: drum.map((index) => atFocus((focus) => addPercussionNote(focus, index))),
  addPitchedNote: pitch.map((key) => atFocus((focus) => addPitchedNote(focus, ...key))),
  setNoteArticulation: fc
    .tuple(noteIndex, drum)
    .map((parameters) => atFocus((focus) => setNoteArticulation(focus, ...parameters))),
  setNotePitch: fc
    .tuple(noteIndex, pitch)
    .map(([index, key]) => atFocus((focus) => setNotePitch(focus, index, ...key))),
  deleteNote: fc.constant(deleteNote()),
  deleteNoteAt: noteIndex.map((index) => atFocus((focus) => deleteNoteAt(focus, index))),

  toggleFlag: flag.map(toggleFlag),
  toggleTie: fc.constant(toggleTie()),
  toggleHammerPull: fc.constant(toggleHammerPull()),
  togglePalmMute: fc.constant(togglePalmMute()),
  toggleLetRing: fc.constant(toggleLetRing()),
  toggleDead: fc.constant(toggleDead()),
  toggleGhost: fc.constant(toggleGhost()),
  toggleStaccato: fc.constant(toggleStaccato()),
  toggleTapping: fc.constant(toggleTapping()),
  setNoteFlagEffect: fc.tuple(flag, fc.boolean()).map((parameters) => setNoteFlagEffect(...parameters)),
  setVibrato: orNull(VIBRATOS).map(setVibrato),
  toggleVibrato: fc.constantFrom(...VIBRATOS).map(toggleVibrato),
  setAccent: orNull(ACCENTS).map(setAccent),
  setChordAccent: orNull(ACCENTS).map(setChordAccent),
  toggleAccent: fc.constantFrom(...ACCENTS).map(toggleAccent),
  setHarmonic: orNull(HARMONIC_TYPES).map(setHarmonic),
  cycleHarmonic: fc.constant(cycleHarmonic()),
  setOrnament: orNull(ORNAMENTS).map(setOrnament),
  cycleOrnament: fc.constant(cycleOrnament()),
  setTrill: fc.option(fc.record({ fret, speed: value })).map(setTrill),
  changeTrill: fc.record({ fret, speed: value }, { requiredKeys: [] }).map(changeTrill),
  setSlideOut: orNull(SLIDE_OUTS).map(setSlideOut),
  cycleSlide: fc.constant(cycleSlide()),
  setBend: bend.map(setBend),
  setFingering: fc
    .option(
      fc.record(
        { left: fc.constantFrom(...FINGERS), right: fc.constantFrom(...FINGERS) },
        { requiredKeys: [] },
      ),
    )
    .map(setFingering),

  addGrace: fret.map(addGrace),
  removeGrace: fc.constant(removeGrace()),
  deleteGrace: fc.constant(deleteGrace()),
  setGraceType: fc.constantFrom(...GRACE_TYPES).map(setGraceType),
  setGraceFret: fret.map(setGraceFret),
  setGraceTransition: fc.constantFrom("none", "hammer", "legato", "shift").map(setGraceTransition),
  setGraceDead: fc.boolean().map(setGraceDead),
  setGraceBend: bend.map(setGraceBend),
  setGracePitch: pitch.map((key) => setGracePitch(...key)),
  setGraceArticulation: drum.map(setGraceArticulation),
  convertBeatToGrace: fc.constant(convertBeatToGrace()),
  convertGraceToBeat: fc.constant(convertGraceToBeat()),
  toggleGrace: fc.constant(toggleGrace()),
} satisfies CommandSamples;
