import { isIntegerInRange, isNumberInRange, isRecord, type TrackModel } from "@quavrelle/model";

/** How stiff each open string sounds, and the notes that were measured; both lowest string first. */
export interface StringStiffness {
  readonly openB: readonly number[];
  readonly openMidi: readonly number[];
}

/** The measured strings of one of the user's guitars, lowest string first in every list. */
export interface GuitarProfile {
  readonly id: string;
  readonly name: string;
  readonly stiffness: StringStiffness;
  readonly strings: readonly {
    readonly source: "measured" | "default";
    readonly sampleCount: number;
    readonly spread: number;
  }[];
  /** ISO 8601. */
  readonly measuredAt: string;
}

/** A common electric guitar, for those that were never measured. */
export const defaultStiffnessProfile: StringStiffness = {
  openMidi: [40, 45, 50, 55, 59, 64],
  openB: [0.000155, 0.00015, 0.000152, 0.000096, 0.00003, 0.0000115],
};

export const stringCountOf = (profile: GuitarProfile): number => profile.stiffness.openB.length;

/** What to tell the track's strings apart by. */
export const stiffnessForTrack = (
  track: TrackModel,
  guitars: readonly GuitarProfile[],
  activeGuitarId: string | null,
): StringStiffness =>
  profileForTrack(guitars, activeGuitarId, track.tuning?.length ?? 0)?.stiffness ?? defaultStiffnessProfile;

/** The guitar that was measured with so many strings: the chosen one if it is among them. */
function profileForTrack(
  guitars: readonly GuitarProfile[],
  activeGuitarId: string | null,
  stringCount: number,
): GuitarProfile | null {
  const fitting = guitars.filter((guitar) => stringCountOf(guitar) === stringCount);
  return fitting.find(({ id }) => id === activeGuitarId) ?? fitting[0] ?? null;
}

/** How a guitar is strung and tuned: what its open strings sound without the capo, lowest first. */
export interface StringSetup {
  readonly openMidi: readonly number[];
  readonly capo: number;
}

/** Null for a track without strings. */
export function stringSetupOf({ tuning, transposition = 0, capo = 0 }: TrackModel): StringSetup | null {
  return tuning?.length ? { openMidi: tuning.map((midi) => midi - transposition), capo } : null;
}

/**
 * The inharmonicity of a stopped string; the fret counts from the capo. It doubles with every six frets, and with
 * every six semitones that the string was tuned down since it was measured. Null when the guitars don't match.
 */
export function soundingInharmonicity(
  { openB, openMidi }: StringStiffness,
  string: number,
  fret: number,
  setup: StringSetup,
): number | null {
  const count = setup.openMidi.length;
  const index = count - string;
  const open = openB[index];
  if (openB.length !== count || openMidi.length !== count || !open) return null;
  return open * 2 ** ((setup.capo + fret + openMidi[index]! - setup.openMidi[index]!) / 6);
}

/** Reads measured guitars from the settings, which may hold anything: the usable ones, and of one id the first. */
export function sanitizeGuitarProfiles(value: unknown): readonly GuitarProfile[] {
  if (!Array.isArray(value)) return [];
  const guitars = value.map(sanitizeGuitarProfile).filter((guitar) => guitar !== null);
  return guitars.filter(({ id }, index) => guitars.findIndex((other) => other.id === id) === index);
}

function sanitizeGuitarProfile(value: unknown): GuitarProfile | null {
  if (!isRecord(value)) return null;
  const { id, name, measuredAt } = value;
  const stiffness = sanitizeStiffness(value.stiffness);
  const strings = stiffness && sanitizeStrings(value.strings, stiffness.openB.length);
  if (!isText(id) || !isText(name) || !isText(measuredAt) || !strings) return null;
  return Number.isNaN(Date.parse(measuredAt)) ? null : { id, name, stiffness, strings, measuredAt };
}

function sanitizeStiffness(value: unknown): StringStiffness | null {
  if (!isRecord(value)) return null;
  const { openB, openMidi } = value;
  if (!Array.isArray(openB) || !Array.isArray(openMidi)) return null;
  const isSound =
    openB.length > 0 &&
    openB.length === openMidi.length &&
    openB.every((b) => isNumberInRange(b, Number.MIN_VALUE)) &&
    openMidi.every((midi) => isIntegerInRange(midi, 0, 127));
  return isSound ? { openB: [...openB], openMidi: [...openMidi] } : null;
}

function sanitizeStrings(value: unknown, count: number): GuitarProfile["strings"] | null {
  if (!Array.isArray(value) || value.length !== count) return null;
  const strings = value.map((entry): GuitarProfile["strings"][number] | null => {
    if (!isRecord(entry)) return null;
    const { source, sampleCount, spread } = entry;
    const isSound =
      (source === "measured" || source === "default") &&
      isIntegerInRange(sampleCount, 0) &&
      isNumberInRange(spread, 0);
    return isSound ? { source, sampleCount, spread } : null;
  });
  return strings.every((entry) => entry !== null) ? strings : null;
}

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";
