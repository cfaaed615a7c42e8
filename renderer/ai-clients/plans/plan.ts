import { type ToolErrorDetail, type ToolPayload, toolChoices } from "@quavrelle/bridge";
import {
  type BeatAddress,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  isIntegerInRange,
  isRecord,
  type NoteValue,
  type SongModel,
  type TrackPresetId,
} from "@quavrelle/model";
import type { ReadContext } from "../reading.ts";

/** What a tool call comes down to. Making a plan touches nothing. */
export type ToolPlan =
  | {
      readonly ok: true;
      readonly plan:
        | ReadPlan
        | WritePlan
        | { readonly kind: "undo" | "redo" }
        | { readonly kind: "app"; readonly action: AppAction };
    }
  | { readonly ok: false; readonly error: ToolErrorDetail };

interface ReadPlan {
  readonly kind: "read";
  readonly read: (context: ReadContext) => ToolPayload | Promise<ToolPayload>;
}

export interface WritePlan {
  readonly kind: "write";
  /** Its selection is the place that it edits; the one that it was given stands for none. */
  readonly command: EditCommand;
  /** Why the command gave nothing for this song. */
  readonly diagnose: (model: SongModel) => TargetProblem;
  /** What was asked for and isn't so, in a song that the command has changed all the same. */
  readonly findUnmet: Check;
  /** What it has done, where the client can't tell from its own words. */
  readonly describe: (after: SongModel, before: SongModel) => string | null;
}

/** Looks for what stands in an edit's way; null when nothing does. */
export type Check = (model: SongModel) => TargetProblem | null;

/** Why an edit changes nothing, with advice for the client. */
export interface TargetProblem {
  readonly cause:
    | "no-track"
    | "no-bar"
    | "no-voice"
    | "no-beat"
    | "wrong-track-kind"
    | "no-string"
    | "no-note"
    | "bar-full"
    | "moved"
    | "users-edit"
    | "unchanged"
    | null;
  readonly message: string;
}

/** What acts on files or on the whole document, and so is no edit. */
export type AppAction = { readonly kind: "save" } | ExportAction | ReplaceAction;

export interface ReplaceAction {
  readonly kind: "replaceDocument";
  readonly song: SongModel;
  /** The paths of fields that the client gave and that mean nothing: they are not in the song. */
  readonly leftOut: readonly string[];
}

export interface ExportAction {
  readonly kind: "exportGp" | "exportMidi" | "exportAudio";
  readonly path: string;
  /** An existing file may be replaced. */
  readonly overwrite: boolean;
}

export type Planner = (args: Args, options: PlanOptions) => ToolPlan;

export interface PlanOptions {
  /** What a new track of the preset is called in the user's language. */
  readonly trackPresetName: (presetId: TrackPresetId) => string;
}

/*
 * Makers of plans
 */

export const read = (fn: ReadPlan["read"]): ToolPlan => ({ ok: true, plan: { kind: "read", read: fn } });

/** An edit; the check explains why it gave nothing. */
export const write = (
  command: EditCommand,
  check = noProblem,
  findUnmet = noProblem,
  describe: WritePlan["describe"] = () => null,
): ToolPlan => {
  const diagnose = (model: SongModel) => check(model) ?? findUnmet(model) ?? UNCHANGED_DIAGNOSIS;
  return { ok: true, plan: { kind: "write", command, diagnose, findUnmet, describe } };
};

/** Nothing is missing at the place, and still the edit changes nothing there. */
export const unchanged = (message: string): TargetProblem => ({ cause: "unchanged", message });

export const UNCHANGED_DIAGNOSIS = unchanged("nothing changed: the value is already set at that position");

const noProblem: Check = () => null;

/**
 * An edit at a place, made only when the song to be edited, whichever it is by then, passes the check. The second
 * check finds what the edit could not do there.
 */
