/*
 * Draws the audio input and output sections, giving the output both the latency kept in
 * windowStore and the input latency that a hook reports.
 */
import { useStore } from "zustand";
import { AudioInputSection, useInputLatencyMs } from "../../audio-input/index.ts";
import { AudioOutputSection } from "../../audio-output/index.ts";
import { windowStore } from "../window-store.ts";

/** What stands at the foot of the left panel. */
export function AudioSections() {
  const latency = useStore(windowStore, (state) => state.latency);
  return (
    <>
      <AudioInputSection />
      <AudioOutputSection latency={latency} inputLatencyMs={useInputLatencyMs()} />
    </>
  );
}
