import {
  type BarLineStyle,
  type BarModel,
  type BarNumberDisplay,
  type BeatModel,
  barCapacities,
  barCapacityTicks,
  type Clef,
  type CommandResult,
  clampPosition,
  collapseTo,
  compact,
  createEmptyMasterBar,
  createFollowingBar,
  createRestBar,
  type EditCommand,
  editedBars,
  fillStatus,
  hasSystemBreak,
  insertAt,
  isIntegerInRange,
  isSameValue,
  KEY_MODES,
  type KeySignature,
  type MasterBarModel,
  mapAllSystemBreaks,
  mapList,
  normalizeSystemBreaks,
  notesOfBar,
  type Ottava,
  removeAt,
  replaceAt,
  type SimileMark,
  type SongModel,
  type SystemBreakScope,
  shiftSystemBreaksForDelete,
  shiftSystemBreaksForInsert,
  type TimeSignature,
  timeSignatureAt,
  updateBar,
  updateTrackGroup,
  type VoiceModel,
  voiceTotalTicks,
  withField,
} from "@quavrelle/model";
import { removeBarKeepingPedals } from "./bar-marks.ts";
import { followSongKeys } from "./staff-keys.ts";
import {
  changeFocusedBar,
  changeFocusedMasterBar,
  type EditLabel,
  editResult,
  masterBarAtFocus,
  setMasterBarField,
} from "./steps.ts";

/*
 * Bars come and go, and what is set on them. All tracks share a bar, but for what belongs to one staff.
 */

/** Adds a bar of rests after the one under the cursor, in all tracks, and goes there. */
export const insertBar = (): EditCommand => (state) => {
  const { model, selection } = state;
  const focused = masterBarAtFocus(state);
  const signature = focused && timeSignatureAt(model.masterBars, focused.barIndex);
  if (!signature) return null;
  const { trackIndex, string } = selection.focus;
  const barIndex = focused.barIndex + 1;
  const capacity = barCapacityTicks(signature);
  const masterBars = insertAt(model.masterBars, barIndex, createEmptyMasterBar());
  const tracks = model.tracks.map((track) => ({
    ...track,
    bars: insertAt(track.bars, barIndex, createFollowingBar(track.bars[barIndex - 1], capacity)),
  }));
  return {
    model: mapAllSystemBreaks({ ...model, masterBars, tracks }, (breaks) =>
      shiftSystemBreaksForInsert(breaks, barIndex, masterBars.length),
    ),
    selection: collapseTo({ trackIndex, barIndex, voiceIndex: 0, beatIndex: 0, string }),
    label: "command.insertBar",
    change: { bars: { at: barIndex, removed: 0, added: 1 } },
  };
};

/**
 * Removes the bar under the cursor from all tracks, unless it is the only one. The bars after it keep the
 * signatures, staff keys and pedal that they had from it.
 */
export const deleteBar = (): EditCommand => (state) => {
  const { model, selection } = state;
  const focused = masterBarAtFocus(state);
  if (!focused || model.masterBars.length === 1) return null;
  const { barIndex, masterBar } = focused;
  const masterBars = removeAt(preserveInheritedSignatures(model.masterBars, barIndex, masterBar), barIndex);
  const tracks = model.tracks.map((track) => ({
    ...track,
    bars: carryStaffKey(removeBarKeepingPedals(track.bars, barIndex), barIndex, track.bars),
  }));
  const changed = mapAllSystemBreaks({ ...model, masterBars, tracks }, (breaks) =>
    shiftSystemBreaksForDelete(breaks, barIndex, masterBars.length),
  );
  const position = { ...selection.focus, barIndex, beatIndex: 0 };
  return {
    model: changed,
    selection: collapseTo(clampPosition(changed, position)),
    label: "command.deleteBar",
    change: { bars: { at: barIndex, removed: 1, added: 0 } },
  };
};

/** The bar after the one to be deleted gets the signatures that it inherits from it. */
function preserveInheritedSignatures(
  masterBars: readonly MasterBarModel[],
  barIndex: number,
  { timeSignature, keySignature }: MasterBarModel,
): readonly MasterBarModel[] {
  const next = masterBars[barIndex + 1];
  if (!next) return masterBars;
  const withTime = withField(next, "timeSignature", next.timeSignature ?? timeSignature);
  const withBoth = withField(withTime, "keySignature", next.keySignature ?? keySignature);
  return replaceAt(masterBars, barIndex + 1, withBoth);
}

