import type { MessageKey } from "@quavrelle/i18n";
import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type BeatSplice,
  barLengthTicks,
  beatsInRange,
  type CommandResult,
  type CursorPosition,
  collapseTo,
  DEFAULT_TIME_SIGNATURE,
  type EditCommand,
  type EditState,
  getBeat,
  isCollapsed,
  isPercussionNote,
  isSameValue,
  isStringNote,
  type MasterBarModel,
  mapList,
  type NoteModel,
  nextBeat,
  normalizeRange,
  replaceAt,
  resolveTimeSignatures,
  type Selection,
  type SongModel,
  type StringNoteModel,
  showsStrings,
  simileMarkAt,
  type TimeSignature,
  toMainBeat,
  updateBar,
  updateBeat,
  updateMasterBar,
  updateTrack,
  updateVoice,
  type VoiceAddress,
  type VoiceModel,
  withField,
  withTrueNotes,
} from "@quavrelle/model";

/*
 * What commands are made of: each beat or note of the selection, the bar under the cursor, one field of a record.
 * A step keeps the very same records where it has nothing to do, and gives null when that was everywhere.
 */

/** What an edit that keeps the selection leads to; null when it left the song as it was. */
export function editResult(
  state: EditState,
  changed: SongModel,
  label: EditLabel,
  coalesceKey?: string,
): CommandResult | null {
  if (changed === state.model) return null;
  const result = { model: changed, selection: state.selection, label };
  return coalesceKey === undefined ? result : { ...result, coalesceKey };
}

/** The edit as one that does this where the command was given, and that the opposite takes back: undefined is none. */
export const asDeed = (
  { selection }: EditState,
  result: CommandResult | null,
  does: unknown,
  opposite?: unknown,
): CommandResult | null =>
  result && {
    ...result,
    deed: { at: selection, does },
    ...(opposite !== undefined && { opposite: { at: result.selection, does: opposite } }),
  };

/** An edit that has nothing to do by itself, where it takes back the last one. Else null. */
export function mereDeed(
  { model, selection, opposite }: EditState,
  label: EditLabel,
  does: unknown,
): CommandResult | null {
  const deed = { at: selection, does };
  return isSameValue(opposite, deed) ? { model, selection, label, deed } : null;
}

/**
 * The edit that sets something to a value, and what it was at each target. Setting the old value takes it back, unless they
 * differed.
 */
export const asSetting = (
  state: EditState,
  result: CommandResult | null,
  what: string,
  value: unknown,
  were: readonly unknown[],
): CommandResult | null => {
  const [was = null] = were;
  const isCommon = were.every((other) => isSameValue(other ?? null, was));
  return asDeed(state, result, { set: what, to: value }, isCommon ? { set: what, to: was } : undefined);
};

/**
 * The edit that gives all targets a value, or takes it from all. The same again takes it back, whatever became of them; where
 * all had another value, toggling that does. Nothing does where they differed.
 */
const asToggling = (
  state: EditState,
  result: CommandResult | null,
  what: string,
  value: unknown,
  were: readonly unknown[],
): CommandResult | null => {
  const [was] = were;
  const isCommon = were.every((other) => other === was);
  return asDeed(
    state,
    result,
    { toggled: what, value },
    isCommon ? { toggled: what, value: was ?? value } : undefined,
  );
};

/** Names the place in the `coalesceKey` of an edit there. */
export const keyOfPlace = ({ trackIndex, barIndex, voiceIndex, beatIndex, string }: CursorPosition): string =>
  `${trackIndex}.${barIndex}.${voiceIndex}.${beatIndex}:${string}`;

/** The text by which the history calls an edit. */
export type EditLabel = Extract<MessageKey, CommandResult["label"]>;

/**
 * How a flag is stored: absent when it has its default. Without a `given` value it stays as it is.
 */
export function normalizeFlag<Stored extends boolean>(
  given: boolean | undefined,
  current: Stored | undefined,
  byDefault: boolean,
): Stored | undefined {
  if (given === undefined) return current;
  return given === byDefault ? undefined : (given as Stored);
}

