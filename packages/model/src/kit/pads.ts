import { isIntegerInRange } from "../plain-values.ts";
import type { PercussionArticulation } from "../records/articulation.ts";
import { DEFAULT_PERCUSSION_ARTICULATIONS } from "./kit.ts";
import { type DrumLabel, drumLabel } from "./labels.ts";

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

export const drumFamily = (outputMidiNumber: number): DrumFamily =>
  familyByNote.get(outputMidiNumber) ?? "other";

/** The drums that the pads show first unless the user chose others. */
export const DEFAULT_PRIMARY_DRUM_MIDIS: readonly number[] = [36, 38, 37, 42, 46, 44, 48, 45, 41, 49, 51];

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

export const byOutputThenIndex = (a: DrumPad, b: DrumPad): number =>
  a.outputMidiNumber - b.outputMidiNumber || a.articulationIndex - b.articulationIndex;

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

/** The user's stored primary drums: distinct MIDI notes, or the default ones when none is usable. */
export function sanitizePrimaryDrumMidis(value: unknown): number[] {
  const midis = Array.isArray(value) ? value.filter((midi) => isIntegerInRange(midi, 0, 127)) : [];
  return midis.length > 0 ? [...new Set(midis)] : [...DEFAULT_PRIMARY_DRUM_MIDIS];
}

/** A drum to choose, one for each note that the kit can play. */
interface DrumChoice {
  readonly outputMidiNumber: number;
  readonly label: DrumLabel;
  readonly family: DrumFamily;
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
