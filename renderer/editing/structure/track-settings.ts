import {
  type CommandResult,
  type EditCommand,
  type EditState,
  isIntegerInRange,
  isStringsTrack,
  isTrackColor,
  type TrackModel,
  updateTrack,
  updateTrackGroup,
} from "@quavrelle/model";
import { type EditLabel, editResult, withField } from "../steps/index.ts";

/*
 * What is set on a track as a whole. Name, sound, colour and mixer values belong to the instrument, so all
 * its staves get them; capo and transpositions belong to the one staff.
 */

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

export const renameTrack =
  (trackIndex: number, name: string): EditCommand =>
  (state) => {
    const trimmed = name.trim();
    if (trimmed === "") return null;
    return changeInstrument(state, trackIndex, "command.renameTrack", (track) =>
      withField(track, "name", trimmed),
    );
  };

/** Gives the instrument another General MIDI sound. Drum kits keep theirs. */
export const setTrackProgram =
  (trackIndex: number, program: number): EditCommand =>
  (state) => {
    if (!isIntegerInRange(program, 0, 127)) return null;
    return changeInstrument(state, trackIndex, "command.setMidiProgram", (track) =>
      track.isPercussion ? track : withField(track, "midiProgram", program),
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

export const setTrackVolume = setMixerValue("volume", 15, "command.setVolume", "track-vol");

/** 0 is left, 8 the centre. */
export const setTrackBalance = setMixerValue("balance", 8, "command.setBalance", "track-bal");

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

/** Moves what sounds, or only what is written, by up to 36 semitones. Not for drums. */
export const setTransposition =
  (trackIndex: number, field: "transposition" | "displayTransposition", semitones: number): EditCommand =>
  (state) => {
    if (!isIntegerInRange(semitones, -36, 36)) return null;
    const changed = updateTrack(state.model, trackIndex, (track) =>
      track.isPercussion ? track : withField(track, field, unlessDefault(semitones, 0)),
    );
    return editResult(state, changed, "command.setTransposition");
  };
