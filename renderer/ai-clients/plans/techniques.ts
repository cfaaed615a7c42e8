import { toolChoices } from "@quavrelle/bridge";
import { type BendPoint, type CursorPosition, type EditCommand, isIntegerInRange } from "@quavrelle/model";
import {
  setAccent,
  setBend,
  setHarmonic,
  setNoteFlagEffect,
  setSlideOut,
  setVibrato,
} from "../../editing/index.ts";
import { type Args, asRecord, readCursorPosition, readNullableEnum } from "./arguments.ts";
import { POSITION_TEXT } from "./notes.ts";
import { guardedWrite, invalidArgs, type Planner, sequence, type ToolPlan } from "./plan.ts";
import { targetProblem } from "./targets.ts";

/** The command that sets a technique, undefined when it isn't given, or why it can't be read. */
type Reading =
  | { readonly ok: true; readonly command: EditCommand | undefined }
  | { readonly ok: false; readonly message: string };

const flag =
  (name: (typeof toolChoices.flags)[number]) =>
  (args: Args): Reading => {
    const on = args[name];
    if (on === undefined) return { ok: true, command: undefined };
    if (typeof on !== "boolean") return { ok: false, message: `${name} must be true or false` };
    return { ok: true, command: setNoteFlagEffect(name, on) };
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
    return { ok: true, command: read.value === undefined ? undefined : set(read.value) };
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
  const commands: EditCommand[] = [];
  for (const readTechnique of TECHNIQUES) {
    const reading = readTechnique(args);
    if (!reading.ok) return invalidArgs(reading.message);
    if (reading.command) commands.push(reading.command);
  }
  if (commands.length === 0)
    return invalidArgs(
      `specify at least one technique to change (${toolChoices.flags.join(" / ")} / harmonic / vibrato / accent / slide)`,
    );
  return onNote(position, sequence(commands, "command.setNoteEffects"));
};

export const planSetBend: Planner = (args) => {
  const position = readCursorPosition(args);
  if (!position) return invalidArgs(POSITION_TEXT);
  // Only null clears the bend: a type that is missing is refused.
  const { type = "" } = args;
  const read = readNullableEnum({ type }, "type", toolChoices.bendTypes);
  if (!read.ok) return invalidArgs(read.message);
  if (!read.value) return onNote(position, setBend(null));
  const points = readBendPoints(args.points);
  return points
    ? onNote(position, setBend({ type: read.value, points }))
    : invalidArgs(
        "points must be an array of { offset: 0-60, quarterTones: 0-12 } with at least 2 entries in ascending offset order (quarterTones are quarter steps: 2 = semitone, 4 = whole tone)",
      );
};

const onNote = (position: CursorPosition, command: EditCommand): ToolPlan =>
  guardedWrite(
    position,
    (song) => targetProblem(song, position, { kind: "any", string: true, note: true }),
    command,
  );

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
