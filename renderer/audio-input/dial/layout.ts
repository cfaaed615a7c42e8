import { isIntegerInRange, isRecord, NOTE_VALUES, type NoteValue } from "@quavrelle/model";
import type {
  AudioCommandAction,
  AudioCommandLayout,
  AudioCommandTrigger,
  DialItem,
} from "../audio-input-store.ts";

/** All that can stand on a string, in the order of the menus. */
export const AUDIO_COMMAND_ACTIONS: readonly AudioCommandAction[] = [
  "undo",
  "redo",
  "rest",
  "durationMenu",
  "dot",
  "prevBeat",
  "nextBeat",
  "prevBar",
  "nextBar",
  "deleteNote",
];

/** High enough that it hardly occurs in a song. */
export const DEFAULT_AUDIO_COMMAND_TRIGGER: AudioCommandTrigger = { string: 1, fret: 21 };

export const DEFAULT_AUDIO_COMMAND_LAYOUT: AudioCommandLayout = [
  "undo",
  "rest",
  "durationMenu",
  "dot",
  "prevBeat",
  "nextBeat",
];

/** What instruments have at most, and frets for the trigger. */
const MAX_STRINGS = 12;
export const MAX_TRIGGER_FRET = 24;

/** From the most to the least used: instruments with few strings get the first of them. */
const DIAL_DURATIONS: readonly NoteValue[] = [
  "quarter",
  "eighth",
  "sixteenth",
  "half",
  "whole",
  "thirtySecond",
  "sixtyFourth",
];

/** What the strings stand for while a note value is chosen, string 1 first: the thicker, the longer. */
export function durationLayerFor(stringCount: number): readonly NoteValue[] {
  const offered = new Set(DIAL_DURATIONS.slice(0, stringCount));
  return NOTE_VALUES.filter((value) => offered.has(value)).toReversed();
}

/** What a string stands for; null for nothing. */
export function dialItemAt(
  string: number,
  stringCount: number,
  layer: "root" | "duration",
  layout: AudioCommandLayout,
): DialItem | null {
  if (layer === "root") {
    const action = layout[string - 1];
    return action ? { kind: "action", action } : null;
  }
  const duration = durationLayerFor(stringCount)[string - 1];
  return duration ? { kind: "duration", duration } : null;
}

/** Puts an action on a string, and takes it from any other: it would be in two places. */
export function assignAudioCommandAction(
  layout: AudioCommandLayout,
  string: number,
  action: AudioCommandAction | null,
): AudioCommandLayout {
  if (!isIntegerInRange(string, 1, MAX_STRINGS)) return layout;
  return Array.from({ length: Math.max(layout.length, string) }, (_, index) => {
    if (index === string - 1) return action;
    const other = layout[index] ?? null;
    return other === action ? null : other;
  });
}

export function sanitizeAudioCommandTrigger(value: unknown): AudioCommandTrigger | null {
  if (!isRecord(value)) return null;
  const { string, fret } = value;
  return isIntegerInRange(string, 1, MAX_STRINGS) && isIntegerInRange(fret, 0, MAX_TRIGGER_FRET)
    ? { string, fret }
    : null;
}

export const sanitizeAudioCommandLayout = (value: unknown): AudioCommandLayout | null =>
  Array.isArray(value)
    ? value
        .slice(0, MAX_STRINGS)
        .map((entry) => AUDIO_COMMAND_ACTIONS.find((action) => action === entry) ?? null)
    : null;

/** Whether both lead to the same actions; a string that is missing stands for nothing. */
export const sameLayout = (a: AudioCommandLayout, b: AudioCommandLayout): boolean =>
  Array.from({ length: Math.max(a.length, b.length) }).every(
    (_, index) => (a[index] ?? null) === (b[index] ?? null),
  );
