import {
  type BarLineStyle,
  type BarModel,
  type BarNumberDisplay,
  barCapacityTicks,
  barFillMeter,
  type Clef,
  compact,
  durationTicks,
  type EditCommand,
  fillStatus,
  hasSystemBreak,
  isExemptBar,
  isIntegerInRange,
  isPickup,
  isPlainRest,
  isSameValue,
  isWholeRest,
  KEY_MODES,
  type KeySignature,
  type MasterBarModel,
  MOST_ACCIDENTALS,
  mapList,
  normalizeSystemBreaks,
  type Ottava,
  resolveKeySignatures,
  resolveTimeSignatures,
  type SongModel,
  type SystemBreakScope,
  type TimeSignature,
  timeSignatureAt,
  updateBar,
  updateTrackGroup,
  updateVoice,
  usualClef,
  type VoiceModel,
  voiceTotalTicks,
  withField,
} from "@quavrelle/model";
import { endWithNotes } from "./pickups.ts";
import { restsBehind, restsLike } from "./rests.ts";
import { followSongKeys, songKeyOf, spelledAs } from "./staff-keys.ts";
import {
  asSetting,
  changeFocusedBar,
  changeFocusedMasterBar,
  type EditLabel,
  editResult,
  masterBarAtFocus,
  setMasterBarField,
} from "./steps.ts";

/*
 * What is set on bars. All tracks share a bar, but for what belongs to one staff.
 */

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
    const changed = result && { ...result, model: followTimeSignatures(state.model, result.model) };
    const inForce = timeSignatureAt(state.model.masterBars, state.selection.focus.barIndex);
    return asSetting(state, changed, "timeSignature", { numerator, denominator }, [inForce]);
  };
};

/** The note values that a time signature can count. */
export const TIME_DENOMINATORS: readonly number[] = [1, 2, 4, 8, 16, 32];

const isValidTimeSignature = ({ numerator, denominator }: TimeSignature): boolean =>
  isIntegerInRange(numerator, 1, 32) && TIME_DENOMINATORS.includes(denominator);

/**
 * After an edit of time signatures marks stay on their beats, a bar in which nobody has written yet stays full, and beams
 * that a file grouped for the old metre go by the new one.
 */
function followTimeSignatures(before: SongModel, after: SongModel): SongModel {
  const old = resolveTimeSignatures(before.masterBars);
  const now = resolveTimeSignatures(after.masterBars);
  // Pickups are as long as their notes in any metre.
  const stretchOf = (barIndex: number) =>
    isExemptBar(after.masterBars[barIndex])
      ? 1
      : barCapacityTicks(old[barIndex]!) / barCapacityTicks(now[barIndex]!);
  const regrouped = mapList(after, "masterBars", (masterBar, barIndex) =>
    isSameValue(old[barIndex], now[barIndex])
      ? masterBar
      : withMovedMarks(
          withField(masterBar, "beamingRule", null),
          "tempoChanges",
          stretchOf(barIndex),
          barCapacityTicks(now[barIndex]!),
        ),
  );
  return mapList(regrouped, "tracks", (track) =>
    mapList(track, "bars", (bar, barIndex) => {
      const stretch = stretchOf(barIndex);
      if (stretch === 1) return bar;
      const capacity = barCapacityTicks(now[barIndex]!);
      const sounding = withMovedMarks(bar, "soundChanges", stretch, capacity);
      const moved = withMovedMarks(sounding, "sustainPedals", stretch, capacity);
      return mapList(moved, "voices", (voice) =>
        isFullOfRests(voice, barCapacityTicks(old[barIndex]!))
          ? { ...voice, beats: restsLike(voice.beats[0]!, capacity) }
          : voice,
      );
    }),
  );
}

/**
 * The record with marks that stand so many times as far from the bar's start. Those that it has no room for stand at its end,
 * each so far ahead of the next one that they stay apart.
 */
function withMovedMarks<Field extends string, Owner extends Marked<Field>>(
  owner: Owner,
  field: Field,
  stretch: number,
  capacity: number,
): Owner {
  let end = 1;
  const marks = owner[field]
    ?.map((mark) => ({ ...mark, position: mark.position * stretch }))
    .reverse()
    .map((mark) => {
      if (stretch <= 1 || mark.position < end) return mark;
      const position = end;
      end = Math.max(0, end - durationTicks("sixtyFourth") / capacity);
      return { ...mark, position };
    })
    .reverse();
  return withField(owner, field, marks as Owner[Field]);
}

