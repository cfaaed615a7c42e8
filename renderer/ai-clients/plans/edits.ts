import { toolChoices } from "@quavrelle/bridge";
import {
  type BeatAddress,
  type Bend,
  type BendPoint,
  beatDurationTicks,
  type CursorPosition,
  collapseTo,
  durationTicks,
  type EditCommand,
  getBeat,
  isExemptBar,
  isIntegerInRange,
  isTrackPresetId,
  MAX_TEXT_LENGTH,
  midiNumberOf,
  type NoteValue,
  type SongModel,
  trackKind,
  tuningNoteNames,
  updateTrack,
  voiceAt,
  withField,
} from "@quavrelle/model";
import {
  addPercussionNote,
  addPitchedNote,
  addTrack,
  advanceAtSongEnd,
  deleteBar,
  enterFret,
  initialTempoMarkOf,
  insertBar,
  isValidArticulation,
  setAccent,
  setBend,
  setFret,
  setHarmonic,
  setInitialTempo,
  setNoteFlagEffect,
  setSlideOut,
  setSongInfo,
  setStaffKey,
  setTimeSignature,
  setTuning,
  setVibrato,
} from "../../editing/index.ts";
import { countNotes, drumText } from "../reading.ts";
import {
  type Args,
  asRecord,
  atCursor,
  type Check,
  guardedWrite,
  invalidArgs,
  isNoteDuration,
  isOneOf,
  type Planner,
  readBarPosition,
  readBeatAddress,
  readCursorPosition,
  readIndex,
  readInteger,
  readNullableEnum,
  sequence,
  type TargetProblem,
  type ToolPlan,
  unchanged,
  withoutPlace,
  write,
} from "./plan.ts";
import { barFullProblem, barProblem, targetProblem, trackProblem } from "./targets.ts";

const POSITION_TEXT =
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
    writeFret(fret, duration),
    (song) => {
      const { duration: value, dots } = getBeat(song, position) ?? {};
      if (duration === undefined || duration === value) return null;
      return unchanged(
        `the beat is ${dots ? "dotted " : ""}${value}, not ${duration}: a note that is there keeps its length, and a rest becomes no longer than the room before the next note`,
      );
    },
  );
};

/**
 * With nothing but rests behind it, a note that shortens its rest ends the bar for now: the client adds the next beat there.
 * Otherwise the notes behind it stay where they are, and a longer one takes the rests before them, as when it is typed. At the
 * end of a bar that need not be filled, it is as long as the client says.
 */
const writeFret =
  (fret: number, duration: NoteValue | undefined): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const [beat, ...behind] = voiceAt(state.model, focus)?.beats.slice(focus.beatIndex) ?? [];
    const isLonger =
      duration &&
      beat?.isRest &&
      durationTicks(duration) > beatDurationTicks(beat) &&
      (behind.length > 0 || !isExemptBar(state.model.masterBars[focus.barIndex]));
    const isPhrase = !duration || (behind.every(({ isRest }) => isRest) && !isLonger);
    return (isPhrase ? setFret(fret, duration, duration && 0) : enterFret(fret, { duration, dots: 0 }))(
      state,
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
  const key = midiNumberOf({ octave, tone });
  return write(
    atCursor({ ...address, string: 1 }, addPitchedNote(address, octave, tone)),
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
    atCursor({ ...address, string: 1 }, addPercussionNote(address, articulation)),
    (song) =>
      targetProblem(song, address, { kind: "percussion" }) ?? missingDrum(song, address, articulation),
    undefined,
    ({ tracks }) =>
      `The new note is ${drumText(tracks[address.trackIndex]!.percussionArticulations![articulation]!)}`,
  );
};

function missingDrum(
  { tracks }: SongModel,
  { trackIndex }: BeatAddress,
  articulation: number,
): TargetProblem | null {
  const track = tracks[trackIndex];
  if (!track || isValidArticulation(track, articulation)) return null;
  return unchanged(`trackIndex ${trackIndex} has no articulation ${articulation}`);
}

export const planInsertBeat: Planner = (args) => {
  const address = readBeatAddress(args);
  if (!address) return invalidArgs("trackIndex / barIndex / voiceIndex / beatIndex must be integers >= 0");
  const { duration = "quarter" } = args;
  if (!isNoteDuration(duration)) return invalidArgs(DURATION_TEXT);
  const position = { ...address, string: 1 };
  return guardedWrite(
    position,
    (song) =>
      targetProblem(song, position, { kind: "any", beginsVoice: true }) ?? barFullProblem(song, position),
    advanceAtSongEnd(duration),
  );
};

const TEXTS = ["title", "subtitle", "artist", "album", "words", "music"] as const;

