import { isSameList } from "@quavrelle/model";
import { createPageStore, type PageStore } from "../state/index.ts";
import type { DialItem } from "./dial/layout.ts";
import type { TunerAnalysis } from "./tuner/tuner-analyzer.ts";

/** Note entry by playing: whether it is on, and what it heard last. */
export interface CaptureFields {
  readonly isOn: boolean;
  readonly isListening: boolean;
  readonly lastNote: CapturedNote | null;
  readonly lastCommand: ExecutedAudioCommand | null;
  readonly rejection: CaptureRejection | null;
}

/** Why a played note was not written. */
export type CaptureRejection = "inputOff" | "playing" | "dialog" | "nonString" | "outOfRange";

/** A played note that was written into the score; `at` in seconds on the audio clock. */
interface CapturedNote {
  readonly midi: number;
  readonly string: number;
  readonly fret: number;
  readonly at: number;
}

/** A command that was played on the dial; `at` in seconds on the page's clock. */
interface ExecutedAudioCommand {
  readonly item: DialItem;
  readonly at: number;
}

interface CaptureActions {
  setOn(on: boolean): void;
  toggle(): void;
  setListening(on: boolean): void;
  noteAccepted(note: CapturedNote): void;
  noteRejected(reason: CaptureRejection): void;
  commandExecuted(command: ExecutedAudioCommand): void;
  /** Clears the rejection when it still is this one. */
  dismissRejection(reason: CaptureRejection): void;
  /** Forgets what was heard; `isOn` stays. */
  clear(): void;
}

const atStart: CaptureFields = {
  isOn: false,
  isListening: false,
  lastNote: null,
  lastCommand: null,
  rejection: null,
};

/** Entering notes by playing them. Not kept between sessions. */
export const captureStore: PageStore<CaptureFields, CaptureActions> = createPageStore(
  atStart,
  ({ getState, setState }) => {
    const setOn = (isOn: boolean) =>
      setState(isOn ? { isOn } : { isOn, isListening: false, rejection: null });
    return {
      setOn,
      toggle: () => setOn(!getState().isOn),
      setListening: (isListening) =>
        setState(isListening ? { isListening, rejection: null } : { isListening }),
      noteAccepted: (lastNote) => setState({ lastNote, lastCommand: null, rejection: null }),
      noteRejected: (rejection) => setState({ rejection }),
      commandExecuted: (lastCommand) => setState({ lastCommand, lastNote: null, rejection: null }),
      dismissRejection: (reason) =>
        setState(({ rejection }) => ({ rejection: rejection === reason ? null : rejection })),
      clear: () => setState(({ isOn }) => ({ ...atStart, isOn })),
    };
  },
);

/** A note of a take: when it began, in seconds from the downbeat. */
export interface TakeOnset {
  readonly time: number;
  readonly midi: number;
  /** How stiff the string sounded, where that could be told. */
  readonly measuredB?: number | undefined;
}

/** What was played, in seconds from the downbeat. */
export interface RecordedTake {
  readonly onsets: readonly TakeOnset[];
  /** When the strings fell silent. */
  readonly silences: readonly number[];
  readonly stoppedAt: number;
}

export interface RunningTake {
  /** Ends it. Null when nothing has been heard yet, not even the first click. */
  stop(): RecordedTake | null;
}

interface TakeFields {
  /** The take that runs now. The song doesn't hold it before it is written. */
  readonly take: (RunningTake & { readonly write: () => void }) | null;
}

/** For those who close the song: there may be a take to write into it first. */
export const takeStore = createPageStore<TakeFields, object>({ take: null }, () => ({}));

/** Ends the running take. Null when there is none, or nothing has been heard yet. */
export function endTake(): RecordedTake | null {
  const { take } = takeStore.getState();
  takeStore.setState({ take: null });
  return take?.stop() ?? null;
}

interface TunerFields extends TunerAnalysis {
  readonly isListening: boolean;
  /** Indexes into the tuning, lowest string 0. */
  readonly tunedStrings: readonly number[];
  /** The tuning that they were tuned to. */
  readonly tunedFor: readonly number[];
}

interface TunerActions {
  /** True for strings that are in tune now, false for those that are out; null leaves them as they are. */
  markTuned(strings: readonly (boolean | null)[]): void;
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
    markTuned: (strings) => {
      const { tunedStrings } = getState();
      const tuned = strings.flatMap((isTuned, index) =>
        (isTuned ?? tunedStrings.includes(index)) ? [index] : [],
      );
      if (strings.length > 0 && !isSameList(tuned, tunedStrings)) setState({ tunedStrings: tuned });
    },
    syncTunedFor: (tuning) => {
      if (String(tuning) !== String(getState().tunedFor)) setState({ tunedFor: tuning, tunedStrings: [] });
    },
    clear: () => setState(silence),
  }),
);