export const guardedWrite = (
  position: CursorPosition,
  check: Check,
  command: EditCommand,
  findUnmet = noProblem,
): ToolPlan =>
  write((state) => (check(state.model) ? null : atCursor(position, command)(state)), check, findUnmet);

/** The command as if the cursor stood there. */
export const atCursor =
  (position: CursorPosition, command: EditCommand): EditCommand =>
  ({ model }) =>
    model.tracks[position.trackIndex] ? command({ model, selection: collapseTo(position) }) : null;

/** The command as one that is made nowhere in the music. */
export const withoutPlace =
  (command: EditCommand): EditCommand =>
  (state) => {
    const result = command(state);
    return result && { ...result, selection: state.selection };
  };

/** Commands that move nothing, one after the other as a single edit, without those that change nothing. */
export const sequence =
  (commands: readonly EditCommand[], label: `command.${string}`): EditCommand =>
  (start) => {
    const end = commands.reduce((state, command) => command(state) ?? state, start);
    return end === start ? null : { model: end.model, selection: end.selection, label };
  };

export const app = (action: AppAction): ToolPlan => ({ ok: true, plan: { kind: "app", action } });

export const invalid = (code: string, message: string): ToolPlan => ({ ok: false, error: { code, message } });
export const invalidArgs = (message: string): ToolPlan => invalid("invalid-args", message);

/*
 * Readers of what a client sends. A value that is not what it should be reads as undefined; the planner says what
 * it should have been.
 */

export type Args = Readonly<Record<string, unknown>>;

export const asRecord = (value: unknown): Args => (isRecord(value) ? value : {});

export const readInteger = (value: unknown): number | undefined =>
  Number.isInteger(value) ? (value as number) : undefined;

export const readIndex = (value: unknown): number | undefined =>
  isIntegerInRange(value, 0) ? value : undefined;

export function readBeatAddress(args: Args): BeatAddress | undefined {
  const { trackIndex, barIndex, voiceIndex = 0, beatIndex } = args;
  const address = { trackIndex, barIndex, voiceIndex, beatIndex };
  return Object.values(address).every((index) => isIntegerInRange(index, 0))
    ? (address as BeatAddress)
    : undefined;
}

export function readCursorPosition(args: Args): CursorPosition | undefined {
  const address = readBeatAddress(args);
  return address && isIntegerInRange(args.string, 1) ? { ...address, string: args.string } : undefined;
}

/** The start of a bar. */
export function readBarPosition({ trackIndex, barIndex }: Args): CursorPosition | undefined {
  return readCursorPosition({ trackIndex, barIndex, beatIndex: 0, string: 1 });
}

export const isOneOf = <Choice>(choices: readonly Choice[], value: unknown): value is Choice =>
  (choices as readonly unknown[]).includes(value);

export const isNoteDuration = (value: unknown): value is NoteValue => isOneOf(toolChoices.noteValues, value);

/** A choice that null takes back: undefined when it isn't given, or why it can't be read. */
type NullableChoice<Choice> =
  | { readonly ok: true; readonly value: Choice | null | undefined }
  | { readonly ok: false; readonly message: string };

export function readNullableEnum<Choice extends string>(
  args: Args,
  name: string,
  allowed: readonly Choice[],
): NullableChoice<Choice> {
  const value = args[name];
  if (value === undefined || value === null || isOneOf(allowed, value)) return { ok: true, value };
  return { ok: false, message: `${name} must be null (to clear) or one of: ${allowed.join(" / ")}` };
}

/*
 * What became of an action on files
 */

export interface AppActionResult {
  readonly ok: boolean;
  readonly message: string;
  readonly data?: Readonly<Record<string, unknown>>;
}

/** The answer when nothing was done. */
export const refused = (
  reason: string,
  message: string,
  more?: Readonly<Record<string, unknown>>,
): AppActionResult => ({ ok: false, message, data: { reason, ...more } });

export const appPayload = ({ ok, message, data }: AppActionResult): ToolPayload => ({
  text: message,
  isError: !ok,
  data: { ok, ...data },
});
