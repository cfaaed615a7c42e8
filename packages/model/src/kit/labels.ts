/*
 * Names the drum of a percussion articulation in two steps. `drumLabel` picks a translation key
 * from two constant tables, or keeps the articulation's own text when neither table knows it.
 * `resolveDrumLabel` turns that result into a string with a translator that the caller supplies,
 * so a label can be built and kept before any language is at hand. The tables are keyed by exact
 * element names, so a name spelled differently in a kit falls through to its raw text.
 */
import type { PercussionArticulation } from "../records/articulation.ts";

/** The drums whose names are translated. */
const ELEMENT_KEYS = {
  Charley: "music.drum.hihat",
  Snare: "music.drum.snare",
  "Electric Snare": "music.drum.electricSnare",
  "Hand Clap": "music.drum.handClap",
  Sticks: "music.drum.sticks",
  "Acoustic Kick Drum": "music.drum.acousticKickDrum",
  "Kick Drum": "music.drum.kickDrum",
  "Tom Very High": "music.drum.tomVeryHigh",
  "Tom High": "music.drum.tomHigh",
  "Tom Medium": "music.drum.tomMedium",
  "Tom Low": "music.drum.tomLow",
  "Tom Very Low": "music.drum.tomVeryLow",
  "Very Low Floor Tom": "music.drum.veryLowFloorTom",
  Ride: "music.drum.ride",
  "Ride Cymbal 2": "music.drum.rideCymbal2",
  Splash: "music.drum.splash",
  China: "music.drum.china",
  "Crash High": "music.drum.crashHigh",
  "Crash Medium": "music.drum.crashMedium",
  "Reverse Cymbal": "music.drum.reverseCymbal",
  Piatti: "music.drum.piatti",
  "Cowbell Low": "music.drum.cowbellLow",
  "Cowbell Medium": "music.drum.cowbellMedium",
  "Cowbell High": "music.drum.cowbellHigh",
  "Woodblock Low": "music.drum.woodblockLow",
  "Woodblock High": "music.drum.woodblockHigh",
  "Bongo Low": "music.drum.bongoLow",
  "Bongo High": "music.drum.bongoHigh",
  "Conga Low": "music.drum.congaLow",
  "Conga High": "music.drum.congaHigh",
  "Timbale Low": "music.drum.timbaleLow",
  "Timbale High": "music.drum.timbaleHigh",
  "Agogo Low": "music.drum.agogoLow",
  "Agogo High": "music.drum.agogoHigh",
  "Whistle Low": "music.drum.whistleLow",
  "Whistle High": "music.drum.whistleHigh",
  Guiro: "music.drum.guiro",
  Surdo: "music.drum.surdo",
  Tambourine: "music.drum.tambourine",
  Cuica: "music.drum.cuica",
  Vibraslap: "music.drum.vibraslap",
  Triangle: "music.drum.triangle",
  Grancassa: "music.drum.grancassa",
  Cabasa: "music.drum.cabasa",
  Castanets: "music.drum.castanets",
  Claves: "music.drum.claves",
  "Left Maraca": "music.drum.leftMaraca",
  "Right Maraca": "music.drum.rightMaraca",
  Shaker: "music.drum.shaker",
  "Bell Tree": "music.drum.bellTree",
  "Jingle Bell": "music.drum.jingleBell",
  "Tinkle Bell": "music.drum.tinkleBell",
  Golpe: "music.drum.golpe",
  Metronome: "music.drum.metronome",
} as const;

/** Some drums are hit in more than one way, and their name says how, told by the note they play. */
const STROKE_KEYS = {
  Charley: {
    42: "music.drum.hihatClosed",
    44: "music.drum.hihatPedal",
    46: "music.drum.hihatOpen",
  },
  Ride: { 53: "music.drum.rideBell" },
  "Conga High": { 62: "music.drum.congaHighMuted" },
  Guiro: { 73: "music.drum.guiroShort" },
  Cuica: { 78: "music.drum.cuicaMuted" },
  Triangle: { 80: "music.drum.triangleMuted" },
} as const;

/**
 * The condition looks idle but makes the type work on each member of a union in turn. Without it,
 * `keyof` would see only the keys that all stroke tables share, and as 42 and 53 share no table,
 * the result would be `never`.
 */
type ValueOf<Keys> = Keys extends unknown ? Keys[keyof Keys] : never;
type DrumLabelKey =
  ValueOf<typeof ELEMENT_KEYS> | ValueOf<ValueOf<typeof STROKE_KEYS>> | "music.drum.unknown";

/** A drum's name: a message that may show the note it plays, or the text of the file it came from. */
export type DrumLabel =
  { readonly kind: "key"; readonly key: DrumLabelKey } | { readonly kind: "raw"; readonly text: string };

/**
 * The name looked up can be any text, and a Map finds only its own entries, where a plain object
 * would also answer to inherited names such as "constructor".
 */
const elementKeys = new Map<string, DrumLabelKey>(Object.entries(ELEMENT_KEYS));
const strokeKeys = new Map<string, Partial<Record<number, DrumLabelKey>>>(Object.entries(STROKE_KEYS));

export function drumLabel({ elementType = "", outputMidiNumber }: PercussionArticulation): DrumLabel {
  // Names match without their outer blanks but with their case; a name of blanks alone counts as
  // none.
  const text = elementType.trim();
  if (text === "") return { kind: "key", key: "music.drum.unknown" };
  // The stroke goes first, as its name is the more precise one: "Charley" with 46 gives the open
  // hi-hat, while with 49 it has no stroke and falls back to the plain hi-hat key.
  const key = strokeKeys.get(text)?.[outputMidiNumber] ?? elementKeys.get(text);
  return key ? { kind: "key", key } : { kind: "raw", text };
}

/**
 * Raw text is returned as it is, without the note; every translated message is offered `midi`,
 * whether it shows it or not.
 */
export const resolveDrumLabel = (
  label: DrumLabel,
  midi: number,
  translate: (key: DrumLabelKey, params: { midi: number }) => string,
): string => (label.kind === "raw" ? label.text : translate(label.key, { midi }));