/** The bend or whammy in records of its own, since no record of a song may stand at two places. */
export const copyOfCurve = <Type, Point extends object>({
  type,
  points,
}: {
  readonly type: Type;
  readonly points: readonly Point[];
}) => ({ type, points: points.map((point) => ({ ...point })) });

/** What an editor of bends or whammies finds where it edits several at once. */
export interface CurveTarget<Curve> {
  /** How many notes or beats it edits; at least one. */
  readonly count: number;
  /** The curve that all of them have. */
  readonly common: Curve | null;
  readonly hasAny: boolean;
}

/** Null when there is nothing to edit. */
export function curveTarget<Curve>(curves: readonly (Curve | undefined)[]): CurveTarget<Curve> | null {
  const [first] = curves;
  if (curves.length === 0) return null;
  return {
    count: curves.length,
    common: (curves.every((curve) => isSameValue(curve, first)) && first) || null,
    hasAny: curves.some((curve) => curve !== undefined),
  };
}

/*
 * Beats: those of the selection, or the one under the cursor.
 */

/**
 * Changes every beat of the selection; a collapsed selection is a range of one beat.
 * `change` returns the very same beat where it has nothing to do. Null when no beat changed.
 */
export function forEachBeatInRange(
  state: EditState,
  label: EditLabel,
  change: (beat: BeatModel) => BeatModel,
): CommandResult | null {
  const changed = updateVoicesInRange(state, (voice, first, last) =>
    mapList(voice, "beats", (beat, index) => {
      const after = index < first || index > last ? beat : change(beat);
      return after === beat ? beat : withTrueNotes(beat, after);
    }),
  );
  return editResult(state, changed, label);
}

/** Gives every beat of the selection the value, or removes the field when it is null. */
export function setOnBeats<Field extends keyof BeatModel>(
  state: EditState,
  field: Field,
  value: NonNullable<BeatModel[Field]> | null,
  label: EditLabel,
): CommandResult | null {
  const result = forEachBeatInRange(state, label, (beat) => withField(beat, field, value));
  const were = selectedBeats(state).map((beat) => beat[field]);
  return asSetting(state, result, field, value, were);
}

/** The next beat of the voice. None where that is hidden, in a bar that repeats others. */
export function nextSeenBeat(song: SongModel, place: CursorPosition): CursorPosition | undefined {
  const next = nextBeat(song, place);
  return next && simileMarkAt(song.tracks[next.trackIndex]!.bars, next.barIndex) ? undefined : next;
}

export const selectedBeats = ({ model, selection }: EditState): readonly BeatModel[] =>
  beatsInRange(model, selection).flatMap((address) => getBeat(model, address) ?? []);

/** Removes the value from every beat of the selection when all have it; else gives it to those that lack it. */
export function toggleOnBeats<Field extends keyof BeatModel>(
  state: EditState,
  field: Field,
  value: NonNullable<BeatModel[Field]>,
  label: EditLabel,
): CommandResult | null {
  const were = selectedBeats(state).map((beat) => beat[field]);
  const allHaveIt = were.every((was) => was === value);
  const result = setOnBeats(state, field, allHaveIt ? null : value, label);
  return asToggling(state, result, field, value, were);
}

/** Changes the beat under the cursor only, whatever the selection covers. Null when that changes nothing. */
export function changeFocusedBeat(
  state: EditState,
  label: EditLabel,
  change: (beat: BeatModel) => BeatModel,
): CommandResult | null {
  return editResult(state, updateBeat(state.model, state.selection.focus, change), label);
}

/**
 * Changes the selected voice bar by bar, in one pass however many they are. `change` hears which of the
 * bar's beats are selected, and returns the very same voice where it has nothing to do.
 */
function updateVoicesInRange(
  { model, selection }: EditState,
  change: (voice: VoiceModel, first: number, last: number) => VoiceModel,
): SongModel {
  const range = normalizeRange(selection);
  const { trackIndex, voiceIndex, startBarIndex, endBarIndex } = range;
  return updateTrack(model, trackIndex, (track) =>
    mapList(track, "bars", (bar, barIndex) => {
      const voice = bar.voices[voiceIndex];
      if (!voice || barIndex < startBarIndex || barIndex > endBarIndex) return bar;
      const first = barIndex === startBarIndex ? range.startBeatIndex : 0;
      const last = barIndex === endBarIndex ? range.endBeatIndex : voice.beats.length - 1;
      const changed = change(voice, first, last);
      return changed === voice ? bar : { ...bar, voices: replaceAt(bar.voices, voiceIndex, changed) };
    }),
  );
}

