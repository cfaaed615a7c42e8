import {
  type Accent,
  type Bend,
  beatsInRange,
  type CursorPosition,
  collapseTo,
  compact,
  type EditCommand,
  type EditState,
  type Fingering,
  getBeat,
  type HarmonicType,
  isBendCurve,
  isCollapsed,
  isIntegerInRange,
  isPercussionNote,
  leadsToNext,
  MAX_FRET,
  type NoteModel,
  type Ornament,
  type Selection,
  type Slide,
  type SlideOut,
  type SongModel,
  type StringGraceNoteModel,
  type StringNoteModel,
  type Trill,
  updateNote,
  type Vibrato,
  withField,
} from "@quavrelle/model";
import { setGraceTransition } from "./grace-notes.ts";
import { stringNoteAtCursor } from "./notes-that-fit.ts";
import {
  applyToNotes,
  asSetting,
  type CurveTarget,
  collectPitchTargets,
  collectStringNoteTargets,
  collectTargetNotes,
  copyOfCurve,
  curveTarget,
  type EditLabel,
  editResult,
  nextSeenBeat,
  setOnNotes,
  toggleOnNotes,
} from "./steps.ts";
import { setTie, toggleTie } from "./ties.ts";

/*
 * How the selected notes are played. Null removes a technique. The cycles go on from the first note's and
 * give the next one to all.
 */

/** Takes the technique from the selected notes when all have it; else gives it to those that lack it. */
export const toggleFlag = (flag: NoteFlag): EditCommand => {
  if (flag === "tie") return toggleTie();
  if (flag === "hammerPull") return toggleHammerPull();
  const { field, label, targets } = NOTE_FLAGS[flag];
  if (field === "isPalmMute" || field === "isStaccato") return toggleOnChord(field, true, label);
  return (state) => toggleOnNotes(state, targets(state), field, true, label);
};

/** Gives the technique to all selected notes, or takes it from them, whatever they had. */
export const setNoteFlagEffect = (flag: NoteFlag, on: boolean): EditCommand => {
  if (flag === "tie") return setTie(on);
  const { field, label, targets } = NOTE_FLAGS[flag];
  return (state) => setOnNotes(state, targets(state), field, on || null, label);
};

/** The techniques that a note has or has not, in the order in which they are offered. */
export const NOTE_FLAGS = {
  tie: { field: "tiedToPrevious", label: "command.tie", targets: collectTargetNotes },
  hammerPull: {
    field: "hammerPullToNext",
    label: "command.hammerPull",
    targets: collectStringNoteTargets,
  },
  palmMute: { field: "isPalmMute", label: "command.palmMute", targets: collectTargetNotes },
  letRing: { field: "isLetRing", label: "command.letRing", targets: collectTargetNotes },
  dead: { field: "isDead", label: "command.dead", targets: collectTargetNotes },
  ghost: { field: "isGhost", label: "command.ghost", targets: collectTargetNotes },
  staccato: { field: "isStaccato", label: "command.staccato", targets: collectTargetNotes },
  tapping: { field: "isTapping", label: "command.tapping", targets: collectTargetNotes },
} as const satisfies Readonly<Record<string, FlagRow>>;

export type NoteFlag = keyof typeof NOTE_FLAGS;

interface FlagRow {
  readonly field: keyof NoteModel;
  readonly label: EditLabel;
  readonly targets: (state: EditState) => readonly NoteModel[];
}

/**
 * Hammers or pulls from each selected note to the next, or from none when all those lead on. A single chord leads to what
 * follows it, and a grace note to the next one or its beat.
 */
export const toggleHammerPull = (): EditCommand =>
  atEndOfSound((state) => {
    const isOn = leadingNotes(state).every((note) => note.hammerPullToNext);
    if (state.selection.focus.isGrace) return setGraceTransition(isOn ? "none" : "hammer")(state);
    return isOn
      ? setNoteFlagEffect("hammerPull", false)(state)
      : setOnNotes(state, notesThatLead(state), "hammerPullToNext", true, "command.hammerPull");
  });

/** The command for what leads on from the note under the cursor: that does the last of the notes that are tied to it. */
const atEndOfSound =
  (command: EditCommand): EditCommand =>
  (state) => {
    const { selection } = state;
    const result = command({ ...state, selection: endOfSound(state) });
    const deed = result?.deed && { ...result.deed, leaves: selection };
    return result && { ...result, selection, ...(deed && { deed }) };
  };

