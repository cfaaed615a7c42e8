import { createPageStore, type PageStore } from "../../contracts/index.ts";
import type { TunerAnalysis } from "./tuner-analyzer.ts";

interface TunerFields extends TunerAnalysis {
  readonly isListening: boolean;
  /** Indexes into the tuning, lowest string 0. */
  readonly tunedStrings: readonly number[];
  /** The tuning that they were tuned to. */
  readonly tunedFor: readonly number[];
}

interface TunerActions {
  markTuned(index: number): void;
  /** Forgets which strings are in tune, unless the tuning is still the same. */
  syncTunedFor(tuning: readonly number[]): void;
  /** Nothing is heard any more. The strings stay in tune. */
  clear(): void;
}

const silence = { isListening: false, reading: null, rms: 0 };

/** What the tuner hears. Not kept between sessions. */
export const tunerStore: PageStore<TunerFields, TunerActions> = createPageStore(
  { ...silence, tunedStrings: [], tunedFor: [] } as TunerFields,
  ({ getState, setState }) => ({
    markTuned: (index) => {
      const { tunedStrings } = getState();
      if (!tunedStrings.includes(index)) setState({ tunedStrings: [...tunedStrings, index] });
    },
    syncTunedFor: (tuning) => {
      if (String(tuning) !== String(getState().tunedFor)) setState({ tunedFor: tuning, tunedStrings: [] });
    },
    clear: () => setState(silence),
  }),
);
