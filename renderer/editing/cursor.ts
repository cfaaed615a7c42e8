import {
  type BeatAddress,
  barFillMeter,
  beatStarts,
  type CommandResult,
  type CursorPosition,
  clampPosition,
  collapseTo,
  createRestBar,
  type EditCommand,
  type EditState,
  endOfSelection,
  type GraceModel,
  getBeat,
  graceIndexOf,
  graceStepCount,
  isBefore,
  isCollapsed,
  type NoteValue,
  nextBeat,
  normalizeRange,
  prevBeat,
  type Selection,
  type SongModel,
  toMainBeat,
  updateBar,
  type VoiceAddress,
  type VoiceModel,
  voiceAt,
} from "@quavrelle/model";
import { playbackStore } from "../state/index.ts";
import { insertBar } from "./bar-list.ts";
import { insertBeatAfter } from "./beats.ts";
import { currentInputDuration } from "./input-length.ts";
import { scoreStore } from "./score-store.ts";
import { createCapacityResolver, graceAt, withVoiceBeats } from "./steps.ts";

/*
 * Where the cursor can go. Every move gives the new selection, or null when there is nowhere to go.
 */

/** To the next or previous beat or grace step. */
export function moveHorizontal(
  song: SongModel,
  selection: Selection,
  direction: 1 | -1,
  extend = false,
): Selection | null {
  const position = nextPosition(song, selection.focus, direction);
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
  const isWithinBar = direction < 0 && focus.beatIndex > 0;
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

/** To the first or last beat of the track. Null when the cursor is there already, unless it extends. */
export function moveToSongEdge(
  song: SongModel,
  selection: Selection,
  edge: "start" | "end",
  extend = false,
): Selection | null {
  const { focus } = selection;
  const index = edge === "start" ? 0 : Number.POSITIVE_INFINITY;
  const nearest = clampPosition(song, { ...focus, barIndex: index, beatIndex: index });
  const target = extend ? endOfSelection(song, selection.anchor, nearest) : nearest;
  const isThere = target.barIndex === focus.barIndex && target.beatIndex === focus.beatIndex;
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
  const position: CursorPosition = { ...focus, barIndex, beatIndex: 0 };
  return moveFocus(selection, clampPosition(song, position), extend);
}

/** From the first voice to the second, from any other to the first. */
export function switchVoice(song: SongModel, { focus }: Selection): Selection | null {
  const voiceIndex = focus.voiceIndex === 0 ? 1 : 0;
  const bar = song.tracks[focus.trackIndex]?.bars[focus.barIndex];
  return bar?.voices[voiceIndex] ? collapseTo(clampPosition(song, { ...focus, voiceIndex })) : null;
}

/** To another track, at the same bar, beat and string where it has them. */
export function moveToTrack(song: SongModel, { focus }: Selection, trackIndex: number): Selection | null {
  if (trackIndex === focus.trackIndex || !song.tracks[trackIndex]) return null;
  return collapseTo(clampPosition(song, { ...focus, trackIndex, voiceIndex: 0 }));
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
  const { startBarIndex, startBeatIndex, endBarIndex, endBeatIndex, ...voice } = normalizeRange(selection);
  const startsIn = (address: VoiceAddress) => beatStarts(voiceAt(song, address) ?? { beats: [] });
  /** What sounds when a beat of the old voice begins, or so many ticks before. */
  const beatAt = (barIndex: number, beatIndex: number, early = 0): CursorPosition => {
    const time = (startsIn({ ...voice, barIndex })[beatIndex] ?? 0) - early;
    const place = { trackIndex, barIndex, voiceIndex: 0 };
    const sounding = startsIn(place).findLastIndex((start) => start <= time);
    return clampPosition(song, { ...place, beatIndex: sounding, string: selection.focus.string });
  };
  return { anchor: beatAt(startBarIndex, startBeatIndex), focus: beatAt(endBarIndex, endBeatIndex + 1, 1) };
}

/** The selection with its focus moved: from the old anchor on when extending, else the new place alone. */
const moveFocus = ({ anchor }: Selection, focus: CursorPosition, extend: boolean): Selection =>
  extend ? { anchor, focus } : collapseTo(focus);

/**
 * The next or previous place where the cursor stops: each grace step of a beat, then the beat, and every bar
 * whose first voice is empty. Backwards from the first grace step it skips those of the previous beat.
 * Undefined at the voice's ends.
 */
function nextPosition(
  song: SongModel,
  position: CursorPosition,
  direction: 1 | -1,
): CursorPosition | undefined {
  return direction > 0 ? forwards(song, position) : backwards(song, position);
}

function forwards(song: SongModel, position: CursorPosition): CursorPosition | undefined {
  if (position.isGrace) {
    const step = graceIndexOf(position) + 1;
    const stepCount = graceStepCountOf(getBeat(song, position)?.grace);
    return step < stepCount ? graceAt(position, step) : toMainBeat(position);
  }
  const next =
    emptyBarBeside(song, position, 1) ??
    nextBeat(song, position) ??
    emptyBarBeside(song, position, 1, position.voiceIndex);
  return next && getBeat(song, next)?.grace ? graceAt(next, 0) : next;
}

function backwards(song: SongModel, position: CursorPosition): CursorPosition | undefined {
  const stepsBefore = position.isGrace
    ? graceIndexOf(position)
    : graceStepCountOf(getBeat(song, position)?.grace);
  if (stepsBefore > 0) return graceAt(position, stepsBefore - 1);
  const previous = emptyBarBeside(song, position, -1) ?? prevBeat(song, position);
  return previous && plainAt(previous, position.string);
}

/** How many stops the grace notes of a beat make; none without them. */
const graceStepCountOf = (grace: GraceModel | undefined): number => (grace ? graceStepCount(grace) : 0);

/** The beat itself, on that string. */
const plainAt = (
  { trackIndex, barIndex, voiceIndex, beatIndex }: BeatAddress,
  string: number,
): CursorPosition => ({ trackIndex, barIndex, voiceIndex, beatIndex, string });

/** The bar after the last or before the first beat of this one, when it has no beats in the voice: a place to write. */
function emptyBarBeside(
  song: SongModel,
  position: CursorPosition,
  direction: 1 | -1,
  voiceIndex = 0,
): CursorPosition | undefined {
  const beatCount = voiceAt(song, position)?.beats.length ?? 0;
  const isAtEdge = direction > 0 ? position.beatIndex >= beatCount - 1 : position.beatIndex === 0;
  const there = { ...position, barIndex: position.barIndex + direction, beatIndex: 0 };
  const isEmptyThere = position.voiceIndex === voiceIndex && voiceAt(song, there)?.beats.length === 0;
  return isAtEdge && isEmptyThere ? there : undefined;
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
 * `advanceAtSongEnd` with the length that the next entered note gets. A further voice without notes is passed: it is only
 * written when one is entered.
 */
export const advanceCursorAppend = (): EditCommand => (state) => {
  const { focus } = state.selection;
  const isUnwritten = focus.voiceIndex > 0 && voiceAt(state.model, focus)?.beats.length === 0;
  return isUnwritten ? enterNextBarVoice(state) : advanceAtSongEnd(currentInputDuration())(state);
};

/**
 * Makes room behind the last beat of a voice and goes there: a rest while the bar has time left or need not
 * be full, else the voice's next bar, else a new one at the end of the song.
 */
export const advanceAtSongEnd =
  (duration: NoteValue): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const meter = barFillMeter(state.model, focus);
    if (!meter || meter.exempt || meter.status === "short") return insertBeatAfter(duration)(state);
    const barCount = state.model.tracks[focus.trackIndex]?.bars.length ?? 0;
    if (focus.barIndex < barCount - 1) return enterNextBarVoice(state);
    const appended = insertBar()(state);
    if (!appended) return null;
    const entered = focus.voiceIndex > 0 && enterNextBarVoice({ ...state, model: appended.model });
    return { ...appended, ...entered, label: "command.appendBar" };
  };

/** Gives a bar that has only one voice a second one, full of rests, and goes there. */
export const createVoice = (): EditCommand => (state) => {
  const { focus } = state.selection;
  const voiceIndex = focus.voiceIndex === 0 ? 1 : 0;
  const bar = state.model.tracks[focus.trackIndex]?.bars[focus.barIndex];
  if (bar?.voices.length !== voiceIndex) return null;
  return enterNewVoice(state, focus.barIndex, voiceIndex, restVoice(state.model, focus.barIndex));
};

/**
 * Goes on into the next bar in a voice that has no beats there yet. The first voice is filled with rests; any other begins
 * with its first note. Null where the voice already has beats or cannot be the next one.
 */
export function enterNextBarVoice(state: EditState): CommandResult | null {
  const { trackIndex, barIndex, voiceIndex } = state.selection.focus;
  const voices = state.model.tracks[trackIndex]?.bars[barIndex + 1]?.voices;
  if (!voices || voiceIndex > voices.length || voices[voiceIndex]?.beats.length) return null;
  const voice = voiceIndex > 0 ? { beats: [] } : restVoice(state.model, barIndex + 1);
  return enterNewVoice(state, barIndex + 1, voiceIndex, voice);
}

function enterNewVoice(
  { model, selection }: EditState,
  barIndex: number,
  voiceIndex: number,
  { beats }: VoiceModel,
): CommandResult {
  const position = { ...toMainBeat(selection.focus), barIndex, voiceIndex, beatIndex: 0 };
  return {
    model: updateBar(model, position, (bar) => withVoiceBeats(bar, voiceIndex, beats)),
    selection: collapseTo(position),
    label: "command.createVoice",
  };
}

const restVoice = (model: SongModel, barIndex: number): VoiceModel =>
  createRestBar(createCapacityResolver(model)(barIndex)).voices[0]!;
