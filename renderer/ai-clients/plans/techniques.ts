/*
 * Plans changes to the techniques of an existing note: flags, harmonic, vibrato, accent, slide and
 * bend. Each argument is read into a `Technique`, a command that sets it paired with one that
 * takes it away. `onNote` runs the setting commands as one guarded edit, and afterwards uses the
 * clearing ones to find out which techniques didn't take. A new technique that is read through
 * `TECHNIQUES` gets both steps without further code.
 */
import { toolChoices } from "@quavrelle/bridge";
import {
  type Bend,
  type BendPoint,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  isIntegerInRange,
  type SongModel,
} from "@quavrelle/model";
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
import {
  guardedWrite,
  invalidArgs,
  type Planner,
  sequence,
  type TargetProblem,
  type ToolPlan,
  unchanged,
} from "./plan.ts";
import { targetProblem } from "./targets.ts";

/**
 * Both commands are made while planning and see a song only when they are called with a state.
 */
interface Technique {
  readonly name: string;
  readonly set: EditCommand;
  /** Takes it away again; missing when that is what is asked for. */
  readonly clear: EditCommand | undefined;
}

/**
 * Null means "take it away". Such a technique has no `clear`, which exempts it from the later
 * search for what could not be set.
 */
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
    // False becomes null, so that switching a flag off counts as clearing. With true, `set`
    // switches the flag on and `clear` off; with false, `set` switches it off and `clear` is
    // undefined.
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
    // Undefined leaves the technique alone, whereas null goes on as a value and clears it.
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
    // One unreadable argument refuses the whole call, so no part of it is applied.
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
  // Wrapped in a record because the reader looks values up by name.
  const read = readNullableEnum({ type }, "type", toolChoices.bendTypes);
  if (!read.ok) return invalidArgs(read.message);
  const setTo = (bend: Bend | null) => onNote(position, [technique("bend", setBend, bend)], "command.bend");
  // Only null gets here, since other values that aren't bend types were refused above. Points sent
  // along with it are ignored.
  if (!read.value) return setTo(null);
  const points = readBendPoints(args.points);
  return points
    ? setTo({ type: read.value, points })
    : invalidArgs(
        "points must be an array of { offset: 0-60, quarterTones: 0-12 } with at least 2 entries in ascending offset order (quarterTones are quarter steps: 2 = semitone, 4 = whole tone)",
      );
};

/**
 * The note must exist before anything runs. On string tracks that means a note on the given
 * string; on others any note of the beat will do, and the string isn't checked.
 */
const onNote = (
  position: CursorPosition,
  techniques: readonly Technique[],
  label: `command.${string}`,
): ToolPlan =>
  guardedWrite(
    position,
    (song) => targetProblem(song, position, { kind: "any", string: true, note: true }),
    sequence(
      techniques.map(({ set }) => set),
      label,
    ),
    (song) => impossibleProblem(song, position, techniques),
  );

/** What could not be given to the note, such as a tie with no note before: it isn't there to be taken away. */
function impossibleProblem(
  model: SongModel,
  position: CursorPosition,
  techniques: readonly Technique[],
): TargetProblem | null {
  // The song is the one after the edit, or the untouched one when the edit gave nothing.
  const state = { model, selection: collapseTo(position) };
  // Tries to take each technique away and throws the result away, so the song stays as it is. If
  // harmonic and accent were asked for and clearing the harmonic gives null, there was none to
  // clear, and "harmonic" is reported as impossible.
  const impossible = techniques.filter(({ clear }) => clear && !clear(state)).map(({ name }) => name);
  return impossible.length > 0 ? unchanged(`${impossible.join(" / ")} cannot be set at that position`) : null;
}

function readBendPoints(value: unknown): readonly BendPoint[] | undefined {
  // The offsets run from 0 to 60, which makes 61 different places at most.
  if (!Array.isArray(value) || value.length < 2 || value.length > 61) return undefined;
  const points: BendPoint[] = [];
  for (const entry of value) {
    const { offset, quarterTones } = asRecord(entry);
    // The range for an offset starts at the one before. After 0 and 30 the next must lie in 30-60,
    // so 20 fails and the whole list is refused; a second 30 is accepted.
    const earliest = points.at(-1)?.offset ?? 0;
    if (!isIntegerInRange(offset, earliest, 60) || !isIntegerInRange(quarterTones, 0, 12)) return undefined;
    // Copies the two known fields only, so extra ones from the client don't reach the song.
    points.push({ offset, quarterTones });
  }
  return points;
}