/*
 * Notes: a command collects its targets and changes those.
 */

/**
 * The notes that a note edit acts on. A range: every note in it. A mere cursor: the note on its string, or all notes of the
 * beat where the page shows no strings; none on a grace note.
 */
export function collectTargetNotes({ model, selection }: EditState): readonly NoteModel[] {
  const { focus } = selection;
  if (!isCollapsed(selection)) {
    return beatsInRange(model, selection).flatMap((address) => getBeat(model, address)?.notes ?? []);
  }
  if (focus.isGrace) return [];
  const track = model.tracks[focus.trackIndex];
  const notes = getBeat(model, focus)?.notes ?? [];
  return track && showsStrings(track) ? notes.filter((note) => note.string === focus.string) : notes;
}

/** Those of `collectTargetNotes` that lie on a string. */
export const collectStringNoteTargets = (state: EditState): readonly StringNoteModel[] =>
  collectTargetNotes(state).filter(isStringNote);

/** Those of `collectTargetNotes` that have a pitch: all but drums. */
export const collectPitchTargets = (state: EditState): readonly NoteModel[] =>
  collectTargetNotes(state).filter((note) => !isPercussionNote(note));

/** `collectTargetNotes` for panels, which show the state of the notes that the next edit changes. */
export const selectionNoteTargets = (model: SongModel, selection: Selection): readonly NoteModel[] =>
  collectTargetNotes({ model, selection });

/**
 * Changes those notes of the selection that are among the targets; `change` returns the very same note
 * where it has nothing to do. Null when none changed.
 */
export function applyToNotes(
  state: EditState,
  targets: readonly NoteModel[],
  label: EditLabel,
  change: (note: NoteModel) => NoteModel,
): CommandResult | null {
  const isTarget = new Set(targets);
  return forEachBeatInRange(state, label, (beat) =>
    mapList(beat, "notes", (note) => (isTarget.has(note) ? change(note) : note)),
  );
}

/** Gives every target the value, or removes the field when it is null. */
export function setOnNotes<Field extends keyof NoteModel>(
  state: EditState,
  targets: readonly NoteModel[],
  field: Field,
  value: NonNullable<NoteModel[Field]> | null,
  label: EditLabel,
): CommandResult | null {
  const result = applyToNotes(state, targets, label, (note) => withField(note, field, value));
  const were = targets.map((note) => note[field]);
  return asSetting(state, result, field, value, were);
}

/** Removes the value from every target when it is on, as where all have it; else gives it to those that lack it. */
export function toggleOnNotes<Field extends keyof NoteModel>(
  state: EditState,
  targets: readonly NoteModel[],
  field: Field,
  value: NonNullable<NoteModel[Field]>,
  label: EditLabel,
  isOn = targets.every((note) => note[field] === value),
): CommandResult | null {
  const were = targets.map((note) => note[field]);
  const result = setOnNotes(state, targets, field, isOn ? null : value, label);
  return asToggling(state, result, field, value, were);
}

/*
 * The bar under the cursor: as all tracks share it, or the focused track's own.
 */

/** Changes the bar under the cursor as all tracks share it. Null when that changes nothing. */
export function changeFocusedMasterBar(
  state: EditState,
  label: EditLabel,
  change: (masterBar: MasterBarModel) => MasterBarModel,
): CommandResult | null {
  const focused = masterBarAtFocus(state);
  return focused && editResult(state, updateMasterBar(state.model, focused.barIndex, change), label);
}

/** The command that sets one field of the bar under the cursor, or removes it when the value is null. */
export const setMasterBarField =
  <Field extends keyof MasterBarModel>(
    field: Field,
    value: MasterBarModel[Field] | null,
    label: EditLabel,
  ): EditCommand =>
  (state) => {
    const result = changeFocusedMasterBar(state, label, (masterBar) => withField(masterBar, field, value));
    return asSetting(state, result, field, value, [masterBarAtFocus(state)?.masterBar[field]]);
  };

