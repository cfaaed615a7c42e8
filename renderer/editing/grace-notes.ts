import {
  type BeatAddress,
  type Bend,
  barCapacities,
  beatDurationTicks,
  type CommandResult,
  type CursorPosition,
  collapseTo,
  compact,
  createRestBeat,
  type EditCommand,
  type EditState,
  type GraceModel,
  type GraceNoteModel,
  type GraceType,
  getBeat,
  getGrace,
  graceIndexOf,
  graceStepCount,
  graceStepNotes,
  groupVoiceTuplets,
  isBendCurve,
  isCollapsed,
  isIntegerInRange,
  isPitchedNote,
  isPlainRest,
  isPlayableString,
  isStringGraceNote,
  isStringNote,
  leadsToNext,
  MAX_FRET,
  type NoteModel,
  type NoteValue,
  prevBeat,
  removeAt,
  type SongModel,
  type StringGraceNoteModel,
  type StringNoteModel,
  selectionAfter,
  TICK_TOLERANCE,
  toMainBeat,
  updateBeat,
  voiceAt,
  voiceTotalTicks,
  withField,
  withGraceStepNotes,
  withGraceStepPrepended,
  withoutGraceStep,
} from "@quavrelle/model";
import { asRest } from "./beats.ts";
import {
  appendNote,
  graceNoteOnString,
  isTaken,
  isValidArticulation,
  isValidPitch,
} from "./notes-that-fit.ts";
import { withoutNewSilence } from "./pickup-parts.ts";
import { restsLasting } from "./rests.ts";
import {
  asDeed,
  copyOfCurve,
  type EditLabel,
  editResult,
  graceAt,
  nextSeenBeat,
  spliceBeats,
} from "./steps.ts";

/*
 * Grace notes stand before a beat in steps, and the cursor can stand on each.
 */

/** Gives the beat under the cursor a first grace note on the cursor's string, and goes there. */
export const addGrace =
  (fret = 0): EditCommand =>
  ({ model, selection }) => {
    const main = toMainBeat(selection.focus);
    const { trackIndex, string } = main;
    const track = model.tracks[trackIndex];
    const beat = getBeat(model, main);
    if (!beat || beat.isRest || beat.grace || !isIntegerInRange(fret, 0, MAX_FRET)) return null;
    if (!track || !isPlayableString(track, string)) return null;
    const grace: GraceModel = { type: "beforeBeat", duration: "sixteenth", notes: [{ string, fret }] };
    return {
      model: updateGrace(model, main, () => grace),
      selection: collapseTo(graceAt(main, 0)),
      label: "command.addGrace",
    };
  };

/** Removes all grace notes of the beat, and leaves the cursor there. */
export const removeGrace = (): EditCommand => (state) => {
  const main = toMainBeat(state.selection.focus);
  const model = updateGrace(state.model, main, () => undefined);
  return model === state.model ? null : { model, selection: collapseTo(main), label: "command.removeGrace" };
};

/** Removes the step under the cursor, which goes to the next one, else the last, else the beat. */
export const deleteGrace = (): EditCommand => (state) => {
  const { focus } = state.selection;
  const step = graceIndexOf(focus);
  const model = updateFocusedGrace(state, (grace) => withoutGraceStep(grace, step));
  if (model === state.model) return null;
  const remaining = getGrace(model, focus);
  const position = remaining
    ? graceAt(focus, Math.min(step, graceStepCount(remaining) - 1))
    : toMainBeat(focus);
  return { model, selection: collapseTo(position), label: "command.deleteGrace" };
};

export const setGraceType =
  (type: GraceType): EditCommand =>
  (state) =>
    editResult(
      state,
      updateFocusedGrace(state, (grace) => withField(grace, "type", type)),
      "command.setGraceType",
    );

/*
 * A note becomes a grace note of the next one, and back.
 */

/** Makes a grace note of the note under the cursor, or a note of the grace note there. */
export const toggleGrace = (): EditCommand => (state) =>
  (state.selection.focus.isGrace ? convertGraceToBeat() : convertBeatToGrace())(state);

/**
 * Makes a single note the first grace note of the next one, and the cursor goes with it. Its time stays a rest, so that
 * nothing else moves, but for a bar that was too long by it, and a pickup that would begin with silence.
 */
export const convertBeatToGrace = (): EditCommand => (state) => {
  const { model, selection } = state;
  const { focus } = selection;
  const beat = getBeat(model, focus);
  const [note, ...others] = beat?.notes ?? [];
  const next = beatToLead(model, focus);
  if (!isCollapsed(selection) || focus.isGrace || !beat || beat.grace || !note || others.length > 0) {
    return null;
  }
  if (!next || getBeat(model, next)?.isRest) return null;

  const notes = [graceNoteFromNote(note)];
  const received = updateGrace(model, next, (grace) =>
    grace
      ? withGraceStepPrepended(grace, notes)
      : { type: "beforeBeat", duration: graceDurationOf(beat.duration), notes },
  );
  const label = "command.convertToGrace";
  const led = graceAt({ ...next, string: note.string ?? focus.string }, 0);
  const converted: CommandResult = { model: received, selection: collapseTo(led), label };
  const result = isTooMuch(model, focus)
    ? withoutBeat(converted, focus)
    : withoutNewSilence(model, { ...converted, model: updateBeat(received, focus, asRest) }, focus);
  return asDeed(state, result, "beatToGrace", "graceToBeat");
};