export const planSetSongInfo: Planner = (args) => {
  const given = TEXTS.filter((name) => args[name] !== undefined);
  const unreadable = given.find((name) => typeof args[name] !== "string");
  if (unreadable) return invalidArgs(`${unreadable} must be a string`);
  const endless = given.find((name) => String(args[name]).length > MAX_TEXT_LENGTH);
  if (endless) return invalidArgs(`${endless} must have no more than ${MAX_TEXT_LENGTH} characters`);
  const { tempoBpm } = args;
  const commands: EditCommand[] = [];
  if (given.length > 0)
    commands.push(setSongInfo(Object.fromEntries(given.map((name) => [name, args[name]]))));
  if (tempoBpm !== undefined) {
    if (!isIntegerInRange(tempoBpm, 10, 400))
      return invalidArgs("tempoBpm must be an integer between 10 and 400");
    commands.push(setInitialTempo(tempoBpm));
  }
  if (commands.length === 0) return invalidArgs("specify at least one field to change");
  return write(sequence(commands, "command.songInfo"), undefined, undefined, lostTempoWord);
};

/** A tempo name that promises another tempo goes with the old one. */
function lostTempoWord(after: SongModel, before: SongModel): string | null {
  const { label } = initialTempoMarkOf(before);
  const { bpm, label: left } = initialTempoMarkOf(after);
  return !label || left ? null : `“${label}” no longer stands at the start: it doesn't fit ${bpm} bpm`;
}

export const planAddTrack: Planner = ({ preset }, { trackPresetName }) =>
  isTrackPresetId(preset)
    ? write(addTrack(preset, trackPresetName(preset)))
    : invalidArgs(`preset must be one of: ${toolChoices.trackPresets.join(" / ")}`);

const atBar = (position: CursorPosition, command: EditCommand, check: Check = () => null): ToolPlan =>
  write(atCursor(position, command), (song) => barProblem(song, position) ?? check(song));

export const planSetTimeSignature: Planner = (args) => {
  const position = readBarPosition(args);
  const numerator = readInteger(args.numerator);
  const denominator = readInteger(args.denominator);
  return !position || numerator === undefined || denominator === undefined
    ? invalidArgs("trackIndex / barIndex / numerator / denominator must be integers")
    : atBar(position, setTimeSignature({ numerator, denominator }));
};

export const planSetKeySignature: Planner = (args) => {
  const position = readBarPosition(args);
  const accidentals = readInteger(args.accidentals);
  if (!position || accidentals === undefined)
    return invalidArgs(
      "trackIndex / barIndex / accidentals must be integers (accidentals: -7 to +7; negative = flats, positive = sharps)",
    );
  const { mode = "major" } = args;
  return isOneOf(toolChoices.modes, mode)
    ? atBar(position, setStaffKey({ accidentals, mode }))
    : invalidArgs("mode must be major or minor");
};

const planBar =
  (command: EditCommand, check?: Check): Planner =>
  (args) => {
    const position = readBarPosition(args);
    return position
      ? atBar(position, command, check)
      : invalidArgs("trackIndex / barIndex must be integers >= 0");
  };

export const planInsertBar = planBar(insertBar());
export const planDeleteBar = planBar(deleteBar(), ({ masterBars }) =>
  masterBars.length === 1 ? unchanged("the last remaining bar cannot be deleted") : null,
);

export const planSetTuning: Planner = ({ trackIndex: index, tuning, outOfRange = "delete" }) => {
  const trackIndex = readIndex(index);
  if (trackIndex === undefined || !Array.isArray(tuning) || tuning.length === 0)
    return invalidArgs(
      "trackIndex must be an integer >= 0 and tuning must be an array of MIDI numbers (lowest string first)",
    );
  if (!tuning.every(Number.isInteger))
    return invalidArgs("every tuning element must be a MIDI number (integer)");
  if (!isOneOf(toolChoices.outOfRange, outOfRange)) return invalidArgs("outOfRange must be delete or clamp");
  return write(
    withoutPlace(setTuning(trackIndex, tuning, outOfRange)),
    (song) => trackProblem(song, trackIndex) ?? missingStrings(song, trackIndex),
    undefined,
    (after, before) => {
      const [left, had] = [after, before].map(({ tracks }) =>
        countNotes(tracks[trackIndex]!.bars.flatMap(({ voices }) => voices)),
      ) as [number, number];
      const { name, tuning: now = [] } = after.tracks[trackIndex]!;
      const tuned = `trackIndex ${trackIndex}, ${name}, is tuned to ${tuningNoteNames(now, "lowToHigh").join(" ")}`;
      return left < had ? `${tuned}. ${had - left} note(s) on strings that are gone were deleted` : tuned;
    },
  );
};

function missingStrings({ tracks }: SongModel, trackIndex: number): TargetProblem | null {
  const kind = trackKind(tracks[trackIndex]!);
  return kind === "strings"
    ? null
    : {
        cause: "wrong-track-kind",
        message: `trackIndex ${trackIndex} is a ${kind} track and has no strings to tune`,
      };
}

interface Technique {
  readonly name: string;
  readonly set: EditCommand;
  /** Takes it away again; missing when that is what is asked for. */
  readonly clear: EditCommand | undefined;
}

