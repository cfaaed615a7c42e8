import fc from "fast-check";
import { graceDurationFor } from "../../edit/grace-steps.ts";
import {
  type Barre,
  BEAMING_MODES,
  type BeatModel,
  type Chord,
  CRESCENDOS,
  DYNAMICS,
  FADES,
  GOLPES,
  GRACE_TYPES,
  type GraceModel,
  type GraceStepModel,
  OTTAVAS,
  PICK_STROKES,
  RASGUEADOS,
  STEM_DIRECTIONS,
  STRUM_DIRECTIONS,
  STRUM_SPEEDS,
  type Strum,
  type Tuplet,
  WAHS,
  WHAMMY_TYPES,
  type Whammy,
  type WhammyPoint,
} from "../../records/beat.ts";
import type { TrackModel } from "../../records/track.ts";
import { NOTE_VALUES } from "../../time/ticks.ts";
import { notesFor, placeOf } from "./notes.ts";
import { ascending, count, no, oneOf, record, some, text, unusual, yes } from "./record.ts";

const whammy = record<Whammy>(
  {
    type: oneOf(WHAMMY_TYPES),
    points: ascending(record<WhammyPoint>({ offset: count(0, 60), value: count(-32, 32) }, {}), "offset"),
  },
  {},
);

export const chord = record<Chord>(
  { name: text },
  {
    firstFret: count(2, 12),
    strings: fc.array(count(-1, 12), { minLength: 4, maxLength: 7 }),
    barreFrets: some(count(1, 12)),
    showName: no,
    showDiagram: no,
    showFingering: no,
  },
);

const techniques = {
  dots: oneOf([1, 2] as const),
  tuplet: record<Tuplet>({ numerator: count(2, 13), denominator: count(2, 12) }, {}),
  dynamics: unusual(DYNAMICS, "f"),
  chosenDynamics: oneOf(DYNAMICS),
  text,
  chord,
  lyrics: fc.array(fc.oneof(text, fc.constant("")), { maxLength: 2 }).map((lines) => [...lines, "la"]),
  strum: record<Strum>({ direction: oneOf(STRUM_DIRECTIONS), speed: oneOf(STRUM_SPEEDS) }, {}),
  pickStroke: oneOf(PICK_STROKES),
  tremoloPicking: oneOf(NOTE_VALUES),
  slap: yes,
  pop: yes,
  tap: yes,
  fade: oneOf(FADES),
  crescendo: oneOf(CRESCENDOS),
  wah: oneOf(WAHS),
  golpe: oneOf(GOLPES),
  rasgueado: oneOf(RASGUEADOS),
  barre: record<Barre>({ fret: count(1, 12) }, { shape: oneOf(["half"] as const) }),
  slashed: yes,
  whammy,
  ottava: oneOf(OTTAVAS),
  deadSlapped: yes,
  showTimer: yes,
  timer: count(0, 5000),
  beamDirection: oneOf(STEM_DIRECTIONS),
  computedBeamDirection: oneOf(STEM_DIRECTIONS),
  beamingMode: oneOf(BEAMING_MODES),
  invertBeamDirection: yes,
};

/** The beats that a track can hold. */
export function beatsFor(track: TrackModel): fc.Arbitrary<BeatModel> {
  const { graceNote, note } = notesFor(track);
  const stem = { computedBeamDirection: oneOf(STEM_DIRECTIONS) };
  const step = record<GraceStepModel>(
    { notes: fc.uniqueArray(graceNote, { selector: placeOf, minLength: 1, maxLength: 3 }) },
    stem,
  );
  const grace = fc
    .tuple(oneOf(GRACE_TYPES), step, fc.array(step, { maxLength: 3 }))
    .map(([type, first, run]): GraceModel => {
      const duration = graceDurationFor(1 + run.length);
      return run.length > 0 ? { type, ...first, duration, run } : { type, ...first, duration };
    });
  return record<Omit<BeatModel, "isRest">>(
    {
      duration: oneOf(NOTE_VALUES),
      notes: fc.uniqueArray(note, { selector: placeOf, maxLength: 4 }),
    },
    { ...techniques, grace },
  ).map(({ chosenDynamics: level, ...beat }) =>
    beat.notes.length > 0 ? beat : { ...beat, isRest: true, ...(level && { chosenDynamics: level }) },
  );
}
