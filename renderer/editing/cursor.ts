import {
  barFillMeter,
  type CursorPosition,
  clampPosition,
  collapseTo,
  type EditCommand,
  endOfSelection,
  getBeat,
  graceIndexOf,
  graceStepCount,
  isBefore,
  isCollapsed,
  lacksBeat,
  type NoteValue,
  nextBeat,
  normalizeRange,
  prevBeat,
  type Selection,
  type SongModel,
  sameAddress,
  toMainBeat,
  toShownBeat,
  voiceAt,
  withField,
} from "@quavrelle/model";
import { playbackStore } from "../state/index.ts";
import { insertBar } from "./bar-list.ts";
import { insertBeatAfter } from "./beats.ts";
import { isAtPasted } from "./history.ts";
import { inputLengthOf } from "./input-length.ts";
import { atSameTime } from "./moments.ts";
import { scoreStore } from "./score-store.ts";
import { graceAt, startOfSelection } from "./steps.ts";

/*
 * Where the cursor can go. Every move gives the new selection, or null when there is nowhere to go.
 */

/**
 * To the next or previous beat or grace step. Where the voice has no beats in the bar beside, or its bar lacks time behind the
 * last one, the cursor stops there, since that is a place to write; a selection passes it.
 */
export function moveHorizontal(
  song: SongModel,
  selection: Selection,
  direction: 1 | -1,
  extend = false,
): Selection | null {
  const { focus } = selection;
  if (focus.offset && direction < 0 && !extend) return collapseTo(toMainBeat(focus));
  const position = graceStepBeside(song, focus, direction) ?? beatBeside(song, focus, direction, extend);
  return position ? moveFocus(selection, position, extend) : null;
}

/**
 * Forwards to the start of the next bar; backwards to that of this one, or of the one before from there. A selection
 * that grows forwards ends with a bar's last beat.
 */
export function moveToBarBoundary(
  song: SongModel,
  selection: Selection,
  direction: 1 | -1,
  extend = false,
): Selection | null {
  const { anchor, focus } = selection;
  if (extend && direction > 0 && isBefore(anchor, focus)) return extendToBarEnd(song, selection);
  const isWithinBar = direction < 0 && (focus.beatIndex > 0 || focus.offset !== undefined);
  return moveBar(song, selection, isWithinBar ? 0 : direction, extend);
}

/** To the last beat of this bar, or of the next one from there. */
function extendToBarEnd(song: SongModel, selection: Selection): Selection | null {
  const { focus } = selection;
  const endOf = (barIndex: number) =>
    clampPosition(song, { ...toMainBeat(focus), barIndex, beatIndex: Number.POSITIVE_INFINITY });
  const end = endOf(focus.barIndex);
  if (end.beatIndex > focus.beatIndex) return moveFocus(selection, end, true);
  const next = barInVoice(song, focus, 1);
  return next === undefined ? null : moveFocus(selection, endOf(next), true);
}

/** To the first or last beat of the track, as it is drawn. Null when the cursor is there already, unless it extends. */
export function moveToSongEdge(
  song: SongModel,
  selection: Selection,
  edge: "start" | "end",
  extend = false,
): Selection | null {
  const { focus } = selection;
  const index = edge === "start" ? 0 : Number.POSITIVE_INFINITY;
  const nearest = clampPosition(song, { ...startOf(focus), barIndex: index, beatIndex: index });
  const target = extend ? endOfSelection(song, selection.anchor, nearest) : toShownBeat(song, nearest);
  const isThere = sameAddress(target, focus) && !focus.offset;
  return isThere && !extend ? null : moveFocus(selection, target, extend);
}

/** To the string above (−1) or below (+1). */
export function moveString(song: SongModel, { focus }: Selection, delta: 1 | -1): Selection | null {
  const string = focus.string + delta;
  const stringCount = song.tracks[focus.trackIndex]?.tuning?.length ?? 0;
  return string >= 1 && string <= stringCount ? collapseTo({ ...focus, string }) : null;
}

