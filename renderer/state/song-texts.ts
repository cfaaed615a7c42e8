import type { MessageKey, Translator } from "@quavrelle/i18n";
import {
  type ConversionWarning,
  type Dots,
  type IssueLocation,
  type IssueParams,
  isTrackColor,
  type NoteValue,
  type TrackModel,
  type TrackPresetId,
  type ValidationIssue,
} from "@quavrelle/model";
import { toneName } from "./pitch-names.ts";

/** "Eighth Note", "Dotted Quarter Note". */
export function durationName({ t }: Translator, value: NoteValue, dots: Dots): string {
  const duration = t(`music.duration.${value}`);
  return dots === 0 ? duration : t("music.durationWithDot", { dot: t(DOT_KEYS[dots]), duration });
}

const DOT_KEYS = { 1: "music.dot", 2: "music.doubleDot" } as const;

/** The track's name, or its number where it has none. */
export const trackLabel = ({ t }: Translator, track: TrackModel, trackIndex: number): string =>
  track.name || t("panel.left.trackFallback", { number: trackIndex + 1 });

/** The track's own colour, or that of its place. */
export const trackColor = (trackIndex: number, color: string | undefined): string =>
  isTrackColor(color) ? color : trackColorVar(trackIndex);

/** The colour that the theme gives to the tracks at this place. */
const trackColorVar = (trackIndex: number): string =>
  `var(--qv-track-${(trackIndex % TRACK_COLOR_PALETTE.length) + 1})`;

/** The colours to choose from; the style variables `--qv-track-1` to `--qv-track-10` hold the same ones. */
export const TRACK_COLOR_PALETTE: readonly string[] = [
  "#3a5a8c",
  "#b5492f",
  "#3f7f57",
  "#8a6d1f",
  "#6d4f8c",
  "#2f7a80",
  "#a04468",
  "#7a5b3a",
  "#4f6272",
  "#6b7a2f",
];

/** The open strings as the page has them, from the lowest on: "E A D G B E"; a dash without any. */
export const tuningToLabel = (tuning: readonly number[]): string =>
  tuning.map((midi) => toneName(midi)).join(" ") || "—";

/** What a new track of each preset is called. */
export const TRACK_PRESET_LABEL_KEYS: Readonly<Record<TrackPresetId, MessageKey>> = {
  standard: "music.trackPreset.standard",
  dropD: "music.trackPreset.dropD",
  sevenString: "music.trackPreset.sevenString",
  bass: "music.trackPreset.bass",
  drums: "music.trackPreset.drums",
  piano: "music.trackPreset.piano",
  grandPiano: "music.trackPreset.grandPiano",
};

/** An issue as a sentence for the user, with its place in front where that is known. */
export function describeIssue(translator: Translator, issue: ValidationIssue): string {
  const message = translateIssue(translator, issue);
  const location = formatIssueLocation(translator, issue.location);
  return location ? translator.t("validation.at", { location, message }) : message;
}

/** What an import or export changed or lost. */
export const translateWarning = (translator: Translator, { code, params }: ConversionWarning): string =>
  lookup(translator, "warning", code, params);

const translateIssue = (translator: Translator, { code, params }: ValidationIssue): string =>
  lookup(translator, "validation", code, params);

/** A place in the song as the user counts it; empty when nothing is known of it. */
function formatIssueLocation({ t, format }: Translator, location: IssueLocation | undefined): string {
  if (!location) return "";
  const part = (key: MessageKey, position: number | undefined) =>
    position === undefined ? [] : [t(key, { index: format.number(position + 1) })];
  return [
    ...part("validation.location.track", location.trackIndex),
    ...part("validation.location.bar", location.barIndex),
    ...part("validation.location.voice", location.voiceIndex || undefined),
    ...part("validation.location.beat", location.beatIndex),
    ...(location.inGrace ? [t("validation.location.grace")] : []),
  ].join(t("validation.location.separator"));
}

/** The message of a code. One that has none comes back as its key. */
const lookup = ({ t }: Translator, namespace: string, code: string, params?: IssueParams): string =>
  t(`${namespace}.${code}` as MessageKey, params);

export const gmFamilyGroups = (): readonly GmFamily[] =>
  FAMILIES.map((family, index) => ({
    labelKey: `music.gmFamily.${family}`,
    programs: Array.from({ length: FAMILY_SIZE }, (_, offset) => index * FAMILY_SIZE + offset),
  }));

/** The message that names the program; undefined for a number that is none. */
export const gmProgramKey = (program: number): MessageKey | undefined =>
  isGmProgram(program) ? (`music.gm.${program}` as MessageKey) : undefined;

const isGmProgram = (program: number): boolean =>
  Number.isInteger(program) && program >= 0 && program < FAMILIES.length * FAMILY_SIZE;

interface GmFamily {
  readonly labelKey: MessageKey;
  readonly programs: readonly number[];
}

/** The families of General MIDI, eight programs each, in the order of their numbers. */
const FAMILIES = [
  "piano",
  "chromatic",
  "organ",
  "guitar",
  "bass",
  "strings",
  "ensemble",
  "brass",
  "reed",
  "pipe",
  "synthLead",
  "synthPad",
  "synthEffects",
  "ethnic",
  "percussive",
  "soundEffects",
] as const;

const FAMILY_SIZE = 8;