/** The cursor at the last note that is tied to the one there, or at one before that leads on already. */
function endOfSound({ model, selection }: EditState): Selection {
  const { focus } = selection;
  const noteAt = (place: CursorPosition | undefined) =>
    place && getBeat(model, place)?.notes.find((note) => note.string === focus.string);
  const own = noteAt(focus);
  const isOnNote = own && isCollapsed(selection) && !focus.isGrace;
  if (!isOnNote || own.hammerPullToNext || own.slide?.out) return selection;
  const next = nextSeenBeat(model, focus);
  return next && noteAt(next)?.tiedToPrevious
    ? endOfSound({ model, selection: collapseTo(next) })
    : selection;
}

/** The selected notes on strings that can lead on to another, or the grace note under the cursor. */
export function leadingNotes(state: EditState): readonly (StringNoteModel | StringGraceNoteModel)[] {
  const { model, selection } = state;
  const graceNote = selection.focus.isGrace ? stringNoteAtCursor(model, selection) : null;
  return graceNote ? [graceNote] : notesThatLead({ model, selection: endOfSound(state) });
}

/** In a range those that are followed by a note on their string that is struck: none leads out of it. */
function notesThatLead(state: EditState): readonly StringNoteModel[] {
  const { model, selection } = state;
  const notes = collectStringNoteTargets(state);
  const beats = beatsInRange(model, selection).map((address) => getBeat(model, address)!);
  if (beats.length < 2) return notes;
  const isLeading = new Set(
    beats.flatMap((beat, index) =>
      beat.notes.filter(({ string }) =>
        beats[index + 1]?.notes.some((next) => next.string === string && !next.tiedToPrevious),
      ),
    ),
  );
  return notes.filter((note) => isLeading.has(note));
}

export const togglePalmMute = () => toggleFlag("palmMute");

export const toggleLetRing = () => toggleFlag("letRing");

export const toggleDead = () => toggleFlag("dead");

export const toggleGhost = () => toggleFlag("ghost");

export const toggleStaccato = () => toggleFlag("staccato");

export const toggleTapping = () => toggleFlag("tapping");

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

/*
 * Palm mute, staccato and accents are drawn once for a chord, and one hand plays it: where the cursor is merely on one of its
 * notes, they are for all that are struck, and on as soon as one has them.
 */

const CHORD_MARKS = ["isPalmMute", "isStaccato", "accent"] as const;

type ChordMark = (typeof CHORD_MARKS)[number];

/** What a further note gets of them: those that all struck notes of the chord have. */
export function marksOfChord(chord: readonly NoteModel[]): Partial<Pick<NoteModel, ChordMark>> {
  const [first, ...others] = chord.filter((note) => !note.tiedToPrevious);
  if (!first || isPercussionNote(first)) return {};
  const marks = CHORD_MARKS.filter((mark) => others.every((note) => note[mark] === first[mark]));
  return compact<Pick<NoteModel, ChordMark>>(Object.fromEntries(marks.map((mark) => [mark, first[mark]])));
}

/** The chord whose marks those are. Null for a selection, without a note, and for drums, as each is struck for itself. */
export function chordAtCursor(state: EditState): readonly NoteModel[] | null {
  const notes = isCollapsed(state.selection) ? collectTargetNotes(state) : [];
  const isChord = notes.length > 0 && !notes.some(isPercussionNote);
  return isChord ? getBeat(state.model, state.selection.focus)!.notes : null;
}

/** All notes where none is struck: what sounds on can be stopped early, too. */
function struckNotes(chord: readonly NoteModel[]): readonly NoteModel[] {
  const struck = chord.filter((note) => !note.tiedToPrevious);
  return struck.length > 0 ? struck : chord;
}

const toggleOnChord =
  <Mark extends ChordMark>(mark: Mark, value: NonNullable<NoteModel[Mark]>, label: EditLabel): EditCommand =>
  (state) => {
    const chord = chordAtCursor(state);
    if (!chord) return toggleOnNotes(state, collectTargetNotes(state), mark, value, label);
    const isOn = chord.some((note) => note[mark] === value);
    return toggleOnNotes(state, isOn ? chord : struckNotes(chord), mark, value, label, isOn);
  };

export const toggleAccent = (kind: Accent): EditCommand => toggleOnChord("accent", kind, "command.accent");

export const setChordAccent =
  (kind: Accent | null): EditCommand =>
  (state) => {
    const chord = chordAtCursor(state);
    if (!chord) return setAccent(kind)(state);
    return setOnNotes(state, kind ? struckNotes(chord) : chord, "accent", kind, "command.accent");
  };

