import type { TrackModel } from "@quavrelle/model";
import type { CaptureOptions } from "../analysis/capture-analyzer.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { lowestCapturableMidi } from "../strings/positions.ts";

/** Instruments that go lower are heard with longer frames, whatever the settings say. */
const LOW_MIDI = 39;

/** How to listen to a string track's instrument, with the user's settings. */
export function captureOptionsForTrack(track: TrackModel): CaptureOptions {
  const { frameMode, a4Hz } = audioInputStore.getState();
  const lowestMidi = lowestCapturableMidi(track) ?? undefined;
  const isLow = lowestMidi !== undefined && lowestMidi < LOW_MIDI;
  return { frameMode: isLow ? "low" : frameMode, a4Hz, lowestMidi };
}
