import type { TrackModel } from "@quavrelle/model";
import type { GuitarProfile } from "../../contracts/index.ts";
import { type InharmonicityEstimate, MIN_INHARMONICITY_CONFIDENCE } from "../analysis/inharmonicity.ts";

/** How stiff each open string sounds, and the notes that were measured; both lowest string first. */
export type StringStiffness = GuitarProfile["stiffness"];

/** How a guitar is strung and tuned: what its open strings sound without the capo, lowest first. */
export interface StringSetup {
  readonly openMidi: readonly number[];
  readonly capo: number;
}

/** A common electric guitar, for those that were never measured. */
export const defaultStiffnessProfile: StringStiffness = {
  openMidi: [40, 45, 50, 55, 59, 64],
  openB: [0.000155, 0.00015, 0.000152, 0.000096, 0.00003, 0.0000115],
};

/** Null for a track without strings. */
export function stringSetupOf({ tuning, transposition = 0, capo = 0 }: TrackModel): StringSetup | null {
  return tuning?.length ? { openMidi: tuning.map((midi) => midi - transposition), capo } : null;
}

export const stringCountOf = (profile: GuitarProfile): number => profile.stiffness.openB.length;

/** The guitar that was measured with so many strings: the chosen one if it is among them. */
export function profileForTrack(
  guitars: readonly GuitarProfile[],
  activeGuitarId: string | null,
  stringCount: number,
): GuitarProfile | null {
  const fitting = guitars.filter((guitar) => stringCountOf(guitar) === stringCount);
  return fitting.find(({ id }) => id === activeGuitarId) ?? fitting[0] ?? null;
}

/** What to tell the track's strings apart by. */
export const stiffnessForTrack = (
  track: TrackModel,
  guitars: readonly GuitarProfile[],
  activeGuitarId: string | null,
): StringStiffness =>
  profileForTrack(guitars, activeGuitarId, track.tuning?.length ?? 0)?.stiffness ?? defaultStiffnessProfile;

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

/** The measured inharmonicity, when it is certain enough to tell strings apart. */
export const usableInharmonicity = (estimate: InharmonicityEstimate | undefined): number | undefined =>
  estimate && estimate.confidence >= MIN_INHARMONICITY_CONFIDENCE ? estimate.b : undefined;