/** The bar that followed a deleted one takes over the track's own key that began there. */
function carryStaffKey(
  bars: readonly BarModel[],
  barIndex: number,
  formerBars: readonly BarModel[],
): readonly BarModel[] {
  const next = bars[barIndex];
  if (!next) return bars;
  const keySignature = next.keySignature ?? formerBars[barIndex]?.keySignature;
  return replaceAt(bars, barIndex, withField(next, "keySignature", keySignature));
}

/**
 * From the bar under the cursor on, where empty bars get rests of the new length. Also stored where the bar already
 * inherits the same signature.
 */
export const setTimeSignature = (signature: TimeSignature): EditCommand => {
  if (!isValidTimeSignature(signature)) return () => null;
  const { numerator, denominator } = signature;
  const write = setMasterBarField("timeSignature", { numerator, denominator }, "command.setTimeSignature");
  return (state) => {
    const result = write(state);
    return result && { ...result, model: refillRestBars(state.model, result.model) };
  };
};

/** The note values that a time signature can count. */
export const TIME_DENOMINATORS: readonly number[] = [1, 2, 4, 8, 16, 32];

const isValidTimeSignature = ({ numerator, denominator }: TimeSignature): boolean =>
  isIntegerInRange(numerator, 1, 32) && TIME_DENOMINATORS.includes(denominator);

/** A bar in which nobody has written yet stays full when its time signature changes. The very same song without such. */
function refillRestBars(before: SongModel, after: SongModel): SongModel {
  const oldCapacities = barCapacities(before);
  const capacities = barCapacities(after);
  return mapList(after, "tracks", (track) =>
    mapList(track, "bars", (bar, barIndex) => {
      const old = oldCapacities[barIndex];
      const capacity = capacities[barIndex];
      if (old === undefined || capacity === undefined || old === capacity) return bar;
      return mapList(bar, "voices", (voice) =>
        isFullOfRests(voice, old) ? { ...voice, ...createRestBar(capacity).voices[0] } : voice,
      );
    }),
  );
}

const isFullOfRests = (voice: VoiceModel, capacity: number): boolean =>
  voice.beats.every(isBareRest) && fillStatus(voiceTotalTicks(voice), capacity) === null;

/** Whether it holds nothing that a new rest would lose: no text, no chord. */
const isBareRest = ({ duration: _, dots: __, ...others }: BeatModel): boolean =>
  isSameValue(others, { isRest: true, notes: [] });

/**
 * From the bar under the cursor on, also on staves that write it in another key. Also stored where the bar already
 * inherits the same key.
 */
export const setKeySignature = (signature: KeySignature): EditCommand => {
  if (!isValidKeySignature(signature)) return () => null;
  const { accidentals, mode } = signature;
  const write = setMasterBarField("keySignature", { accidentals, mode }, "command.setKeySignature");
  return (state) => {
    const result = write(state);
    return result && { ...result, model: followSongKeys(state.model, result.model) };
  };
};

const isValidKeySignature = ({ accidentals, mode }: KeySignature): boolean =>
  isIntegerInRange(accidentals, -7, 7) && KEY_MODES.includes(mode);

const toggleMasterBarFlag =
  (field: "isFreeTime" | "isAnacrusis" | "timeSignatureCommon", label: EditLabel) =>
  (): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, label, (masterBar) =>
      withField(masterBar, field, masterBar[field] ? null : true),
    );

export const toggleFreeTime = toggleMasterBarFlag("isFreeTime", "command.freeTime");

export const toggleAnacrusis = toggleMasterBarFlag("isAnacrusis", "command.anacrusis");

export const toggleTimeSignatureCommon = toggleMasterBarFlag(
  "timeSignatureCommon",
  "command.commonTimeSignature",
);

/** Starts a section with this name, its letter in a box; one of them is enough. Neither takes the section away. */
export const setSection = (text: string | null, marker?: string): EditCommand =>
  setMasterBarField(
    "section",
    text || marker ? { text: text ?? "", ...(marker && { marker }) } : null,
    "command.section",
  );

