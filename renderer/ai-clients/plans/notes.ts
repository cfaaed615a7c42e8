/*
 * Plans the four edits that put notes and beats into a song. Each planner reads the raw arguments,
 * answers with an invalid-args error at the first that doesn't fit, and otherwise wraps an editing
 * command in a plan; the song is first seen when that plan runs. Fret and beat edits go through
 * `guardedWrite`, whose check can hold the command back. Pitched and percussion notes go through
 * `write`, whose check only explains why the command gave nothing.
 */
import { toolChoices } from "@quavrelle/bridge";
import { type BeatAddress, getBeat, midiNumberOf, type SongModel } from "@quavrelle/model";
import {
  addPercussionNote,
  addPitchedNote,
  advanceAtSongEnd,
  isValidArticulation,
  setFret,
} from "../../editing/index.ts";
import { isNoteDuration, readBeatAddress, readCursorPosition, readIndex, readInteger } from "./arguments.ts";
import { guardedWrite, invalidArgs, type Planner, type TargetProblem, unchanged, write } from "./plan.ts";
import { barFullProblem, targetProblem } from "./targets.ts";

/**
 * Strings count from 1, the four indexes from 0. The technique planners answer with this text too.
 */
export const POSITION_TEXT =
  "trackIndex / barIndex / voiceIndex / beatIndex must be integers >= 0, string must be an integer >= 1";
const DURATION_TEXT = `duration must be one of: ${toolChoices.noteValues.join(" / ")}`;

export const planSetFret: Planner = (args) => {
  const position = readCursorPosition(args);
  if (!position) return invalidArgs(POSITION_TEXT);
  const fret = readIndex(args.fret);
  if (fret === undefined) return invalidArgs("fret must be an integer >= 0");
  const { duration } = args;
  if (duration !== undefined && !isNoteDuration(duration)) return invalidArgs(DURATION_TEXT);
  return guardedWrite(
    position,
    (song) => targetProblem(song, position, { kind: "strings", string: true, beginsVoice: true }),
    setFret(fret, duration),
    (song) => {
      // Runs on the edited song. If "quarter" is asked for and the beat still has another value,
      // the fret may have been written, but the client is told that the duration was not.
      const value = getBeat(song, position)?.duration;
      if (duration === undefined || duration === value) return null;
      return unchanged(`the beat stays ${value}: duration is for rests only`);
    },
  );
};

export const planAddPitchedNote: Planner = (args) => {
  const address = readBeatAddress(args);
  const octave = readInteger(args.octave);
  const tone = readInteger(args.tone);
  if (!address || octave === undefined || tone === undefined)
    return invalidArgs(
      "trackIndex / barIndex / voiceIndex / beatIndex / octave / tone must be integers (middle C = octave 5, tone 0)",
    );
  // Needs no song, so it is worked out once here. It only words the explanation: a key of 128 is
  // refused by `addPitchedNote` or not at all.
  const key = midiNumberOf({ octave, tone });
  return write(
    addPitchedNote(address, octave, tone),
    (song) =>
      targetProblem(song, address, { kind: "pitched" }) ??
      (key > 127 ? unchanged(`MIDI key ${key} is above the highest, 127`) : null),
  );
};

export const planAddPercussionNote: Planner = (args) => {
  const address = readBeatAddress(args);
  const articulation = readInteger(args.articulation);
  if (!address || articulation === undefined)
    return invalidArgs(
      "trackIndex / barIndex / voiceIndex / beatIndex / articulation must be integers (articulation is an index into percussionArticulations from getTracksSummary)",
    );
  return write(
    addPercussionNote(address, articulation),
    (song) =>
      targetProblem(song, address, { kind: "percussion" }) ?? missingDrum(song, address, articulation),
  );
};

function missingDrum(
  { tracks }: SongModel,
  { trackIndex }: BeatAddress,
  articulation: number,
): TargetProblem | null {
  // `targetProblem` has reported a missing track before this runs; the test here is for the type.
  const track = tracks[trackIndex];
  if (!track || isValidArticulation(track, articulation)) return null;
  return unchanged(`track ${trackIndex} has no articulation ${articulation}`);
}

export const planInsertBeat: Planner = (args) => {
  const address = readBeatAddress(args);
  if (!address) return invalidArgs("trackIndex / barIndex / voiceIndex / beatIndex must be integers >= 0");
  const { duration = "quarter" } = args;
  if (!isNoteDuration(duration)) return invalidArgs(DURATION_TEXT);
  // The command wants a full cursor position, but no string matters to a new beat. The check
  // doesn't ask for one, so string 1 passes on tracks without strings.
  const position = { ...address, string: 1 };
  return guardedWrite(
    position,
    (song) =>
      targetProblem(song, position, { kind: "any", beginsVoice: true }) ?? barFullProblem(song, position),
    advanceAtSongEnd(duration),
  );
};
