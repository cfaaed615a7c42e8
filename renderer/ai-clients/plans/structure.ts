/*
 * Plans edits to the build of the song: time and key signatures, bars and tunings. All but the
 * tuning happen at a bar, so they read a bar position and pass through `atBar`, which runs the
 * command as if the cursor stood there. The checks given to `write` don't hold a command back;
 * they are asked for the reason once it has changed nothing.
 */
import { toolChoices } from "@quavrelle/bridge";
import { type CursorPosition, type EditCommand, type SongModel, trackKind } from "@quavrelle/model";
import { deleteBar, insertBar, setKeySignature, setTimeSignature, setTuning } from "../../editing/index.ts";
import { isOneOf, readBarPosition, readIndex, readInteger } from "./arguments.ts";
import {
  atCursor,
  type Check,
  invalidArgs,
  type Planner,
  type TargetProblem,
  type ToolPlan,
  unchanged,
  write,
} from "./plan.ts";
import { barProblem, trackProblem } from "./targets.ts";

/**
 * The extra check comes after `barProblem`, so it can count on the track and the bar being there.
 */
const atBar = (position: CursorPosition, command: EditCommand, check: Check = () => null): ToolPlan =>
  write(atCursor(position, command), (song) => barProblem(song, position) ?? check(song));

export const planSetTimeSignature: Planner = (args) => {
  const position = readBarPosition(args);
  // Only whole numbers are asked for here; which signatures are possible is left to
  // `setTimeSignature`.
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
    ? atBar(position, setKeySignature({ accidentals, mode }))
    : invalidArgs("mode must be major or minor");
};

/**
 * Has to be defined before the two planners below, which call it at load. Each keeps the one
 * command made then and uses it for all its calls.
 */
const planBar =
  (command: EditCommand, check?: Check): Planner =>
  (args) => {
    const position = readBarPosition(args);
    return position
      ? atBar(position, command, check)
      : invalidArgs("trackIndex / barIndex must be integers >= 0");
  };

export const planInsertBar = planBar(insertBar());
/**
 * Explains a refusal and doesn't cause it: `deleteBar` itself has to give nothing for the last
 * bar.
 */
export const planDeleteBar = planBar(deleteBar(), ({ masterBars }) =>
  masterBars.length === 1 ? unchanged("the last remaining bar cannot be deleted") : null,
);

export const planSetTuning: Planner = ({ trackIndex: index, tuning, outOfRange = "delete" }) => {
  const trackIndex = readIndex(index);
  // An empty list is refused together with a missing one, as a tuning needs at least one string.
  if (trackIndex === undefined || !Array.isArray(tuning) || tuning.length === 0)
    return invalidArgs(
      "trackIndex must be an integer >= 0 and tuning must be an array of MIDI numbers (lowest string first)",
    );
  if (!tuning.every(Number.isInteger))
    return invalidArgs("every tuning element must be a MIDI number (integer)");
  if (!isOneOf(toolChoices.outOfRange, outOfRange)) return invalidArgs("outOfRange must be delete or clamp");
  // Doesn't go through `atBar`, because a tuning belongs to the whole track and there is no bar to
  // look for.
  return write(
    setTuning(trackIndex, tuning, outOfRange),
    (song) => trackProblem(song, trackIndex) ?? missingStrings(song, trackIndex),
  );
};

function missingStrings({ tracks }: SongModel, trackIndex: number): TargetProblem | null {
  // The `!` relies on `trackProblem` having run first and found the track. That function could
  // test the kind as well, but its message would recommend a tool for writing notes, which is no
  // help with tuning.
  const kind = trackKind(tracks[trackIndex]!);
  return kind === "strings"
    ? null
    : {
        cause: "wrong-track-kind",
        message: `track ${trackIndex} is a ${kind} track and has no strings to tune`,
      };
}
