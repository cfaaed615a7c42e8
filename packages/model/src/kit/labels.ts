import type { PercussionArticulation } from "../records/articulation.ts";

/** The drums whose names are translated. */
const ELEMENT_KEYS = {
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

/** The hi-hat is one drum whose name says how it is hit, told by the note it plays. */
const HIHAT_ELEMENT = "Charley";
const HIHAT_KEYS = {
  42: "music.drum.hihatClosed",
  44: "music.drum.hihatPedal",
  46: "music.drum.hihatOpen",
} as const;

type DrumLabelKey =
  | (typeof ELEMENT_KEYS)[keyof typeof ELEMENT_KEYS]
  | (typeof HIHAT_KEYS)[keyof typeof HIHAT_KEYS]
  | "music.drum.hihat"
  | "music.drum.unknown";

/** A drum's name: a message that may show the note it plays, or the text of the file it came from. */
export type DrumLabel =
  { readonly kind: "key"; readonly key: DrumLabelKey } | { readonly kind: "raw"; readonly text: string };

const elementKeys = new Map<string, DrumLabelKey>(Object.entries(ELEMENT_KEYS));
const hihatKeys = new Map<string, DrumLabelKey>(Object.entries(HIHAT_KEYS));

export function drumLabel(articulation: PercussionArticulation): DrumLabel {
  const { elementType = "", outputMidiNumber } = articulation;
  if (elementType === HIHAT_ELEMENT) {
    return { kind: "key", key: hihatKeys.get(String(outputMidiNumber)) ?? "music.drum.hihat" };
  }
  const text = elementType.trim();
  if (text === "") return { kind: "key", key: "music.drum.unknown" };
  const key = elementKeys.get(text);
  return key ? { kind: "key", key } : { kind: "raw", text };
}

export const resolveDrumLabel = (
  label: DrumLabel,
  midi: number,
  translate: (key: DrumLabelKey, params: { midi: number }) => string,
): string => (label.kind === "raw" ? label.text : translate(label.key, { midi }));
