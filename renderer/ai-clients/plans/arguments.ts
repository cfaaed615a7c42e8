import { toolChoices } from "@quavrelle/bridge";
import {
  type BeatAddress,
  type CursorPosition,
  isIntegerInRange,
  isRecord,
  type NoteValue,
} from "@quavrelle/model";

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
