import type { PercussionArticulation } from "./records/track.ts";
import { isIntegerInRange } from "./values.ts";

/*
 * Drums: the kit of new tracks, what drums are called, and in which families they are offered.
 */

/** A line of a kit table, its entries in the order of the articulation's fields. */
type ArticulationRow = readonly [
  id: number,
  elementType: string,
  staffLine: number,
  outputMidiNumber: number,
  noteHeadDefault: string,
  noteHeadHalf: string,
  noteHeadWhole: string,
  techniqueSymbol?: string,
  techniqueSymbolPlacement?: string,
];

/* Heads for short, half and whole notes. */
const ROUND = ["NoteheadBlack", "NoteheadHalf", "NoteheadWhole"] as const;

const CROSS = ["NoteheadXBlack", "NoteheadXHalf", "NoteheadXWhole"] as const;

const TRIANGLE = ["NoteheadTriangleUpBlack", "NoteheadTriangleUpHalf", "NoteheadTriangleUpWhole"] as const;

const HEAVY_CROSS = ["NoteheadHeavyX", "NoteheadHeavyX", "NoteheadHeavyX"] as const;

const HAT_CROSS = ["NoteheadHeavyXHat", "NoteheadHeavyXHat", "NoteheadHeavyXHat"] as const;

const CIRCLED_CROSS = ["NoteheadCircleX", "NoteheadCircleX", "NoteheadCircleX"] as const;

const SLASHED = ["NoteheadSlashedBlack2", "NoteheadSlashedBlack2", "NoteheadSlashedBlack2"] as const;

/** The short, closed or muted way to hit a drum that also rings. */
const SHORT = ["ArticStaccatoAbove", "above"] as const;

/*
 * The General MIDI drums, each with its own number as id. The drum set stands where drummers read it:
 * kick in the bottom space, snare in the third, toms falling, cymbals as crosses at the top. No two drums
 * look the same. Staff lines count half gaps downwards from the top line.
 */
const ROWS: readonly ArticulationRow[] = [
  [35, "Acoustic Kick Drum", 8, 35, ...ROUND],
  [36, "Kick Drum", 7, 36, ...ROUND],
  [37, "Sticks", 3, 37, ...CROSS],
  [38, "Snare", 3, 38, ...ROUND],
  [39, "Hand Clap", 3, 39, ...TRIANGLE],
  [40, "Electric Snare", 3, 40, ...SLASHED],
  [41, "Very Low Floor Tom", 6, 41, ...ROUND],
  [42, "Charley", -1, 42, ...CROSS],
  [43, "Tom Very Low", 5, 43, ...ROUND],
  [44, "Charley", 9, 44, ...CROSS],
  [45, "Tom Low", 4, 45, ...ROUND],
  [46, "Charley", -1, 46, ...CIRCLED_CROSS],
  [47, "Tom Medium", 2, 47, ...ROUND],
  [48, "Tom High", 1, 48, ...ROUND],
  [49, "Crash High", -2, 49, ...CROSS],
  [50, "Tom Very High", 0, 50, ...ROUND],
  [51, "Ride", 0, 51, ...CROSS],
  [52, "China", -3, 52, ...HAT_CROSS],
  [53, "Ride", 0, 53, ...CIRCLED_CROSS],
  [54, "Tambourine", 2, 54, ...CROSS],
  [55, "Splash", -4, 55, ...CROSS],
  [56, "Cowbell Medium", 1, 56, ...HEAVY_CROSS],
  [57, "Crash Medium", -3, 57, ...CROSS],
  [58, "Vibraslap", 4, 58, ...CROSS],
  [59, "Ride Cymbal 2", 1, 59, ...CROSS],
  [60, "Bongo High", 1, 60, ...TRIANGLE],
  [61, "Bongo Low", 2, 61, ...TRIANGLE],
  [62, "Conga High", 4, 62, ...TRIANGLE, ...SHORT],
  [63, "Conga High", 4, 63, ...TRIANGLE],
  [64, "Conga Low", 5, 64, ...TRIANGLE],
  [65, "Timbale High", -1, 65, ...TRIANGLE],
  [66, "Timbale Low", 0, 66, ...TRIANGLE],
  [67, "Agogo High", -3, 67, ...TRIANGLE],
  [68, "Agogo Low", -2, 68, ...TRIANGLE],
  [69, "Cabasa", 5, 69, ...CROSS],
  [70, "Left Maraca", 6, 70, ...CROSS],
  [71, "Whistle High", -5, 71, ...TRIANGLE],
  [72, "Whistle Low", 10, 72, ...TRIANGLE],
  [73, "Guiro", 7, 73, ...CROSS, ...SHORT],
  [74, "Guiro", 7, 74, ...CROSS],
  [75, "Claves", 8, 75, ...CROSS],
  [76, "Woodblock High", 6, 76, ...TRIANGLE],
  [77, "Woodblock Low", 7, 77, ...TRIANGLE],
  [78, "Cuica", 8, 78, ...TRIANGLE, ...SHORT],
  [79, "Cuica", 8, 79, ...TRIANGLE],
  [80, "Triangle", -4, 80, ...TRIANGLE, ...SHORT],
  [81, "Triangle", -4, 81, ...TRIANGLE],
];

