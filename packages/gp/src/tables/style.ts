import {
  DEFAULT_PAGE_TEXTS,
  type PageText,
  type PageTextElement,
  type PageTextSlot,
  type SongModel,
} from "@quavrelle/model";

/*
 * Where the style sheet keeps the song's display settings.
 */

/** Switches by field. The song has the field only when the switch is not at its default. */
export const STYLE_SWITCHES = {
  chordDiagramsOnTop: { key: "Global/DrawChords", default: true },
  chordDiagramsInScore: { key: "System/drawChordInScore", default: false },
  displayTuning: { key: "Global/DisplayTuning", default: true },
  hideDynamics: { key: "StandardNotation/hideDynamics", default: false },
  useSystemSignSeparator: { key: "Global/useSystemSignSeparator", default: false },
  extendBarLines: { key: "System/ExtendedBarLines", default: false },
  hideUselessRests: { key: "StandardNotation/hideUselessRests", default: false },
  hideTupletBracket: { key: "Global/HideTupletBracket", default: false },
} as const satisfies { readonly [Field in keyof SongModel]?: { key: string; default: boolean } };

/** Choices by field: the number stored is the position among the options. */
export const STYLE_CHOICES = {
  barNumberDisplay: {
    key: "System/barIndexDrawType",
    options: ["allBars", "firstOfSystem", "hide"],
    default: "allBars",
  },
  bracketExtendMode: {
    key: "System/bracketExtendMode",
    options: ["noBrackets", "groupStaves", "groupSimilarInstruments"],
    default: "groupStaves",
  },
} as const;

/** Where names of tracks stand: a switch for showing them at all, and a choice that holds when they are. */
export const TRACK_NAME_POLICIES = {
  singleTrackTrackNamePolicy: {
    showKey: "System/showTrackNameSingle",
    modeKey: "System/trackNameModeSingle",
  },
  multiTrackTrackNamePolicy: { showKey: "System/showTrackNameMulti", modeKey: "System/trackNameModeMulti" },
} as const;
export const TRACK_NAME_MODES = ["firstSystem", "firstSystem", "allSystems"] as const;

/** How names of tracks are written: switches between two words. */
export const TRACK_NAME_FORMS = {
  firstSystemTrackNameMode: {
    key: "System/shortTrackNameOnFirstSystem",
    whenOff: "fullName",
    whenOn: "shortName",
    default: "shortName",
  },
  otherSystemsTrackNameMode: {
    key: "System/shortTrackNameOnOtherSystems",
    whenOff: "fullName",
    whenOn: "shortName",
    default: "shortName",
  },
  firstSystemTrackNameOrientation: {
    key: "System/horizontalTrackNameOnFirstSystem",
    whenOff: "vertical",
    whenOn: "horizontal",
    default: "vertical",
  },
  otherSystemsTrackNameOrientation: {
    key: "System/horizontalTrackNameOnOtherSystems",
    whenOff: "vertical",
    whenOn: "horizontal",
    default: "vertical",
  },
} as const;

interface PageTextPlace {
  readonly slot: PageTextSlot;
  readonly element: PageTextElement;
  /** Of the text. Its alignment stands at the same key with "Alignment" behind it. */
  readonly key: string;
  /** The switch that hides the text, where there is one. */
  readonly drawKey?: string;
}

export const PAGE_TEXT_PLACES: readonly PageTextPlace[] = [
  { slot: "header", element: "title", key: "Header/Title", drawKey: "Header/drawTitle" },
  { slot: "header", element: "subtitle", key: "Header/Subtitle", drawKey: "Header/drawSubtitle" },
  { slot: "header", element: "artist", key: "Header/Artist", drawKey: "Header/drawArtist" },
  { slot: "header", element: "album", key: "Header/Album", drawKey: "Header/drawAlbum" },
  { slot: "header", element: "words", key: "Header/Words", drawKey: "Header/drawWords" },
  { slot: "header", element: "music", key: "Header/Music", drawKey: "Header/drawMusic" },
  {
    slot: "header",
    element: "wordsAndMusic",
    key: "Header/WordsAndMusic",
    drawKey: "Header/drawWordsAndMusic",
  },
  { slot: "header", element: "tabber", key: "Header/Tabber", drawKey: "Header/drawTabber" },
  { slot: "header", element: "copyright", key: "Header/Copyright1" },
  { slot: "header", element: "copyright2", key: "Header/Copyright2" },
  { slot: "header", element: "pageNumber", key: "Header/PageNumber" },
  { slot: "footer", element: "copyright", key: "Footer/Copyright", drawKey: "Footer/drawCopyright" },
  { slot: "footer", element: "copyright2", key: "Footer/Copyright2", drawKey: "Footer/drawCopyright2" },
  { slot: "footer", element: "pageNumber", key: "Footer/PageNumber", drawKey: "Footer/drawPageNumber" },
];

export const PAGE_TEXT_ALIGNMENTS = ["left", "center", "right"] as const;

/** What a sheet says for songs without page texts of their own: those of every song, and the page numbers that we print. */
export const USUAL_PAGE_TEXTS: readonly PageText[] = [
  ...DEFAULT_PAGE_TEXTS,
  { slot: "footer", element: "pageNumber", template: "%PAGE%/%PAGES%", align: "right" },
];
