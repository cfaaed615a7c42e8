import type { TrackModel } from "@quavrelle/model";
import type { FrameMode } from "../../contracts/index.ts";
import type { CaptureOptions } from "../analysis/capture-analyzer.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { lowestCapturableMidi } from "../strings/positions.ts";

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