/** Whether the bar would be full without the beat, and the tuplet whole that this was put into. */
function isTooMuch(model: SongModel, address: BeatAddress): boolean {
  const capacity = barCapacities(model)[address.barIndex] ?? Number.POSITIVE_INFINITY;
  const others = { beats: removeAt(voiceAt(model, address)!.beats, address.beatIndex) };
  if (voiceTotalTicks(others) < capacity - TICK_TOLERANCE) return false;
  const { idAt, fullIds } = groupVoiceTuplets(others);
  return !getBeat(model, address)!.tuplet || idAt.every((id) => id === undefined || fullIds.has(id));
}

function withoutBeat(result: CommandResult, address: BeatAddress): CommandResult {
  const removed = spliceBeats(result, address, 1, []);
  return { ...removed, selection: selectionAfter([removed.change!], result.selection) };
}

/**
 * The beat behind a note, in its bar or the next one, unless that repeats others. Behind rests it is one that has grace notes
 * already, as they left them when they became that. So the notes of a run can follow each other there, the last one first.
 */
function beatToLead(model: SongModel, from: CursorPosition): CursorPosition | undefined {
  const behind = (place: CursorPosition) => {
    const next = nextSeenBeat(model, place);
    return next && next.barIndex <= from.barIndex + 1 ? next : undefined;
  };
  let next = behind(from);
  while (next && isPlainRest(getBeat(model, next)!)) next = behind(next);
  return next && getBeat(model, next)!.grace ? next : behind(from);
}

/**
 * Makes a beat of the grace notes under the cursor, which goes with them. A rest before them gives as much time as they
 * need.
 */
export const convertGraceToBeat = (): EditCommand => (state) => {
  const { model } = state;
  const { focus } = state.selection;
  const grace = getGrace(model, focus);
  const step = graceIndexOf(focus);
  const graceNotes = grace ? graceStepNotes(grace, step) : [];
  const [first] = graceNotes;
  if (!grace || !first) return null;

  const beat = graceNotes.map(noteFromGraceNote).reduce(appendNote, createRestBeat(grace.duration));
  const without = updateGrace(model, focus, () => withoutGraceStep(grace, step));
  const label = "command.convertGraceToBeat";
  const place = toMainBeat({ ...focus, string: first.string ?? focus.string });

  const before = restBefore(model, place);
  const rest = before && getBeat(model, before)!;
  const left = rest && restsLasting(beatDurationTicks(rest) - beatDurationTicks(beat), rest.tuplet);
  const start = left ? before! : place;
  const added = [...(left ?? []), beat];
  const selection = collapseTo({ ...start, beatIndex: start.beatIndex + added.length - 1 });
  const result = { model: without, selection, label } as const;
  const changed = spliceBeats(result, start, left ? 1 : 0, added);
  return asDeed(state, changed, "graceToBeat", "beatToGrace");
};

/** The rest that ends where the beat begins, be it at the end of a full bar. */
function restBefore(model: SongModel, place: CursorPosition): CursorPosition | undefined {
  const before = prevBeat(model, place);
  if (!before || !isPlainRest(getBeat(model, before)!)) return undefined;
  const { barIndex } = before;
  if (barIndex === place.barIndex) return before;
  const isFull = voiceTotalTicks(voiceAt(model, before)!) === barCapacities(model)[barIndex];
  const isRepeat = model.tracks[before.trackIndex]!.bars[barIndex]!.simileMark !== undefined;
  return isFull && !isRepeat && barIndex === place.barIndex - 1 ? before : undefined;
}

/** What a grace note can keep of a note. */
function graceNoteFromNote(note: NoteModel): GraceNoteModel {
  if (isStringNote(note)) {
    const { string, fret, hammerPullToNext, slide } = note;
    return compact<StringGraceNoteModel>({
      string,
      fret,
      hammerPullToNext,
      slide: leadsToNext(slide?.out) ? { out: slide.out } : undefined,
    });
  }
  return isPitchedNote(note) ? { octave: note.octave, tone: note.tone } : { articulation: note.articulation };
}

function noteFromGraceNote(graceNote: GraceNoteModel): NoteModel {
  if (!isStringGraceNote(graceNote)) return { ...graceNote };
  const { string, fret, hammerPullToNext, slide } = graceNote;
  return compact<StringNoteModel>({ string, fret, hammerPullToNext, slide });
}

const GRACE_VALUES: readonly NoteValue[] = ["eighth", "sixteenth", "thirtySecond", "sixtyFourth"];

const graceDurationOf = (value: NoteValue): NoteValue => (GRACE_VALUES.includes(value) ? value : "sixteenth");

