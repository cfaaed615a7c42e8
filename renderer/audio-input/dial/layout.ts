import { isIntegerInRange, isRecord, NOTE_VALUES, type NoteValue, type TrackModel } from "@quavrelle/model";
import { type FretPosition, openStringPitch, positionsForPitch } from "../positions.ts";

/** What a played open string can do. */
export type AudioCommandAction =
  | "undo"
  | "redo"
  | "rest"
  | "durationMenu"
  | "dot"
  | "prevBeat"
  | "nextBeat"
  | "prevBar"
  | "nextBar"
  | "deleteNote";

/** The note that opens the command dial; the fret counts from the nut. */
export interface AudioCommandTrigger {
  readonly string: number;
  readonly fret: number;
}

/** The action of each string, string 1 first. */
export type AudioCommandLayout = readonly (AudioCommandAction | null)[];

/** What an open string stands for on the command dial. */
export type DialItem =
  | { readonly kind: "action"; readonly action: AudioCommandAction }
  | { readonly kind: "duration"; readonly duration: NoteValue };

/** The dial opens with actions; one of them leads on to the note values. */
export type DialLayer = "root" | "duration";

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

/** What an open string chooses on the dial. */
export interface DialEntry {
  readonly string: number;
  readonly openMidi: number;
  readonly item: DialItem | null;
  /** A higher string that sounds the same and is taken for this one. */
  readonly shadowedBy: number | null;
}

/** One entry for each string of the track, string 1 first. */
export const dialEntries = (
  track: TrackModel,
  layer: DialLayer,
  layout: AudioCommandLayout,
): readonly DialEntry[] =>
  (track.tuning ?? []).map((_, index, { length }) => {
    const string = index + 1;
    const openMidi = openStringPitch(string, track)!;
    const heardAs = matchDialString(openMidi, track);
    return {
      string,
      openMidi,
      item: dialItemAt(string, length, layer, layout),
      shadowedBy: heardAs === string ? null : heardAs,
    };
  });

/** What a string stands for; null for nothing. */
function dialItemAt(
  string: number,
  stringCount: number,
  layer: DialLayer,
  layout: AudioCommandLayout,
): DialItem | null {
  if (layer === "root") {
    const action = layout[string - 1];
    return action ? { kind: "action", action } : null;
  }
  const duration = durationLayerFor(stringCount)[string - 1];
  return duration ? { kind: "duration", duration } : null;
}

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

/** The string that sounds so when it is played open; of several, the highest. */
export function matchDialString(midi: number, track: TrackModel): number | null {
  const strings = track.tuning ?? [];
  const index = strings.findIndex((_, string) => openStringPitch(string + 1, track) === midi);
  return index < 0 ? null : index + 1;
}

/** What stands in the way of the note that opens the dial. */
type TriggerIssue =
  | { readonly kind: "unavailable" }
  /** It can't be told from the open string. */
  | { readonly kind: "openString"; readonly string: number }
  /** Only a warning: it can also be played lower on the neck, at these frets from the nut. */
  | { readonly kind: "sharedPitch"; readonly positions: readonly FretPosition[] };

export interface AudioCommandTriggerReport {
  /** Null where the track has no such place. */
  readonly pitch: number | null;
  readonly issues: readonly TriggerIssue[];
}

export function audioCommandTriggerReport(
  trigger: AudioCommandTrigger,
  track: TrackModel,
): AudioCommandTriggerReport {
  const pitch = physicalFretPitch(trigger, track);
  if (pitch === null) return { pitch, issues: [{ kind: "unavailable" }] };
  const string = matchDialString(pitch, track);
  const positions = positionsForPitch(pitch, track)
    .map((place) => ({ ...place, fret: place.fret + (track.capo ?? 0) }))
    .filter(({ fret }) => fret < trigger.fret);
  const issues: TriggerIssue[] = [];
  if (string !== null) issues.push({ kind: "openString", string });
  if (positions.length > 0) issues.push({ kind: "sharedPitch", positions });
  return { pitch, issues };
}

/** Whether the note opens the dial. */
export const isAudioCommandTriggerUsable = ({ issues }: AudioCommandTriggerReport): boolean =>
  issues.every(({ kind }) => kind === "sharedPitch");

/** What sounds at a fret that is counted from the nut; null below the capo and on strings that are missing. */
function physicalFretPitch({ string, fret }: FretPosition, track: TrackModel): number | null {
  const { capo = 0 } = track;
  const open = openStringPitch(string, track);
  return open === null || fret < capo ? null : open - capo + fret;
}

/** What instruments have at most, and frets for the trigger. */
const MAX_STRINGS = 12;
export const MAX_TRIGGER_FRET = 24;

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
