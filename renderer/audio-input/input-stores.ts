import type { TrackModel } from "@quavrelle/model";
import { advanceCursor, scoreStore } from "../editing/index.ts";
import { createPageStore, type PageStore } from "../state/index.ts";
import type { CaptureOptions } from "./analysis/capture-analyzer.ts";
import {
  audioInputStore,
  type CaptureFields,
  type CaptureStore,
  type FrameMode,
} from "./audio-input-store.ts";
import type { RecordedTake, RunningTake } from "./recording/take.ts";
import { lowestCapturableMidi } from "./strings.ts";
import type { TunerAnalysis } from "./tuner/tuner-analyzer.ts";

const atStart: CaptureFields = {
  isOn: false,
  isListening: false,
  lastNote: null,
  lastCommand: null,
  rejection: null,
};

/** Entering notes by playing them. Not kept between sessions. */
export const captureStore: CaptureStore = createPageStore(atStart, ({ getState, setState }) => {
  const setOn = (isOn: boolean) => setState(isOn ? { isOn } : { isOn, isListening: false, rejection: null });
  return {
    setOn,
    toggle: () => setOn(!getState().isOn),
    setListening: (isListening) => setState(isListening ? { isListening, rejection: null } : { isListening }),
    noteAccepted: (lastNote) => setState({ lastNote, lastCommand: null, rejection: null }),
    noteRejected: (rejection) => setState({ rejection }),
    commandExecuted: (lastCommand) => setState({ lastCommand, lastNote: null, rejection: null }),
    dismissRejection: (reason) =>
      setState(({ rejection }) => ({ rejection: rejection === reason ? null : rejection })),
    clear: () => setState(({ isOn }) => ({ ...atStart, isOn })),
  };
});

/** Goes on as after a typed note: to the next beat, or to a new one at the end of the voice. */
export function advanceFromCursor(): void {
  const { model, selection } = scoreStore.getState();
  const next = advanceCursor(model, selection);
  if (next.kind === "select") scoreStore.setSelection(next.selection);
  else scoreStore.apply(next.command);
}

/** Instruments that go lower are heard with longer frames, whatever the settings say. */
const LOW_MIDI = 39;

/** How long the frames must be to hear all strings of the track. */
export function frameModeForTrack(track: TrackModel | undefined): FrameMode {
  const lowestMidi = track && lowestCapturableMidi(track);
  return lowestMidi && lowestMidi < LOW_MIDI ? "low" : audioInputStore.getState().frameMode;
}

/** How to listen to a string track's instrument, with the user's settings. */
export const captureOptionsForTrack = (track: TrackModel): CaptureOptions => ({
  frameMode: frameModeForTrack(track),
  a4Hz: audioInputStore.getState().a4Hz,
  lowestMidi: lowestCapturableMidi(track) ?? undefined,
});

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