/** Bends every note but drums. Null removes the bends; one without points is a bend too. */
export const setBend =
  (bend: Bend | null): EditCommand =>
  (state) => {
    if (bend && !isBendCurve(bend)) return null;
    const targets = collectPitchTargets(state);
    const result = applyToNotes(state, targets, "command.bend", (note) =>
      withField(note, "bend", bend && copyOfCurve(bend)),
    );
    const were = targets.map((note) => note.bend);
    return asSetting(state, result, "bend", bend, were);
  };

/** What the bend editor edits: the notes that `setBend` would change, or a grace note. Null off string tracks. */
export function bendEditorTarget(model: SongModel, selection: Selection): CurveTarget<Bend> | null {
  const graceNote = selection.focus.isGrace ? stringNoteAtCursor(model, selection) : null;
  const notes = graceNote ? [graceNote] : collectStringNoteTargets({ model, selection });
  return curveTarget(notes.map((note) => note.bend));
}

/** Another fret or speed for the trills of the selected notes; those without one get none. */
export const changeTrill =
  (change: Partial<Trill>): EditCommand =>
  (state) =>
    applyToNotes(state, collectStringNoteTargets(state), "command.trill", (note) =>
      note.trill ? withField(note, "trill", { ...note.trill, ...change }) : note,
    );

export const setTrill =
  (trill: Trill | null): EditCommand =>
  (state) => {
    if (trill && !isIntegerInRange(trill.fret, 0, MAX_FRET)) return null;
    return applyToNotes(state, collectStringNoteTargets(state), "command.trill", (note) =>
      withField(note, "trill", trill && { fret: trill.fret, speed: trill.speed }),
    );
  };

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

/**
 * How the notes slide away. A slide into the note stays; one to the next note leads out of no range. A grace note can only
 * slide to the next one or to its beat.
 */
export const setSlideOut = (out: SlideOut | null): EditCommand =>
  atEndOfSound((state) => {
    const toNext = out && leadsToNext(out) ? out : null;
    if (state.selection.focus.isGrace) return setGraceTransition(toNext ?? "none")(state);
    const targets = toNext ? notesThatLead(state) : collectStringNoteTargets(state);
    return applyToNotes(state, targets, "command.slide", (note) => withSlideOut(note, out));
  });

export function withSlideOut(note: NoteModel, out: SlideOut | null): NoteModel {
  const slide = compact<Slide>({ ...note.slide, out: out ?? undefined });
  return withField(note, "slide", slide.out || slide.in ? slide : null);
}

export const cycleSlide = (): EditCommand => (state) =>
  setSlideOut(nextSlideOut(leadingNotes(state)[0]?.slide?.out))(state);

/** From "shift" to "legato" to none; any other slide becomes "shift". */
const nextSlideOut = (present: SlideOut | undefined): SlideOut | null => {
  if (present === "shift") return "legato";
  return present === "legato" ? null : "shift";
};

/** A harmonic of the same type stays as it is, with what a file said about its fret. */
export const setHarmonic =
  (type: HarmonicType | null): EditCommand =>
  (state) =>
    applyToNotes(state, collectStringNoteTargets(state), "command.harmonic", (note) =>
      note.harmonic?.type === type ? note : withField(note, "harmonic", type && { type }),
    );

export const cycleHarmonic = (): EditCommand => (state) => {
  const present = collectStringNoteTargets(state)[0]?.harmonic?.type;
  return setHarmonic(nextInCycle<HarmonicType>(HARMONIC_CYCLE, present))(state);
};

const HARMONIC_CYCLE = ["natural", "artificial", "pinch", "tap", "semi"] as const;

export const setOrnament =
  (ornament: Ornament | null): EditCommand =>
  (state) =>
    setOnNotes(state, collectTargetNotes(state), "ornament", ornament, "command.ornament");

export const cycleOrnament = (): EditCommand => (state) =>
  setOrnament(nextInCycle<Ornament>(ORNAMENT_CYCLE, collectTargetNotes(state)[0]?.ornament))(state);

const ORNAMENT_CYCLE = ["invertedTurn", "turn", "upperMordent", "lowerMordent"] as const;

/** From nothing to the first value, from the last or one outside the cycle to nothing. */
function nextInCycle<Value>(cycle: readonly Value[], present: Value | undefined): Value | null {
  if (present === undefined) return cycle[0] ?? null;
  const index = cycle.indexOf(present);
  return index < 0 ? null : (cycle[index + 1] ?? null);
}