/** The nearest bar in that direction where a selection can go on: the first with beats in its voice. */
function barInVoice(song: SongModel, { trackIndex, barIndex, voiceIndex }: CursorPosition, step: 1 | -1) {
  const bars = song.tracks[trackIndex]?.bars ?? [];
  let index = barIndex + step;
  while (bars[index] && !bars[index]!.voices[voiceIndex]?.beats.length) index += step;
  return bars[index] && index;
}

/** To the start of the bar that is so many bars away. */
export function moveBar(
  song: SongModel,
  selection: Selection,
  delta: number,
  extend = false,
): Selection | null {
  const { focus } = selection;
  const isStep = delta === 1 || delta === -1;
  const barIndex = extend && isStep ? barInVoice(song, focus, delta) : focus.barIndex + delta;
  if (barIndex === undefined || !song.tracks[focus.trackIndex]?.bars[barIndex]) return null;
  const position = { ...startOf(focus), barIndex, beatIndex: 0 };
  return moveFocus(selection, clampPosition(song, position), extend);
}

/** From the first voice to the second, from any other to the first: to what sounds there at that moment. */
export function switchVoice(song: SongModel, selection: Selection): Selection | null {
  const from = beginningOf(selection);
  return collapseTo(atSameTime(song, from, { ...from, voiceIndex: from.voiceIndex === 0 ? 1 : 0 }));
}

/** To what sounds at that moment in another track, on the same string if it has that. */
export function moveToTrack(song: SongModel, selection: Selection, trackIndex: number): Selection | null {
  const from = beginningOf(selection);
  if (trackIndex === from.trackIndex || !song.tracks[trackIndex]) return null;
  return collapseTo(atSameTime(song, from, { ...from, trackIndex, voiceIndex: 0 }));
}

/**
 * Selected beats are left from the first of them, as are those that the store's last steps pasted: what was copied there lands
 * beside it.
 */
function beginningOf(selection: Selection): CursorPosition {
  const steps = [...scoreStore.getState().undoStack];
  let from = selection;
  while (isAtPasted(from, steps.at(-1))) from = steps.pop()!.selection;
  const { focus } = isCollapsed(from) ? from : startOfSelection(from);
  // Whoever pasted them again by redo may have been in another voice.
  const { trackIndex, voiceIndex } = selection.focus;
  return { ...focus, trackIndex, voiceIndex };
}

/** Takes the cursor to the track, as near as can be to where it stands. What is played over and over stays selected. */
export function selectTrack(trackIndex: number): void {
  const { model, selection } = scoreStore.getState();
  const isLooping = playbackStore.getState().isLoopEnabled && !isCollapsed(selection);
  const moved = moveToTrack(model, selection, trackIndex);
  if (moved) scoreStore.setSelection(isLooping ? sameTimeIn(model, selection, trackIndex) : moved);
}

/** The beats of another track that sound while the selected ones do. */
function sameTimeIn(song: SongModel, selection: Selection, trackIndex: number): Selection {
  const { startBarIndex, startBeatIndex, endBarIndex, endBeatIndex } = normalizeRange(selection);
  const beatAt = (barIndex: number, beatIndex: number, early = 0) => {
    const place = { ...toMainBeat(selection.focus), barIndex, beatIndex };
    return atSameTime(song, place, { trackIndex, barIndex, voiceIndex: 0 }, early);
  };
  return { anchor: beatAt(startBarIndex, startBeatIndex), focus: beatAt(endBarIndex, endBeatIndex + 1, 1) };
}

/** The beat or grace note at the position, without the moment within it. */
const startOf = (position: CursorPosition): CursorPosition => withField(position, "offset", null);

/** The selection with its focus moved: from the old anchor on when extending, else the new place alone. */
const moveFocus = ({ anchor }: Selection, focus: CursorPosition, extend: boolean): Selection =>
  extend ? { anchor, focus } : collapseTo(focus);