/** Null lets the bar line follow from the music. A light double line at the right is a double bar instead. */
export const setBarLine =
  (side: "left" | "right", style: BarLineStyle | null): EditCommand =>
  (state) => {
    if (side === "right" && style === "lightLight") return null;
    return changeFocusedMasterBar(state, "command.barLine", (masterBar) => {
      if (side === "left") return withField(masterBar, "barLineLeft", style);
      const changed = withField(masterBar, "barLineRight", style);
      if (changed === masterBar || style === null) return changed;
      return compact<MasterBarModel>({ ...changed, isDoubleBar: undefined });
    });
  };

/** Starts a new system at the bar under the cursor, or no longer. The first bar always starts one. */
export const toggleSystemBreak =
  (scope: SystemBreakScope): EditCommand =>
  (state) => {
    const { model, selection } = state;
    const { barIndex } = selection.focus;
    const barCount = model.masterBars.length;
    if (!isIntegerInRange(barIndex, 1, barCount - 1)) return null;

    const isRemoved = hasSystemBreak(model, scope, barIndex);
    const toggled = (breaks: readonly number[] = []) =>
      normalizeSystemBreaks(
        isRemoved ? breaks.filter((bar) => bar !== barIndex) : [...breaks, barIndex],
        barCount,
      );
    if (scope.kind === "song") {
      const changed = withField(model, "systemBreaks", toggled(model.systemBreaks));
      return editResult(state, changed, "command.toggleSystemBreak");
    }
    if (!model.tracks[scope.trackIndex]) return null;
    const changed = updateTrackGroup(model, scope.trackIndex, (track) =>
      withField(track, "systemBreaks", toggled(track.systemBreaks)),
    );
    return editResult(state, changed, "command.toggleSystemBreak");
  };

/*
 * What belongs to one staff's bar: these commands change the bar under the cursor in its track alone.
 */

const setBarField =
  <Field extends keyof BarModel>(
    field: Field,
    value: BarModel[Field] | null,
    label: EditLabel,
  ): EditCommand =>
  (state) =>
    changeFocusedBar(state, label, (bar) => withField(bar, field, value));

export const setClef = (clef: Clef): EditCommand =>
  setBarField("clef", clef === "g2" ? null : clef, "command.clef");

export const setClefOttava = (ottava: Ottava | null): EditCommand =>
  setBarField("clefOttava", ottava, "command.ottava");

export const setSimileMark = (mark: SimileMark | null): EditCommand =>
  setBarField("simileMark", mark, "command.simileMark");

/**
 * Takes the simile mark from each bar into which an edit brought notes: with it, the bar would play others. A mark for
 * two bars goes from both. The very same song when there is none.
 */
export const endWrittenSimiles = (
  before: SongModel,
  { model, change = {} }: Pick<CommandResult, "model" | "change">,
): SongModel =>
  model.tracks.reduce((song, { bars }, trackIndex) => {
    const written = editedBars(before, model, change, trackIndex).filter(
      ({ bar, old }) => bar.simileMark && old && hasNewNotes(bar, old),
    );
    return written
      .flatMap(({ barIndex }) => [barIndex, otherOfPair(bars, barIndex)])
      .reduce(
        (ended, barIndex) =>
          updateBar(ended, { trackIndex, barIndex }, (bar) => withField(bar, "simileMark", null)),
        song,
      );
  }, model);

function hasNewNotes(bar: BarModel, old: BarModel): boolean {
  const known = new Set(notesOfBar(old));
  return notesOfBar(bar).some((note) => !known.has(note));
}

/** The bar itself when its simile mark is for it alone. */
function otherOfPair(bars: readonly BarModel[], barIndex: number): number {
  const wayOf = (index: number) => WAYS_TO_OTHER[bars[index]?.simileMark ?? "simple"];
  const other = barIndex + wayOf(barIndex);
  return wayOf(other) + wayOf(barIndex) === 0 ? other : barIndex;
}

const WAYS_TO_OTHER: Readonly<Record<SimileMark, number>> = {
  simple: 0,
  firstOfDouble: 1,
  secondOfDouble: -1,
};

/** Null goes by the song's setting. */
export const setBarNumberDisplay = (mode: BarNumberDisplay | null): EditCommand =>
  setBarField("barNumberDisplay", mode, "command.barNumberDisplay");
