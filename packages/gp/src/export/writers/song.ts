import { clamp, isSameValue, type SongModel, type TrackModel } from "@quavrelle/model";
import {
  decodeFlags,
  type LayoutConfiguration,
  type PartConfiguration,
  TRACK_FLAG_BITS,
  type TrackFlags,
} from "../../archive/configurations.ts";
import type { StylesheetEntry } from "../../archive/stylesheet.ts";
import { DEFAULT_SYSTEMS_LAYOUT } from "../../import/settings.ts";
import {
  PAGE_TEXT_ALIGNMENTS,
  PAGE_TEXT_PLACES,
  STYLE_CHOICES,
  STYLE_SWITCHES,
  TRACK_NAME_FORMS,
  TRACK_NAME_MODES,
  TRACK_NAME_POLICIES,
  USUAL_PAGE_TEXTS,
} from "../../tables/style.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { type FieldWriters, withText } from "../fields.ts";

/** Texts stand in CDATA sections here, whatever they hold. */
const text =
  (child: string) =>
  (score: XmlElement, value = ""): XmlElement | null =>
    value.includes("]]>") ? null : withText(score, child, value || null, "forPeople");

/** The song's titles and credits. */
export const SCORE_WRITERS: FieldWriters<SongModel> = {
  title: text("Title"),
  subtitle: text("SubTitle"),
  artist: text("Artist"),
  album: text("Album"),
  words: text("Words"),
  music: text("Music"),
  copyright: text("Copyright"),
  notices: text("Notices"),
  instructions: text("Instructions"),
  tab: text("Tabber"),
  defaultSystemsLayout: (score, bars = DEFAULT_SYSTEMS_LAYOUT) =>
    withText(score, "ScoreSystemsDefaultLayout", bars),
  systemsLayout: (score, layout) => withText(score, "ScoreSystemsLayout", layout?.join(" ") || null),
};

/** The style sheet with the song's display settings, as far as they changed. */
export const withStyle = (
  stylesheet: readonly StylesheetEntry[],
  song: SongModel,
  before: SongModel,
): readonly StylesheetEntry[] =>
  styleEntries(song, (field) => !isSameValue(song[field], before[field])).reduce(withEntry, stylesheet);

/** The entries for those of the song's display settings that are wanted. */
export function styleEntries(
  song: SongModel,
  isWanted: (field: keyof SongModel) => boolean,
): readonly StylesheetEntry[] {
  const entries: StylesheetEntry[] = [];
  for (const [field, { default: usual, key }] of entriesOf(STYLE_SWITCHES)) {
    if (isWanted(field)) entries.push({ key, type: "bool", value: song[field] ?? usual });
  }
  for (const [field, { default: usual, key, options }] of entriesOf(STYLE_CHOICES)) {
    if (isWanted(field)) entries.push(choice(key, options, song[field] ?? usual));
  }
  for (const [field, { modeKey, showKey }] of entriesOf(TRACK_NAME_POLICIES)) {
    const policy = song[field] ?? "firstSystem";
    if (!isWanted(field)) continue;
    entries.push({ key: showKey, type: "bool", value: policy !== "hidden" });
    if (policy !== "hidden") entries.push(choice(modeKey, TRACK_NAME_MODES, policy));
  }
  for (const [field, { default: usual, key, whenOn }] of entriesOf(TRACK_NAME_FORMS)) {
    if (isWanted(field)) entries.push({ key, type: "bool", value: (song[field] ?? usual) === whenOn });
  }
  if (isWanted("pageTexts")) entries.push(...pageTextEntries(song));
  return entries;
}

const entriesOf = <Table extends object>(table: Table) =>
  Object.entries(table) as { [Key in keyof Table]: [Key, Table[Key]] }[keyof Table][];

const choice = (key: string, options: readonly string[], value: string): StylesheetEntry => ({
  key,
  type: "int32",
  value: options.indexOf(value),
});

const pageTextEntries = ({ pageTexts = USUAL_PAGE_TEXTS }: SongModel): readonly StylesheetEntry[] =>
  PAGE_TEXT_PLACES.flatMap(({ drawKey, element, key, slot }): readonly StylesheetEntry[] => {
    const text = pageTexts.find((entry) => entry.slot === slot && entry.element === element);
    return [
      { key, type: "string", value: text?.template ?? "" },
      choice(`${key}Alignment`, PAGE_TEXT_ALIGNMENTS, text?.align ?? "left"),
      ...(drawKey ? [{ key: drawKey, type: "bool", value: !text?.hidden } as const] : []),
    ];
  });

