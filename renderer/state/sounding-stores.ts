import { createPageStore, type PageStore } from "./page-store.ts";

/*
 * What the track under the cursor sounds at this moment. Playback writes it once for each animation frame in which
 * something changed; the instruments under the score read it.
 */

const SILENCE: FretboardSoundingFields = {
  soundingNotes: [],
  barres: [],
  whammy: [],
  barNotes: [],
  beatWindow: null,
};

export const fretboardSoundingStore: FretboardSoundingStore = createPageStore(SILENCE, ({ setState }) => ({
  setSounding: (soundingNotes, barres, whammy = [], barNotes = [], beatWindow = null) =>
    setState({ soundingNotes, barres, whammy, barNotes, beatWindow }),
  clearSounding: () => setState(SILENCE),
}));

export const drumHitStore: DrumHitStore = createPageStore(
  { hits: [] as readonly DrumHit[] },
  ({ setState }) => ({
    setHits: (hits) => setState({ hits }),
    clearHits: () => setState({ hits: [] }),
  }),
);

export const pianoKeyStore: PianoKeyStore = createPageStore(
  { keys: [] as readonly PianoKey[] },
  ({ setState }) => ({
    setKeys: (keys) => setState({ keys }),
    clearKeys: () => setState({ keys: [] }),
  }),
);

/** A fretted note that sounds now. Flags and fields that do not apply are absent. */
export interface SoundingNote {
  /** 1 is the highest string. */
  readonly string: number;
  readonly fret: number;
  readonly finger?: "thumb" | "index" | "middle" | "annular" | "little";
  readonly harmonic?: true;
  readonly dead?: true;
  readonly ghost?: true;
  readonly palmMute?: true;
  readonly tapping?: true;
  readonly slideToFret?: number;
  readonly hammer?: { readonly fromFret: number; readonly kind: "hammer" | "pull" };
  /** `offset` runs over the beat from 0 to 60, `value` counts quarter tones. */
  readonly bend?: readonly { readonly offset: number; readonly value: number }[];
  readonly vibrato?: "slight" | "wide";
}

export interface SoundingBarre {
  readonly fret: number;
  readonly shape: "full" | "half";
}

/** A point of the whammy-bar curve: `offset` 0 to 60 over the beat, `value` in quarter tones. */
export interface SoundingWhammyPoint {
  readonly offset: number;
  readonly value: number;
}

/** Start and end in seconds. */
export interface BeatWindow {
  readonly start: number;
  readonly end: number;
}

export interface FretboardSoundingFields {
  readonly soundingNotes: readonly SoundingNote[];
  readonly barres: readonly SoundingBarre[];
  readonly whammy: readonly SoundingWhammyPoint[];
  /** The bar's other notes, which are silent now and drawn faintly. */
  readonly barNotes: readonly { readonly string: number; readonly fret: number }[];
  /** The beat that started last; null while nothing plays. */
  readonly beatWindow: BeatWindow | null;
}

interface FretboardSoundingActions {
  setSounding(
    notes: readonly SoundingNote[],
    barres: readonly SoundingBarre[],
    whammy?: readonly SoundingWhammyPoint[],
    barNotes?: readonly { readonly string: number; readonly fret: number }[],
    beatWindow?: BeatWindow | null,
  ): void;
  clearSounding(): void;
}

/** A drum that is struck now: an index into the track's kit, and how hard (0 to 127). */
export interface DrumHit {
  readonly articulation: number;
  readonly velocity: number;
}

export interface PianoKey {
  readonly midi: number;
  readonly velocity: number;
}

type FretboardSoundingStore = PageStore<FretboardSoundingFields, FretboardSoundingActions>;
type DrumHitStore = PageStore<
  { readonly hits: readonly DrumHit[] },
  { setHits(hits: readonly DrumHit[]): void; clearHits(): void }
>;
type PianoKeyStore = PageStore<
  { readonly keys: readonly PianoKey[] },
  { setKeys(keys: readonly PianoKey[]): void; clearKeys(): void }
>;
