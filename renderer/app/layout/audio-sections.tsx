import { useStore } from "zustand";
import { AudioOutputSection } from "../../audio-output/index.ts";
import { windowStore } from "../window-store.ts";

/** What stands at the foot of the left panel. */
export function AudioSections() {
  const latency = useStore(windowStore, (state) => state.latency);
  return <AudioOutputSection latency={latency} inputLatencyMs={null} />;
}
