import {
  type BarModel,
  type BeatModel,
  barCapacities,
  CENTRE_BALANCE,
  type CommandResult,
  type CursorPosition,
  clampSelection,
  collapseTo,
  compact,
  createPresetTracks,
  type EditCommand,
  type EditState,
  type GraceNoteModel,
  groupMemberIndexes,
  insertAt,
  isIntegerInRange,
  isSameList,
  isStringsTrack,
  isTrackColor,
  isTrackPresetId,
  mapBeats,
  mapGraceStepNotes,
  mapRecords,
  type NoteModel,
  onPlayedString,
  removeAt,
  type Selection,
  type SongModel,
  staffGroups,
  TRACK_PRESETS,
  type TrackModel,
  type TrackPresetId,
  UNITY_VOLUME,
  updateTrack,
  updateTrackGroup,
  withField,
  withTracks,
  withTrueNotes,
} from "@quavrelle/model";
import { followTransposition, withSongKeys } from "./staff-keys.ts";
import { type EditLabel, editResult, normalizeFlag } from "./steps.ts";

/*
 * Which tracks the song has, and their order. The staves of one instrument stay together.
 */

/** Adds the preset's tracks below all others, filled with rests, and puts the cursor at their start. */
export const addTrack =
  (presetId: TrackPresetId, name?: string): EditCommand =>
  ({ model }) => {
    if (!isTrackPresetId(presetId)) return null;
    const preset = TRACK_PRESETS[presetId];
    const named = { ...preset, name: name?.trim() || preset.name };
    const added = createPresetTracks(named, barCapacities(model)).map((track) => withSongKeys(track, model));
    return {
      model: withTracks(model, [...model.tracks, ...added]),
      selection: collapseTo({
        trackIndex: model.tracks.length,
        barIndex: 0,
        voiceIndex: 0,
        beatIndex: 0,
        string: 1,
      }),
      label: "command.addTrack",
      change: { tracks: [...model.tracks.keys(), ...added.map(() => -1)] },
    };
  };

/** Removes the track's whole instrument, unless it is the only one. */
export const removeTrack =
  (trackIndex: number): EditCommand =>
  ({ model, selection }) => {
    if (!model.tracks[trackIndex]) return null;
    const removed = groupMemberIndexes(model, trackIndex);
    const order = [...model.tracks.keys()].filter((index) => !removed.includes(index));
    if (order.length === 0) return null;
    const changed = inOrder(model, order);
    const shifted = mapEnds(selection, (end) => shiftAfterRemoval(end, removed[0]!, removed.length));
    return {
      model: changed,
      selection: clampSelection(changed, shifted),
      label: "command.removeTrack",
      change: { tracks: order },
    };
  };

/** A place in a removed track goes to the track above; those below keep their track. */
function shiftAfterRemoval(position: CursorPosition, head: number, count: number): CursorPosition {
  if (position.trackIndex < head) return position;
  return { ...position, trackIndex: Math.max(head - 1, position.trackIndex - count) };
}

/** Moves the track's instrument past the one above (−1) or below (1). */
export const moveTrack =
  (trackIndex: number, step: -1 | 1): EditCommand =>
  (state) => {
    const groups = staffGroups(state.model);
    const from = groups.findIndex((group) => group.includes(trackIndex));
    const neighbour = from < 0 ? undefined : groups[from + step]?.[0];
    return neighbour === undefined ? null : moveTrackTo(trackIndex, neighbour)(state);
  };

/** Moves the instrument of one track to the place of another's. The selection goes with its tracks. */
export const moveTrackTo =
  (fromIndex: number, toIndex: number): EditCommand =>
  ({ model, selection }) => {
    const groups = staffGroups(model);
    const from = groups.findIndex((group) => group.includes(fromIndex));
    const to = groups.findIndex((group) => group.includes(toIndex));
    const moved = groups[from];
    if (!moved || to < 0 || from === to) return null;
    const order = insertAt(removeAt(groups, from), to, moved).flat();
    return {
      model: inOrder(model, order),
      selection: mapEnds(selection, (end) => ({ ...end, trackIndex: order.indexOf(end.trackIndex) })),
      label: "command.moveTrack",
      change: { tracks: order },
    };
  };

/** The song with these of its tracks. */
const inOrder = (model: SongModel, order: readonly number[]): SongModel =>
  withTracks(
    model,
    order.map((index) => model.tracks[index]!),
  );

const mapEnds = (
  { anchor, focus }: Selection,
  change: (end: CursorPosition) => CursorPosition,
): Selection => ({ anchor: change(anchor), focus: change(focus) });

/*
 * What is set on a track as a whole. Name, sound, colour and mixer values belong to the instrument, so all
 * its staves get them; capo and transpositions belong to the one staff.
 */

/** The short name of the old one goes: the page then shortens the new one. */
export const renameTrack =
  (trackIndex: number, name: string): EditCommand =>
  (state) => {
    const trimmed = name.trim();
    if (trimmed === "") return null;
    return changeInstrument(state, trackIndex, "command.renameTrack", (track) =>
      track.name === trimmed ? track : withField(withField(track, "name", trimmed), "shortName", null),
    );
  };