/** The kit of new drum tracks. */
export const DEFAULT_PERCUSSION_ARTICULATIONS: readonly PercussionArticulation[] = ROWS.map(toArticulation);

function toArticulation(row: ArticulationRow): PercussionArticulation {
  const [id, elementType, staffLine, outputMidiNumber, noteHeadDefault, noteHeadHalf, noteHeadWhole] = row;
  const [, , , , , , , techniqueSymbol, techniqueSymbolPlacement] = row;
  return {
    id,
    elementType,
    staffLine,
    outputMidiNumber,
    noteHeadDefault,
    noteHeadHalf,
    noteHeadWhole,
    ...(techniqueSymbol && { techniqueSymbol }),
    ...(techniqueSymbolPlacement && techniqueSymbolPlacement !== "inside" && { techniqueSymbolPlacement }),
  };
}

/** Where the default kit has the articulation, or −1. The last entry wins. */
export const defaultArticulationIndexForId = (id: number): number =>
  DEFAULT_PERCUSSION_ARTICULATIONS.findLastIndex((articulation) => articulation.id === id);

/*
 * Names.
 */

export function drumLabel({ elementType = "", outputMidiNumber }: PercussionArticulation): DrumLabel {
  const text = elementType.trim();
  if (text === "") return { kind: "key", key: "music.drum.unknown" };
  const key = strokeKeys.get(text)?.[outputMidiNumber] ?? elementKeys.get(text);
  return key ? { kind: "key", key } : { kind: "raw", text };
}

/** A drum's name: a message that may show the note it plays, or the text of the file it came from. */
type DrumLabel =
  { readonly kind: "key"; readonly key: DrumLabelKey } | { readonly kind: "raw"; readonly text: string };

export const resolveDrumLabel = (
  label: DrumLabel,
  midi: number,
  translate: (key: DrumLabelKey, params: { midi: number }) => string,
): string => (label.kind === "raw" ? label.text : translate(label.key, { midi }));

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

type ValueOf<Keys> = Keys extends unknown ? Keys[keyof Keys] : never;

type DrumLabelKey =
  ValueOf<typeof ELEMENT_KEYS> | ValueOf<ValueOf<typeof STROKE_KEYS>> | "music.drum.unknown";

const elementKeys = new Map<string, DrumLabelKey>(Object.entries(ELEMENT_KEYS));

const strokeKeys = new Map<string, Partial<Record<number, DrumLabelKey>>>(Object.entries(STROKE_KEYS));

/*
 * Families, and the pads and choices in them.
 */

/** The families in which drums are offered, in this order, each with the General MIDI notes it holds. */
const FAMILIES = {
  kick: { labelKey: "music.drumFamily.kick", notes: [35, 36] },
  snare: { labelKey: "music.drumFamily.snare", notes: [37, 38, 39, 40] },
  hihat: { labelKey: "music.drumFamily.hihat", notes: [42, 44, 46] },
  tom: { labelKey: "music.drumFamily.tom", notes: [41, 43, 45, 47, 48, 50] },
  cymbal: { labelKey: "music.drumFamily.cymbal", notes: [49, 51, 52, 53, 54, 55, 56, 57, 58, 59] },
  other: { labelKey: "music.drumFamily.other", notes: [] },
} as const satisfies Record<string, { labelKey: string; notes: readonly number[] }>;