/*
 * Changes of the grace note under the cursor: `graceNoteOnString` where several sound at once. The others stay.
 */

/**
 * Puts the grace note at the fret of the string, which is the cursor's unless another is given. How the note leads on
 * stays, all else goes.
 */
export const setGraceFret =
  (fret: number, string?: number): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const { trackIndex, barIndex, voiceIndex, beatIndex } = focus;
    const track = state.model.tracks[trackIndex];
    const on = string ?? focus.string;
    if (!isIntegerInRange(fret, 0, MAX_FRET) || !track || !isPlayableString(track, on)) return null;
    const model = updateGraceNote(state, on, (note) => {
      if (note && !isStringGraceNote(note)) return note;
      if (note?.string === on && note.fret === fret) return note;
      const { hammerPullToNext, slide } = note ?? {};
      // What the main note holds on is still bent.
      const bend = note?.string === on ? note.bend : undefined;
      return compact<StringGraceNoteModel>({ string: on, fret, hammerPullToNext, slide, bend });
    });
    const place = [trackIndex, barIndex, voiceIndex, beatIndex, graceIndexOf(focus), on].join(":");
    return editResult(state, model, "command.setGraceFret", `setGraceFret:${place}`);
  };

export const setGraceTransition =
  (transition: GraceTransition): EditCommand =>
  (state) =>
    changeGraceNote(state, "command.setGraceTransition", (note) => {
      if (!isStringGraceNote(note) || graceTransitionOf(note) === transition) return note;
      const { string, fret, isDead } = note;
      const isSlide = transition === "legato" || transition === "shift";
      return compact<StringGraceNoteModel>({
        string,
        fret,
        isDead,
        hammerPullToNext: transition === "hammer" || undefined,
        slide: isSlide ? { out: transition } : undefined,
      });
    });

export function graceTransitionOf(note: GraceNoteModel): GraceTransition {
  if (note.hammerPullToNext) return "hammer";
  const out = note.slide?.out;
  return leadsToNext(out) ? out : "none";
}

/** How a grace note leads to the next note. */
type GraceTransition = "none" | "hammer" | "legato" | "shift";

export const setGraceDead =
  (on: boolean): EditCommand =>
  (state) =>
    changeGraceNote(state, "command.setGraceDead", (note) =>
      isStringGraceNote(note) ? withField(note, "isDead", on || null) : note,
    );

/** For all grace notes but drums. */
export const setGraceBend =
  (bend: Bend | null): EditCommand =>
  (state) => {
    if (bend && !isBendCurve(bend)) return null;
    return changeGraceNote(state, "command.bend", (note) =>
      note.articulation === undefined ? withField(note, "bend", bend && copyOfCurve(bend)) : note,
    );
  };

export const setGracePitch =
  (octave: number, tone: number): EditCommand =>
  (state) => {
    if (!isValidPitch(octave, tone)) return null;
    return changeGraceNote(state, "command.setGracePitch", (note) =>
      note.octave === undefined || (note.octave === octave && note.tone === tone) ? note : { octave, tone },
    );
  };

export const setGraceArticulation =
  (articulation: number): EditCommand =>
  (state) => {
    const track = state.model.tracks[state.selection.focus.trackIndex];
    if (!track || !isValidArticulation(track, articulation)) return null;
    return changeGraceNote(state, "command.setGraceArticulation", (note) =>
      note.articulation === undefined || note.articulation === articulation ? note : { articulation },
    );
  };

const changeGraceNote = (
  state: EditState,
  label: EditLabel,
  change: (note: GraceNoteModel) => GraceNoteModel,
): CommandResult | null =>
  editResult(
    state,
    updateGraceNote(state, state.selection.focus.string, (note) => note && change(note)),
    label,
  );

/** A step without notes may get one. No two of a step share a string, key or drum. */
function updateGraceNote(
  state: EditState,
  string: number,
  change: (note: GraceNoteModel | undefined) => GraceNoteModel | undefined,
): SongModel {
  const step = graceIndexOf(state.selection.focus);
  return updateFocusedGrace(state, (grace) => {
    const notes = graceStepNotes(grace, step);
    const note = graceNoteOnString(notes, string);
    const changed = change(note);
    if (!changed || changed === note) return grace;
    const others = notes.filter((other) => other !== note);
    if (isTaken(others, changed)) return grace;
    const after = note ? notes.map((other) => (other === note ? changed : other)) : [changed];
    return withGraceStepNotes(grace, step, after);
  });
}

/** The very same song when the cursor stands on no grace note. */
const updateFocusedGrace = (
  { model, selection: { focus } }: EditState,
  change: (grace: GraceModel) => GraceModel | undefined,
): SongModel => updateGrace(model, focus, (grace) => (grace && focus.isGrace ? change(grace) : grace));

/** Changes the beat's grace notes; undefined are none. */
const updateGrace = (
  model: SongModel,
  address: BeatAddress,
  change: (grace: GraceModel | undefined) => GraceModel | undefined,
): SongModel => updateBeat(model, address, (beat) => withField(beat, "grace", change(beat.grace)));