/** Gives the instrument another General MIDI sound, for the whole song. Drum kits keep theirs. */
export const setTrackProgram =
  (trackIndex: number, program: number): EditCommand =>
  (state) => {
    if (!isIntegerInRange(program, 0, 127)) return null;
    return changeInstrument(state, trackIndex, "command.setMidiProgram", (track) =>
      track.isPercussion || track.midiProgram === program
        ? track
        : compact<TrackModel>({
            ...track,
            midiProgram: program,
            midiBank: undefined,
            bars: mapRecords(track.bars, (bar) => withField(bar, "soundChanges", null)),
          }),
    );
  };

/** "#" and six hex digits, or null for the colour that the track's place gives it. */
export const setTrackColor =
  (trackIndex: number, color: string | null): EditCommand =>
  (state) => {
    if (color !== null && !isTrackColor(color)) return null;
    return changeInstrument(state, trackIndex, "command.setTrackColor", (track) =>
      withField(track, "color", color),
    );
  };

/** Values of the mixer go from 0 to 16. Those of one track that follow each other quickly make one undo step. */
const setMixerValue =
  (field: "volume" | "balance", byDefault: number, label: EditLabel, coalesceKey: string) =>
  (trackIndex: number, value: number): EditCommand =>
  (state) => {
    if (!isIntegerInRange(value, 0, 16)) return null;
    const change = (track: TrackModel) => withField(track, field, unlessDefault(value, byDefault));
    return changeInstrument(state, trackIndex, label, change, `${coalesceKey}:${trackIndex}`);
  };

export const setTrackVolume = setMixerValue("volume", UNITY_VOLUME, "command.setVolume", "track-vol");

/** 0 is left. */
export const setTrackBalance = setMixerValue("balance", CENTRE_BALANCE, "command.setBalance", "track-bal");

/** The fret that the capo closes, up to 12, on string tracks. */
export const setCapo =
  (trackIndex: number, capo: number): EditCommand =>
  (state) => {
    if (!isIntegerInRange(capo, 0, 12)) return null;
    const changed = updateTrack(state.model, trackIndex, (track) =>
      isStringsTrack(track) ? withField(track, "capo", unlessDefault(capo, 0)) : track,
    );
    return editResult(state, changed, "command.setCapo");
  };

/** Lets all notes of a string track ring on, or no longer. */
export const toggleAutoLetRing =
  (trackIndex: number): EditCommand =>
  (state) => {
    const changed = updateTrack(state.model, trackIndex, (track) =>
      isStringsTrack(track) ? withField(track, "autoLetRing", track.autoLetRing ? null : true) : track,
    );
    return editResult(state, changed, "command.autoLetRing");
  };

/** Moves what sounds, or only what is written, by up to 36 semitones; a key is written with its notes. Not for drums. */
export const setTransposition =
  (trackIndex: number, field: "transposition" | "displayTransposition", semitones: number): EditCommand =>
  (state) => {
    if (!isIntegerInRange(semitones, -36, 36)) return null;
    const result = changeInstrument(state, trackIndex, "command.setTransposition", (track) =>
      track.isPercussion ? track : withField(track, field, unlessDefault(semitones, 0)),
    );
    if (!result) return null;
    const model = groupMemberIndexes(state.model, trackIndex).reduce(
      (song, staffIndex) => followTransposition(state.model, song, staffIndex),
      result.model,
    );
    return { ...result, model };
  };

/** Changes every staff of the track's instrument. */
function changeInstrument(
  state: EditState,
  trackIndex: number,
  label: EditLabel,
  change: (track: TrackModel) => TrackModel,
  coalesceKey?: string,
): CommandResult | null {
  if (!state.model.tracks[trackIndex]) return null;
  return editResult(state, updateTrackGroup(state.model, trackIndex, change), label, coalesceKey);
}

const unlessDefault = (value: number, byDefault: number): number | null =>
  value === byDefault ? null : value;

/**
 * Gives a string track other open strings, lowest first. Notes keep their string and fret; the rule says
 * what becomes of those on strings that the track loses.
 */
export const setTuning =
  (trackIndex: number, tuning: readonly number[], lostStrings: LostStringRule): EditCommand =>
  ({ model, selection }) => {
    const before = model.tracks[trackIndex];
    if (!before?.tuning || !isStringsTrack(before)) return null;
    if (!isValidTuning(tuning) || isSameList(before.tuning, tuning)) return null;
    const hasFewer = tuning.length < before.tuning.length;
    const changed = updateTrack(model, trackIndex, (track) =>
      compact<TrackModel>({
        ...track,
        tuning: [...tuning],
        tuningName: undefined,
        bars: hasFewer
          ? mapRecords(track.bars, (bar) => remapBarStrings(bar, tuning.length, lostStrings))
          : track.bars,
      }),
    );
    return { model: changed, selection: clampSelection(changed, selection), label: "command.setTuning" };
  };

/** Notes on strings that a track loses go, or the highest of them moves to the last string if that is free. */
export type LostStringRule = "delete" | "clamp";