type Marked<Field extends string> = { readonly [Key in Field]?: readonly { readonly position: number }[] };

const isFullOfRests = (voice: VoiceModel, capacity: number): boolean =>
  voice.beats.every(isPlainRest) && fillStatus(voiceTotalTicks(voice), capacity) === null;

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
    const changed = result && { ...result, model: followSongKeys(state.model, result.model) };
    const inForce = resolveKeySignatures(state.model.masterBars)[state.selection.focus.barIndex];
    return asSetting(state, changed, "keySignature", { accidentals, mode }, [inForce]);
  };
};

/** The same, with the key as the staff under the cursor writes it. */
export const setStaffKey =
  (written: KeySignature): EditCommand =>
  (state) => {
    if (!isValidKeySignature(written)) return null;
    const result = setKeySignature(songKeyOf(state, written))(state);
    return result && { ...result, model: spelledAs(written, result.model, state.selection.focus) };
  };

const isValidKeySignature = ({ accidentals, mode }: KeySignature): boolean =>
  isIntegerInRange(accidentals, -MOST_ACCIDENTALS, MOST_ACCIDENTALS) && KEY_MODES.includes(mode);

const toggleMasterBarFlag =
  (field: "isFreeTime" | "isAnacrusis" | "timeSignatureCommon", label: EditLabel) =>
  (): EditCommand =>
  (state) =>
    setMasterBarField(field, masterBarAtFocus(state)?.masterBar[field] ? null : true, label)(state);

export const toggleFreeTime = toggleMasterBarFlag("isFreeTime", "command.freeTime");

/** A pickup ends with its last note; a bar that no longer is one gets rests instead. */
export const toggleAnacrusis = (): EditCommand => (state) => {
  const result = toggleMasterBarFlag("isAnacrusis", "command.anacrusis")()(state);
  if (!result) return null;
  const { model } = result;
  const { barIndex } = state.selection.focus;
  const masterBar = model.masterBars[barIndex];
  if (isPickup(masterBar)) return { ...result, model: endWithNotes(model, barIndex) };
  return isExemptBar(masterBar) ? result : { ...result, model: filledWithRests(model, barIndex) };
};

/** The song with rests behind all voices that are too short for the bar. */
function filledWithRests(song: SongModel, barIndex: number): SongModel {
  const signature = timeSignatureAt(song.masterBars, barIndex)!;
  const capacity = barCapacityTicks(signature);
  return song.tracks.reduce(
    (filled, _, trackIndex) =>
      updateBar(filled, { trackIndex, barIndex }, (bar) =>
        mapList(bar, "voices", (voice) => {
          const { beats } = voice;
          const total = voiceTotalTicks(voice);
          const status = beats.length > 0 && fillStatus(total, capacity);
          if (status && isWholeRest(voice)) return { ...voice, beats: restsLike(beats[0]!, capacity) };
          return status === "short"
            ? { ...voice, beats: [...beats, ...restsBehind(beats, capacity - total, signature)] }
            : voice;
        }),
      ),
    song,
  );
}

/** Ends the voice at the cursor with the rests it lacks, first those of a tuplet. Does not apply where none are lacking. */
export const fillBarWithRests = (): EditCommand => (state) => {
  const { focus } = state.selection;
  const meter = barFillMeter(state.model, focus);
  if (meter?.status !== "short") return null;
  const signature = timeSignatureAt(state.model.masterBars, focus.barIndex)!;
  const filled = updateVoice(state.model, focus, (voice) => {
    const rests = restsBehind(voice.beats, -meter.deltaTicks, signature);
    return rests.length > 0 ? { ...voice, beats: [...voice.beats, ...rests] } : voice;
  });
  return editResult(state, filled, "command.fillBarWithRests");
};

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

export const setClef =
  (clef: Clef): EditCommand =>
  (state) => {
    const track = state.model.tracks[state.selection.focus.trackIndex];
    const isUsual = track !== undefined && clef === usualClef(track);
    return setBarField("clef", isUsual ? null : clef, "command.clef")(state);
  };

export const setClefOttava = (ottava: Ottava | null): EditCommand =>
  setBarField("clefOttava", ottava, "command.ottava");

/** Null goes by the song's setting. */
export const setBarNumberDisplay = (mode: BarNumberDisplay | null): EditCommand =>
  setBarField("barNumberDisplay", mode, "command.barNumberDisplay");