/** The bar under the cursor with its index, as all tracks share it; null when the song has none there. */
export function masterBarAtFocus(
  state: EditState,
): { readonly barIndex: number; readonly masterBar: MasterBarModel } | null {
  const { barIndex } = state.selection.focus;
  const masterBar = state.model.masterBars[barIndex];
  return masterBar ? { barIndex, masterBar } : null;
}

/** What the command does with the cursor in the first or the last selected bar; what is selected stays so. */
export const inSelectedBar =
  (which: "first" | "last", command: EditCommand): EditCommand =>
  (state) => {
    const result = command({ ...state, selection: collapseTo(selectedBar(which, state.selection)) });
    return result && { ...result, selection: state.selection };
  };

/** The cursor itself where it is in that bar. */
export function selectedBar(which: "first" | "last", selection: Selection): CursorPosition {
  const { focus } = selection;
  const { startBarIndex, endBarIndex } = normalizeRange(selection);
  const barIndex = which === "first" ? startBarIndex : endBarIndex;
  return barIndex === focus.barIndex ? focus : { ...toMainBeat(focus), barIndex, beatIndex: 0 };
}

/** Changes the focused track's own bar under the cursor. Null when that changes nothing. */
export const changeFocusedBar = (
  state: EditState,
  label: EditLabel,
  change: (bar: BarModel) => BarModel,
): CommandResult | null => editResult(state, updateBar(state.model, state.selection.focus, change), label);

/*
 * Room for beats.
 */

/** The time signature of each bar. Bars past the end of the song go on in its last one. */
export function createSignatureResolver(song: SongModel): (barIndex: number) => TimeSignature {
  const signatures = resolveTimeSignatures(song.masterBars);
  return (barIndex) => signatures[barIndex] ?? signatures.at(-1) ?? DEFAULT_TIME_SIGNATURE;
}

/** How many ticks each bar holds; a pickup as many as its notes last. */
export function createCapacityResolver(song: SongModel): (barIndex: number) => number {
  const signatureOf = createSignatureResolver(song);
  return (barIndex) => barLengthTicks(song, barIndex, signatureOf(barIndex));
}

/** The bar with other beats in one voice. Voices that are missing up to it are added without beats. */
export function withVoiceBeats(bar: BarModel, voiceIndex: number, beats: readonly BeatModel[]): BarModel {
  const voices = [...bar.voices];
  while (voices.length <= voiceIndex) voices.push({ beats: [] });
  voices[voiceIndex] = { ...voices[voiceIndex], beats };
  return { ...bar, voices };
}

/**
 * The result with other beats in place of so many from the address on. It also says what that moved, so it is the way to
 * put beats in or out. The very same result without such a voice.
 */
export function spliceBeats(
  result: CommandResult,
  address: BeatAddress,
  removed: number,
  added: readonly BeatModel[],
): CommandResult {
  const { beatIndex } = address;
  const model = updateVoice(result.model, address, (voice) => ({
    ...voice,
    beats: voice.beats.toSpliced(beatIndex, removed, ...added),
  }));
  if (model === result.model) return result;
  const beats = [...(result.change?.beats ?? []), spliceAt(address, beatIndex, removed, added.length)];
  return { ...result, model, change: { ...result.change, beats } };
}

/** Says of a voice that so many beats went from a place, and so many came there: for those that write whole bars. */
export const spliceAt = (
  { trackIndex, barIndex, voiceIndex }: VoiceAddress,
  at: number,
  removed: number,
  added: number,
): BeatSplice => ({ trackIndex, barIndex, voiceIndex, at, removed, added });

/** The cursor on the first of the selected beats. */
export function startOfSelection(selection: Selection): Selection {
  const { startBarIndex: barIndex, startBeatIndex: beatIndex } = normalizeRange(selection);
  return collapseTo({ ...toMainBeat(selection.focus), barIndex, beatIndex });
}

/** A grace step of the beat at the position. */
export const graceAt = (position: CursorPosition, step: number): CursorPosition => ({
  ...toMainBeat(position),
  isGrace: true,
  ...(step > 0 && { graceIndex: step }),
});