/** Whether an instrument can have these open strings: 1 to 10 MIDI numbers. */
const isValidTuning = (tuning: readonly number[]): boolean =>
  isIntegerInRange(tuning.length, 1, 10) && tuning.every((pitch) => isIntegerInRange(pitch, 0, 127));

/** The bar for a track with fewer strings; the very same one when none of its notes lay on the others. */
const remapBarStrings = (bar: BarModel, stringCount: number, rule: LostStringRule): BarModel =>
  mapBeats(bar, (beat) => remapBeatStrings(beat, stringCount, rule));

function remapBeatStrings(beat: BeatModel, stringCount: number, rule: LostStringRule): BeatModel {
  const notes = remapNotes(beat.notes, stringCount, rule);
  const grace = beat.grace && mapGraceStepNotes(beat.grace, (step) => remapNotes(step, stringCount, rule));
  if (notes === beat.notes && grace === beat.grace) return beat;
  const isRest = notes.length === 0 ? true : undefined;
  return withTrueNotes(beat, compact<BeatModel>({ ...beat, notes, grace, isRest }));
}

function remapNotes<Note extends NoteModel | GraceNoteModel>(
  notes: readonly Note[],
  stringCount: number,
  rule: LostStringRule,
): readonly Note[] {
  const isLost = ({ string = 0 }: Note) => string > stringCount;
  const [highest, ...others] = notes.filter(isLost);
  if (!highest) return notes;
  const kept = notes.filter((note) => !isLost(note));
  if (rule === "delete" || kept.some(({ string }) => string === stringCount)) return kept;
  const moved = others.reduce((best, note) => (note.string! < best.string! ? note : best), highest);
  return [...kept, { ...moved, string: stringCount }];
}

/*
 * What of the tracks is drawn.
 */

/** Shows or hides the instrument where several tracks are shown. The last visible one stays. */
export const setTrackVisibleOnMultiTrack =
  (trackIndex: number, isVisible: boolean): EditCommand =>
  (state) => {
    if (!state.model.tracks[trackIndex]) return null;
    const changed = updateTrackGroup(state.model, trackIndex, (track) =>
      withField(track, "isVisibleOnMultiTrack", isVisible ? null : false),
    );
    if (changed.tracks.every((track) => track.isVisibleOnMultiTrack === false)) return null;
    return editResult(state, changed, "command.setTrackVisible");
  };

export const hideFocusedTrackOnMultiTrack = (): EditCommand => (state) =>
  setTrackVisibleOnMultiTrack(state.selection.focus.trackIndex, false)(state);

export const showAllTracksOnMultiTrack = (): EditCommand => (state) => {
  const changed = state.model.tracks.reduce(
    (song, _, index) => updateTrack(song, index, (track) => withField(track, "isVisibleOnMultiTrack", null)),
    state.model,
  );
  return editResult(state, changed, "command.setTrackVisible");
};

/**
 * Changes what is given of the track's staves. Only string tracks have a tablature. Does not apply when the
 * instrument would lose its last staff.
 */
export const setStaffDisplay =
  (trackIndex: number, display: StaffDisplay): EditCommand =>
  (state) => {
    const lineCount = display.standardNotationLineCount;
    if (lineCount !== undefined && !isIntegerInRange(lineCount, 1, 20)) return null;
    const changed = updateTrack(state.model, trackIndex, (track) => {
      if (display.showTablature !== undefined && !isStringsTrack(track)) return track;
      const shown = STAFF_FLAGS.reduce(
        (result, flag) => withField(result, flag, normalizeFlag(display[flag], track[flag], STAVES[flag])),
        track,
      );
      if (lineCount === undefined) return shown;
      return withField(shown, "standardNotationLineCount", lineCount === 5 ? null : lineCount);
    });
    const isLost = isInstrumentDrawn(state.model, trackIndex) && !isInstrumentDrawn(changed, trackIndex);
    if (isLost) return null;
    const selection = onPlayedString(changed, state.selection);
    return editResult({ ...state, selection }, changed, "command.staffDisplay");
  };

/** Whether any staff of the track's instrument is on the page. Numbers aren't drawn. */
const isInstrumentDrawn = (song: SongModel, trackIndex: number): boolean =>
  groupMemberIndexes(song, trackIndex).some((index) => {
    const track = song.tracks[index]!;
    if (track.showStandardNotation ?? STAVES.showStandardNotation) return true;
    const hasTablature = isStringsTrack(track) && (track.showTablature ?? STAVES.showTablature);
    return hasTablature || (!track.isPercussion && track.showSlash === true);
  });

type StaffDisplay = { readonly [Flag in keyof typeof STAVES]?: boolean } & {
  /** 1 to 20. */
  readonly standardNotationLineCount?: number;
};

/** Whether each staff is drawn unless the track says otherwise. */
const STAVES = {
  showTablature: true,
  showStandardNotation: true,
  showSlash: false,
  showNumbered: false,
} as const;

const STAFF_FLAGS = Object.keys(STAVES) as (keyof typeof STAVES)[];