/** The grace notes of a beat are stops of their own, before the beat itself. Undefined where there are no more of them. */
function graceStepBeside(
  song: SongModel,
  position: CursorPosition,
  direction: 1 | -1,
): CursorPosition | undefined {
  const { grace } = getBeat(song, position) ?? {};
  const stepCount = grace ? graceStepCount(grace) : 0;
  const step = (position.isGrace ? graceIndexOf(position) : stepCount) + direction;
  if (step === stepCount) return toMainBeat(position);
  return step >= 0 && step < stepCount ? graceAt(position, step) : undefined;
}

/** Forwards to its grace notes first; backwards to the beat itself. */
function beatBeside(
  song: SongModel,
  position: CursorPosition,
  direction: 1 | -1,
  extend: boolean,
): CursorPosition | undefined {
  const main = toMainBeat(position);
  const stop = extend ? undefined : placeToWriteBeside(song, main, direction);
  const next = stop ?? (direction > 0 ? nextBeat : prevBeat)(song, main);
  if (next && direction > 0) return getBeat(song, next)?.grace ? graceAt(next, 0) : next;
  const isElsewhere = next && !extend && next.barIndex !== position.barIndex;
  return isElsewhere ? toShownBeat(song, next) : next;
}

/** Where the voice has no beat before the next one: behind its last one in a bar, or in a bar without any. */
function placeToWriteBeside(
  song: SongModel,
  position: CursorPosition,
  direction: 1 | -1,
): CursorPosition | undefined {
  const beside = { ...position, beatIndex: position.beatIndex + direction };
  if (getBeat(song, beside)) return undefined;
  if (direction > 0 && getBeat(song, position) && lacksBeat(song, position)) return beside;
  const there = { ...position, barIndex: position.barIndex + direction, beatIndex: 0 };
  const bar = song.tracks[there.trackIndex]?.bars[there.barIndex];
  if (!bar) return undefined;
  const beatCount = bar.voices[there.voiceIndex]?.beats.length ?? 0;
  if (beatCount === 0) return there;
  return direction < 0 && lacksBeat(song, there) ? { ...there, beatIndex: beatCount } : undefined;
}

/*
 * How the cursor goes on after a note was entered, and the room that edits make for it.
 */

export function advanceCursor(song: SongModel, selection: Selection): CursorAdvance {
  const next = advanceCursorMove(song, selection);
  return next ? { kind: "select", selection: next } : { kind: "append", command: advanceCursorAppend() };
}

/** How the cursor goes on after a note was entered: to a place that is there, or to one made by an edit. */
type CursorAdvance =
  | { readonly kind: "select"; readonly selection: Selection }
  | { readonly kind: "append"; readonly command: EditCommand };

export const advanceCursorMove = (song: SongModel, selection: Selection, extend = false): Selection | null =>
  moveHorizontal(song, selection, 1, extend);

/**
 * Makes room behind the song's last beat and goes there: a rest in free time, as long as the next entered note, else a new bar.
 * No bars are added for a further voice that has nothing in the last one.
 */
export const advanceCursorAppend = (): EditCommand => (state) => {
  const { focus } = state.selection;
  if (focus.voiceIndex > 0 && !voiceAt(state.model, focus)?.beats.length) return null;
  return state.model.masterBars[focus.barIndex]?.isFreeTime
    ? insertBeatAfter(inputLengthOf(state).duration)(state)
    : appendBar(state);
};

/**
 * Makes room behind the last beat of a voice and goes there: a rest while the bar has time left or need not be full, else
 * a new bar.
 */
export const advanceAtSongEnd =
  (duration: NoteValue): EditCommand =>
  (state) => {
    const meter = barFillMeter(state.model, state.selection.focus);
    return !meter || meter.exempt || meter.status === "short"
      ? insertBeatAfter(duration)(state)
      : appendBar(state);
  };

const appendBar: EditCommand = (state) => {
  const appended = insertBar()(state);
  return appended && { ...appended, label: "command.appendBar" };
};
