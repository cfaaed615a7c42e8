import {
  type Accent,
  compact,
  type EditCommand,
  type Fingering,
  type HarmonicType,
  isIntegerInRange,
  MAX_FRET,
  type NoteModel,
  type Ornament,
  type Slide,
  type SlideOut,
  type Trill,
  updateNote,
  type Vibrato,
} from "@quavrelle/model";
import {
  applyToNotes,
  collectPitchTargets,
  collectStringNoteTargets,
  collectTargetNotes,
  editResult,
  setOnNotes,
  toggleOnNotes,
  withField,
} from "../steps/index.ts";

/*
 * How the selected notes are played. Null removes a technique. The cycles go on from the first note's and
 * give the next one to all.
 */

export const setVibrato =
  (kind: Vibrato | null): EditCommand =>
  (state) =>
    setOnNotes(state, collectPitchTargets(state), "vibrato", kind, "command.vibrato");

export const toggleVibrato =
  (kind: Vibrato): EditCommand =>
  (state) =>
    toggleOnNotes(state, collectPitchTargets(state), "vibrato", kind, "command.vibrato");

export const setAccent =
  (kind: Accent | null): EditCommand =>
  (state) =>
    setOnNotes(state, collectTargetNotes(state), "accent", kind, "command.accent");

export const toggleAccent =
  (kind: Accent): EditCommand =>
  (state) =>
    toggleOnNotes(state, collectTargetNotes(state), "accent", kind, "command.accent");

/** A harmonic of the same type stays as it is, with what a file said about its fret. */
export const setHarmonic =
  (type: HarmonicType | null): EditCommand =>
  (state) =>
    applyToNotes(state, collectStringNoteTargets(state), "command.harmonic", (note) =>
      note.harmonic?.type === type ? note : withField(note, "harmonic", type && { type }),
    );

const HARMONIC_CYCLE = ["natural", "artificial", "pinch", "tap", "semi"] as const;

export const cycleHarmonic = (): EditCommand => (state) => {
  const present = collectStringNoteTargets(state)[0]?.harmonic?.type;
  return setHarmonic(nextInCycle<HarmonicType>(HARMONIC_CYCLE, present))(state);
};

export const setOrnament =
  (ornament: Ornament | null): EditCommand =>
  (state) =>
    setOnNotes(state, collectTargetNotes(state), "ornament", ornament, "command.ornament");

const ORNAMENT_CYCLE = ["invertedTurn", "turn", "upperMordent", "lowerMordent"] as const;

export const cycleOrnament = (): EditCommand => (state) =>
  setOrnament(nextInCycle<Ornament>(ORNAMENT_CYCLE, collectTargetNotes(state)[0]?.ornament))(state);

/** From nothing to the first value, from the last or one outside the cycle to nothing. */
function nextInCycle<Value>(cycle: readonly Value[], present: Value | undefined): Value | null {
  if (present === undefined) return cycle[0] ?? null;
  const index = cycle.indexOf(present);
  return index < 0 ? null : (cycle[index + 1] ?? null);
}

export const setTrill =
  (trill: Trill | null): EditCommand =>
  (state) => {
    if (trill && !isIntegerInRange(trill.fret, 0, MAX_FRET)) return null;
    return applyToNotes(state, collectStringNoteTargets(state), "command.trill", (note) =>
      withField(note, "trill", trill && { fret: trill.fret, speed: trill.speed }),
    );
  };

/** How the notes slide away. A slide into the note stays. */
export const setSlideOut =
  (out: SlideOut | null): EditCommand =>
  (state) =>
    applyToNotes(state, collectStringNoteTargets(state), "command.slide", (note) => withSlideOut(note, out));

/** From "shift" to "legato" to none; any other slide becomes "shift". */
export const nextSlideOut = (present: SlideOut | undefined): SlideOut | null => {
  if (present === "shift") return "legato";
  return present === "legato" ? null : "shift";
};

export const cycleSlide = (): EditCommand => (state) =>
  setSlideOut(nextSlideOut(collectStringNoteTargets(state)[0]?.slide?.out))(state);

export function withSlideOut(note: NoteModel, out: SlideOut | null): NoteModel {
  const slide = compact<Slide>({ ...note.slide, out: out ?? undefined });
  return withField(note, "slide", slide.out || slide.in ? slide : null);
}

/** The fingers for the note on the cursor's string, whatever the selection covers. */
export const setFingering =
  (fingering: Fingering | null): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const { left, right } = fingering ?? {};
    const stored = left || right ? compact<Fingering>({ left, right }) : null;
    const model = updateNote(state.model, focus, focus.string, (note) =>
      withField(note, "fingering", stored),
    );
    return editResult(state, model, "command.fingering");
  };