/** Sets an entry, unless the sheet has another type of value there. */
function withEntry(
  stylesheet: readonly StylesheetEntry[],
  entry: StylesheetEntry,
): readonly StylesheetEntry[] {
  const index = stylesheet.findLastIndex(({ key }) => key === entry.key);
  const present = stylesheet[index];
  if (!present) return [...stylesheet, entry];
  return present.type !== entry.type || isSameValue(present.value, entry.value)
    ? stylesheet
    : stylesheet.with(index, entry);
}

/** A track of the file to be written. */
export interface TrackOrigin {
  /** Its staves in the song. */
  readonly staves: readonly TrackModel[];
  /** Where the first of them is among the tracks of the song. */
  readonly firstIndex: number;
  /** The place it had in the file until now; undefined for a new track. */
  readonly source: number | undefined;
}

/** What new tracks show: only strings have tablature. */
export const usualFlags = ({ tuning }: TrackModel): TrackFlags =>
  decodeFlags(TRACK_FLAG_BITS.showStandardNotation | (tuning ? TRACK_FLAG_BITS.showTablature : 0));

/**
 * What the views show of the tracks. Each track takes its view along, which shows the same notations as that of all
 * tracks once these are changed. The very same when nothing changes, or when the views aren't one for all tracks and one
 * for each.
 */
export function withViews(
  configuration: PartConfiguration,
  { multiTrackMultiBarRest, perTrackMultiBarRest = [] }: SongModel,
  tracks: readonly TrackOrigin[],
): PartConfiguration {
  const [all, ...single] = configuration.scoreViews;
  if (!all || single.length !== all.trackFlags.length) return configuration;
  const present = tracks.map(({ source = -1, staves }) => all.trackFlags[source] ?? usualFlags(staves[0]!));
  const trackFlags = tracks.map(({ staves }, index) => flagsFor(staves[0]!, present[index]!));
  const scoreViews = [
    { isMultiRest: multiTrackMultiBarRest === true, trackFlags },
    ...tracks.map(({ firstIndex, source = -1, staves }, index) => {
      const own = single[source]?.trackFlags ?? [present[index]!];
      const isChanged = trackFlags[index] !== present[index];
      return {
        isMultiRest: staves.some((_, staff) => perTrackMultiBarRest.includes(firstIndex + staff)),
        trackFlags: isChanged ? own.map((flags) => flagsFor(staves[0]!, flags)) : own,
      };
    }),
  ];
  const trailingValue = clamp(configuration.trailingValue, 0, tracks.length);
  return unlessSame({ scoreViews, trailingValue }, configuration);
}

/** The flags for the notations that the track shows. A track must show some; only strings have tablature. */
function flagsFor(track: TrackModel, present: TrackFlags): TrackFlags {
  const shown = present.raw || TRACK_FLAG_BITS.showStandardNotation;
  const wanted = {
    showStandardNotation: track.showStandardNotation !== false,
    showTablature: track.tuning ? track.showTablature !== false : decodeFlags(shown).showTablature,
    showSlash: track.showSlash === true,
    showNumbered: track.showNumbered === true,
  };
  const names = Object.keys(wanted) as (keyof typeof wanted)[];
  const bits = names.reduce((sum, name) => sum + (wanted[name] ? TRACK_FLAG_BITS[name] : 0), 0);
  const known = names.reduce((sum, name) => sum + TRACK_FLAG_BITS[name], 0);
  return bits === 0 || bits === (shown & known) ? present : decodeFlags((shown & ~known) | bits);
}

/** Which tracks the view of all tracks shows. The very same when nothing changes. */
export function withVisibility(
  configuration: LayoutConfiguration,
  tracks: readonly TrackOrigin[],
): LayoutConfiguration {
  const { trailingValue, unknownTrackFlags } = configuration;
  const changed = {
    ...configuration,
    trackVisibility: tracks.map(({ staves }) => staves[0]!.isVisibleOnMultiTrack !== false),
    unknownTrackFlags: tracks.map(
      ({ source = -1 }) => unknownTrackFlags[source] ?? unknownTrackFlags.at(-1) ?? 255,
    ),
    trailingValue: clamp(trailingValue, 0, Math.max(0, tracks.length - 1)),
  };
  return unlessSame(changed, configuration);
}

const unlessSame = <Value>(changed: Value, present: Value): Value =>
  isSameValue(changed, present) ? present : changed;