const technique = <Value>(
  name: string,
  set: (value: Value | null) => EditCommand,
  value: Value | null,
): Technique => ({ name, set: set(value), clear: value === null ? undefined : set(null) });

/** A technique, undefined when it isn't given, or why it can't be read. */
type Reading =
  { readonly ok: true; readonly technique?: Technique } | { readonly ok: false; readonly message: string };

const flag =
  (name: (typeof toolChoices.flags)[number]) =>
  (args: Args): Reading => {
    const on = args[name];
    if (on === undefined) return { ok: true };
    if (typeof on !== "boolean") return { ok: false, message: `${name} must be true or false` };
    return { ok: true, technique: technique(name, (value) => setNoteFlagEffect(name, !!value), on || null) };
  };

const choice =
  <Choice extends string>(
    name: string,
    choices: readonly Choice[],
    set: (value: Choice | null) => EditCommand,
  ) =>
  (args: Args): Reading => {
    const read = readNullableEnum(args, name, choices);
    if (!read.ok) return read;
    return read.value === undefined
      ? { ok: true }
      : { ok: true, technique: technique(name, set, read.value) };
  };

/** In the order in which they are checked and set. */
const TECHNIQUES: readonly ((args: Args) => Reading)[] = [
  ...toolChoices.flags.map(flag),
  choice("harmonic", toolChoices.harmonics, setHarmonic),
  choice("vibrato", toolChoices.vibratos, setVibrato),
  choice("accent", toolChoices.accents, setAccent),
  choice("slide", toolChoices.slides, setSlideOut),
];

export const planSetNoteEffects: Planner = (args) => {
  const position = readCursorPosition(args);
  if (!position) return invalidArgs(POSITION_TEXT);
  const techniques: Technique[] = [];
  for (const readTechnique of TECHNIQUES) {
    const reading = readTechnique(args);
    if (!reading.ok) return invalidArgs(reading.message);
    if (reading.technique) techniques.push(reading.technique);
  }
  if (techniques.length === 0)
    return invalidArgs(
      `specify at least one technique to change (${toolChoices.flags.join(" / ")} / harmonic / vibrato / accent / slide)`,
    );
  return onNote(position, techniques, "command.setNoteEffects");
};

export const planSetBend: Planner = (args) => {
  const position = readCursorPosition(args);
  if (!position) return invalidArgs(POSITION_TEXT);
  // Only null clears the bend: a type that is missing is refused.
  const { type = "" } = args;
  const read = readNullableEnum({ type }, "type", toolChoices.bendTypes);
  if (!read.ok) return invalidArgs(read.message);
  const setTo = (bend: Bend | null) => onNote(position, [technique("bend", setBend, bend)], "command.bend");
  if (!read.value) return setTo(null);
  const points = readBendPoints(args.points);
  return points
    ? setTo({ type: read.value, points })
    : invalidArgs(
        "points must be an array of { offset: 0-60, quarterTones: 0-12 } with at least 2 entries in ascending offset order (quarterTones are quarter steps: 2 = semitone, 4 = whole tone)",
      );
};

const onNote = (
  position: CursorPosition,
  techniques: readonly Technique[],
  label: `command.${string}`,
): ToolPlan =>
  guardedWrite(
    position,
    (song) => targetProblem(song, position, { kind: "any", string: true, note: true }),
    onNamedString(
      position,
      sequence(
        techniques.map(({ set }) => set),
        label,
      ),
    ),
    (song) => impossibleProblem(song, position, techniques),
  );

/** The command for the string that the client names, also where the page shows none and keys mean the whole beat. */
const onNamedString =
  ({ trackIndex }: CursorPosition, command: EditCommand): EditCommand =>
  ({ model, selection }) => {
    const withTablature = (song: SongModel, shown: false | null) =>
      updateTrack(song, trackIndex, (track) => withField(track, "showTablature", shown));
    const result = command({ model: withTablature(model, null), selection });
    const shown = model.tracks[trackIndex]!.showTablature ?? null;
    return result && { ...result, model: withTablature(result.model, shown) };
  };

/** What could not be given to the note, such as a tie with no note before: it isn't there to be taken away. */
function impossibleProblem(
  model: SongModel,
  position: CursorPosition,
  techniques: readonly Technique[],
): TargetProblem | null {
  const state = { model, selection: collapseTo(position) };
  const impossible = techniques.filter(({ clear }) => clear && !clear(state)).map(({ name }) => name);
  return impossible.length > 0 ? unchanged(`${impossible.join(" / ")} cannot be set at that position`) : null;
}

function readBendPoints(value: unknown): readonly BendPoint[] | undefined {
  if (!Array.isArray(value) || value.length < 2 || value.length > 61) return undefined;
  const points: BendPoint[] = [];
  for (const entry of value) {
    const { offset, quarterTones } = asRecord(entry);
    const earliest = points.at(-1)?.offset ?? 0;
    if (!isIntegerInRange(offset, earliest, 60) || !isIntegerInRange(quarterTones, 0, 12)) return undefined;
    points.push({ offset, quarterTones });
  }
  return points;
}
