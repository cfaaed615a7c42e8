import type { BarNumberDisplay, MasterBarModel } from "./master-bar.ts";
import type { PedalboardsBySound, TrackModel } from "./track.ts";

/**
 * The document: everything that is saved, undone, engraved, played and exported.
 *
 * The rules of all its records: plain data shaped like JSON, never changed in place; an edit makes new
 * records along the changed path and shares the rest; no record stands at two places. An optional field
 * is absent when it holds its default, so a flag appears only as the one value that differs from it.
 * Lists are addressed from 0, time is counted in ticks.
 *
 * Every track has exactly as many bars as there are master bars, and bar i of each is the same bar of time.
 */
export interface SongModel {
  /** May be empty. */
  readonly title: string;
  readonly subtitle?: string;
  readonly artist?: string;
  readonly album?: string;
  /** The lyricist. */
  readonly words?: string;
  /** The composer. */
  readonly music?: string;
  readonly copyright?: string;
  readonly notices?: string;
  readonly instructions?: string;
  /** Who wrote the tablature. */
  readonly tab?: string;
  /** Quarter notes per minute at the start. */
  readonly tempoBpm: number;
  readonly tempoLabel?: string;
  /** Bars per system where `systemsLayout` gives no count. Absent: 3. */
  readonly defaultSystemsLayout?: number;
  /** Bars per system for the first systems, in order. */
  readonly systemsLayout?: readonly number[];
  readonly chordDiagramsOnTop?: false;
  readonly chordDiagramsInScore?: true;
  readonly displayTuning?: false;
  readonly hideDynamics?: true;
  /** Absent: "allBars". */
  readonly barNumberDisplay?: BarNumberDisplay;
  /** Absent: "groupStaves". */
  readonly bracketExtendMode?: BracketExtendMode;
  readonly useSystemSignSeparator?: true;
  readonly extendBarLines?: true;
  readonly hideUselessRests?: true;
  readonly hideTupletBracket?: true;
  readonly pageTexts?: readonly PageText[];
  /** Absent: "firstSystem". */
  readonly singleTrackTrackNamePolicy?: TrackNamePolicy;
  /** Absent: "firstSystem". */
  readonly multiTrackTrackNamePolicy?: TrackNamePolicy;
  /** Absent: "shortName". */
  readonly firstSystemTrackNameMode?: TrackNameMode;
  /** Absent: "shortName". */
  readonly otherSystemsTrackNameMode?: TrackNameMode;
  /** Absent: "vertical". */
  readonly firstSystemTrackNameOrientation?: TrackNameOrientation;
  /** Absent: "vertical". */
  readonly otherSystemsTrackNameOrientation?: TrackNameOrientation;
  readonly multiTrackMultiBarRest?: true;
  /** Indexes of the tracks that draw multi-bar rests when shown alone. */
  readonly perTrackMultiBarRest?: readonly number[];
  /** Bars at which a new system starts: ascending, from 1 to the last bar. */
  readonly systemBreaks?: readonly number[];
  readonly pedalboards?: PedalboardsBySound;
  /** At least one. */
  readonly masterBars: readonly MasterBarModel[];
  /** The staves from top to bottom; at least one. */
  readonly tracks: readonly TrackModel[];
}

/** The texts that a song may have beside its title. */
export const SONG_TEXTS = [
  "subtitle",
  "artist",
  "album",
  "words",
  "music",
  "copyright",
  "notices",
  "instructions",
  "tab",
  "tempoLabel",
] as const satisfies readonly (keyof SongModel)[];

/** A header or footer text of printed pages. Only imported files bring them. */
export interface PageText {
  readonly slot: PageTextSlot;
  readonly element: PageTextElement;
  /** The text with placeholders for the element's value. */
  readonly template: string;
  readonly align?: PageTextAlign;
  readonly hidden?: boolean;
}

/** What songs without page texts of their own print above the score. */
export const DEFAULT_PAGE_TEXTS: readonly PageText[] = [
  { slot: "header", element: "title", template: "%TITLE%", align: "center" },
  { slot: "header", element: "subtitle", template: "%SUBTITLE%", align: "center" },
  { slot: "header", element: "artist", template: "%ARTIST%", align: "center" },
  { slot: "header", element: "album", template: "%ALBUM%", align: "center" },
  { slot: "header", element: "words", template: "Words by %WORDS%" },
  { slot: "header", element: "music", template: "Music by %MUSIC%", align: "right" },
  { slot: "header", element: "wordsAndMusic", template: "Words & Music by %MUSIC%", align: "right" },
  { slot: "header", element: "tabber", template: "Tabbed by %TABBER%", align: "right" },
];

export const PAGE_TEXT_SLOTS = ["header", "footer"] as const;

export type PageTextSlot = (typeof PAGE_TEXT_SLOTS)[number];

export const PAGE_TEXT_ELEMENTS = [
  "title",
  "subtitle",
  "artist",
  "album",
  "words",
  "music",
  "wordsAndMusic",
  "tabber",
  "copyright",
  "copyright2",
  "pageNumber",
] as const;

export type PageTextElement = (typeof PAGE_TEXT_ELEMENTS)[number];

export const PAGE_TEXT_ALIGNS = ["left", "center", "right"] as const;

export type PageTextAlign = (typeof PAGE_TEXT_ALIGNS)[number];

export const BRACKET_EXTEND_MODES = ["noBrackets", "groupStaves", "groupSimilarInstruments"] as const;

export type BracketExtendMode = (typeof BRACKET_EXTEND_MODES)[number];

export const TRACK_NAME_POLICIES = ["firstSystem", "allSystems", "hidden"] as const;

export type TrackNamePolicy = (typeof TRACK_NAME_POLICIES)[number];

export const TRACK_NAME_MODES = ["shortName", "fullName"] as const;

export type TrackNameMode = (typeof TRACK_NAME_MODES)[number];

export const TRACK_NAME_ORIENTATIONS = ["horizontal", "vertical"] as const;

export type TrackNameOrientation = (typeof TRACK_NAME_ORIENTATIONS)[number];
