import {
  type BarLineStyle,
  type BarModel,
  type BarNumberDisplay,
  type BeatModel,
  barCapacities,
  type Clef,
  compact,
  createRestBar,
  type EditCommand,
  fillStatus,
  hasSystemBreak,
  isIntegerInRange,
  isSameValue,
  KEY_MODES,
  type KeySignature,
  type MasterBarModel,
  mapList,
  normalizeSystemBreaks,
  type Ottava,
  type SongModel,
  type SystemBreakScope,
  type TimeSignature,
  updateTrackGroup,
  type VoiceModel,
  voiceTotalTicks,
  withField,
} from "@quavrelle/model";
import { followSongKeys } from "./staff-keys.ts";
import {
  changeFocusedBar,
  changeFocusedMasterBar,
  type EditLabel,
  editResult,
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

/** Null goes by the song's setting. */
export const setBarNumberDisplay = (mode: BarNumberDisplay | null): EditCommand =>
  setBarField("barNumberDisplay", mode, "command.barNumberDisplay");
