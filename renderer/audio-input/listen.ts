import type { TrackModel } from "@quavrelle/model";
import type { CaptureOptions } from "./analysis/capture-analyzer.ts";
import { type AnalysisInput, hopMilliseconds } from "./analysis/sound-tap.ts";
import { audioInputStore, type FrameMode } from "./audio-input-store.ts";
import { lowestCapturableMidi } from "./positions.ts";
import { type AudioInputHolder, acquireAudioInput, releaseAudioInput } from "./session.ts";
import { analysisInput, startAnalysisTimer } from "./video-render.ts";

/** Something that analyses one input. */
export interface Ear {
  /** Called once for each hop. */
  hear(): void;
  dispose(): void;
}

export interface Listening {
  /** Goes on with a new ear, when what the old one was made for has changed. */
  renew(): void;
  end(): void;
}

/** The part of the audio engine that listening needs. */
export type InputEngine = NonNullable<Parameters<typeof analysisInput>[0]>;

/** How often to look whether there is an input, or another one. */
const LOOK_MS = 200;

/**
 * Keeps an ear at the instrument: whenever audio input is on, through whichever device, from the moment when there
 * is something to hear. So devices can come, go and change without anyone starting again.
 */
export function listen(
  holder: AudioInputHolder,
  getEngine: () => InputEngine,
  makeEar: (input: AnalysisInput) => Ear,
): Listening {
  let isHeld = false;
  let heard: AnalysisInput["node"] | null = null;
  let takeAway = () => {};

  const putTo = (input: AnalysisInput | null) => {
    takeAway();
    heard = input?.node ?? null;
    if (!input) {
      takeAway = () => {};
      return;
    }
    const ear = makeEar(input);
    const stop = startAnalysisTimer(ear.hear, hopMilliseconds(input.context));
    takeAway = () => {
      stop();
      ear.dispose();
    };
  };
  const look = () => {
    const { isEnabled } = audioInputStore.getState();
    if (isEnabled && !isHeld) void acquireAudioInput(holder);
    isHeld = isEnabled;
    const input = isEnabled ? analysisInput(getEngine()) : null;
    if ((input?.node ?? null) !== heard) putTo(input);
  };

  look();
  const timer = setInterval(look, LOOK_MS);
  return {
    renew: () => {
      putTo(null);
      look();
    },
    end: () => {
      clearInterval(timer);
      putTo(null);
      releaseAudioInput(holder);
    },
  };
}

/** How to listen to a string track's instrument, with the user's settings. */
export const captureOptionsForTrack = (track: TrackModel): CaptureOptions => ({
  frameMode: frameModeForTrack(track),
  a4Hz: audioInputStore.getState().a4Hz,
  lowestMidi: lowestCapturableMidi(track) ?? undefined,
});

/** Instruments that go lower are heard with longer frames, whatever the settings say. */
const LOW_MIDI = 39;

/** How long the frames must be to hear all strings of the track. */
export function frameModeForTrack(track: TrackModel | undefined): FrameMode {
  const lowestMidi = track && lowestCapturableMidi(track);
  return lowestMidi && lowestMidi < LOW_MIDI ? "low" : audioInputStore.getState().frameMode;
}