type DrumFamily = keyof typeof FAMILIES;

type DrumFamilyLabelKey = (typeof FAMILIES)[DrumFamily]["labelKey"];

export const DRUM_FAMILIES = Object.keys(FAMILIES) as readonly DrumFamily[];

const familyByNote = new Map<number, DrumFamily>(
  DRUM_FAMILIES.flatMap((family) => FAMILIES[family].notes.map((note) => [note, family] as const)),
);

const drumFamily = (outputMidiNumber: number): DrumFamily => familyByNote.get(outputMidiNumber) ?? "other";

/** The kit as pads, by family; families without a drum are left out. */
export function buildPads(
  articulations: readonly PercussionArticulation[],
  primaryMidis: ReadonlySet<number> = new Set(DEFAULT_PRIMARY_DRUM_MIDIS),
): DrumPadGroup[] {
  const pads = articulations
    .map(
      (articulation, articulationIndex): DrumPad => ({
        articulationIndex,
        label: drumLabel(articulation),
        family: drumFamily(articulation.outputMidiNumber),
        outputMidiNumber: articulation.outputMidiNumber,
        ...(articulation.noteHeadDefault && { noteHead: articulation.noteHeadDefault }),
      }),
    )
    .sort(byOutputThenIndex);
  return DRUM_FAMILIES.flatMap((family) => {
    const members = pads.filter((pad) => pad.family === family);
    if (members.length === 0) return [];
    return {
      family,
      labelKey: FAMILIES[family].labelKey,
      pads: members.filter((pad) => primaryMidis.has(pad.outputMidiNumber)),
      extras: members.filter((pad) => !primaryMidis.has(pad.outputMidiNumber)),
    };
  });
}

/** One drum to tap on. */
export interface DrumPad {
  readonly articulationIndex: number;
  readonly label: DrumLabel;
  readonly family: DrumFamily;
  readonly outputMidiNumber: number;
  readonly noteHead?: string;
}

/** A family's pads: the user's primary drums, and the others. */
export interface DrumPadGroup {
  readonly family: DrumFamily;
  readonly labelKey: DrumFamilyLabelKey;
  readonly pads: readonly DrumPad[];
  readonly extras: readonly DrumPad[];
}

const byOutputThenIndex = (a: DrumPad, b: DrumPad): number =>
  a.outputMidiNumber - b.outputMidiNumber || a.articulationIndex - b.articulationIndex;

/** The drums that the pads show first unless the user chose others. */
export const DEFAULT_PRIMARY_DRUM_MIDIS: readonly number[] = [36, 38, 37, 42, 46, 44, 48, 45, 41, 49, 51];

/** The user's stored primary drums: distinct MIDI notes, or the default ones when none is usable. */
export function sanitizePrimaryDrumMidis(value: unknown): number[] {
  const midis = Array.isArray(value) ? value.filter((midi) => isIntegerInRange(midi, 0, 127)) : [];
  return midis.length > 0 ? [...new Set(midis)] : [...DEFAULT_PRIMARY_DRUM_MIDIS];
}

/** In the kit's order; the first articulation of a note names it. */
export function drumChoices(
  articulations: readonly PercussionArticulation[] = DEFAULT_PERCUSSION_ARTICULATIONS,
): DrumChoice[] {
  const choices = new Map<number, DrumChoice>();
  for (const articulation of articulations) {
    const { outputMidiNumber } = articulation;
    if (choices.has(outputMidiNumber)) continue;
    choices.set(outputMidiNumber, {
      outputMidiNumber,
      label: drumLabel(articulation),
      family: drumFamily(outputMidiNumber),
    });
  }
  return [...choices.values()];
}

/** A drum to choose, one for each note that the kit can play. */
interface DrumChoice {
  readonly outputMidiNumber: number;
  readonly label: DrumLabel;
  readonly family: DrumFamily;
}
