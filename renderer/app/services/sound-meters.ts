/*
 * Polls the engine ten times a second and copies its output level, input level and latency into
 * the stores. A value is written only when it differs from the stored one, so subscribers are not
 * woken for nothing.
 */
import type { LatencyInfo, PedalboardEngine } from "../../audio/index.ts";
import { audioInputStore, videoInputLevel, videoOutputLevel } from "../../audio-input/index.ts";
import { pedalboardStore } from "../../pedalboard/index.ts";
import { windowStore } from "../window-store.ts";

const INTERVAL_MS = 100;

/** Keeps the levels and the latency as the engine says. */
export function readMeters(engine: PedalboardEngine): () => void {
  const read = () => {
    // Only null or undefined falls through to the engine: a video level of 0 counts.
    const level = videoOutputLevel() ?? engine.currentLevel();
    if (level !== pedalboardStore.getState().outputLevel) pedalboardStore.setOutputLevel(level);
    const inputLevel = videoInputLevel() ?? engine.currentInputLevel();
    if (inputLevel !== audioInputStore.getState().inputLevel) audioInputStore.setInputLevel(inputLevel);
    const latency = engine.latencyInfo();
    if (!isSameLatency(latency, windowStore.getState().latency)) windowStore.setState({ latency });
  };
  const timer = setInterval(read, INTERVAL_MS);
  return () => clearInterval(timer);
}

/** To the millisecond: the platform's figures are never quite still. */
function isSameLatency(a: LatencyInfo | null, b: LatencyInfo | null): boolean {
  // The sum is rounded, not its parts: 0.0331 s and 0.0334 s both give 33. Null stays null and so
  // differs from a latency of 0.
  const rounded = (info: LatencyInfo | null) =>
    info && Math.round((info.baseLatency + info.outputLatency + info.engineLatency) * 1000);
  return rounded(a) === rounded(b);
}
