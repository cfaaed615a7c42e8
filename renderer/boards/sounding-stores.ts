/*
 * Holds what sounds at the moment, in one store for each kind of instrument board. Setting
 * replaces the former content whole; nothing adds up between calls.
 */
import {
  createPageStore,
  type DrumHit,
  type DrumHitStore,
  type FretboardSoundingFields,
  type FretboardSoundingStore,
  type PianoKey,
  type PianoKeyStore,
} from "../contracts/index.ts";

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
  // `setState` merges, so a field missing from `SILENCE` would outlive the clearing.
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
    // A new array each time: whoever selects `keys` is notified even when it was empty already.
    clearKeys: () => setState({ keys: [] }),
  }),
);
