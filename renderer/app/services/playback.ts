/*
 * Ties the player's port, which comes and goes in the window store, to the rest of the window. One
 * part carries the playing state from the port to the stores, the other carries the loop's range
 * from the stores to the port. Both start over when the port changes.
 */
import { isCollapsed, normalizeRange, type Selection } from "@quavrelle/model";
import { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "../../boards/index.ts";
import type { SequencePort } from "../../contracts/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { windowStore } from "../window-store.ts";
import { type End, observe } from "./observe.ts";

/** Lets the window know whether the song plays; when it stops, the instruments go dark. */
export function followPlayback(): readonly End[] {
  let leavePort: End | undefined;
  const show = (isPlaying: boolean) => {
    playbackStore.setIsPlaying(isPlaying);
    if (isPlaying) return;
    fretboardSoundingStore.clearSounding();
    drumHitStore.clearHits();
    pianoKeyStore.clearKeys();
  };
  const follow = (port: SequencePort | null) => {
    // The former port is left first, or its late reports would mix with those of the new one.
    leavePort?.();
    leavePort = port?.onStateChange(show);
    // A port tells only of changes, so its present state is asked for once.
    if (port) show(port.isPlaying());
  };
  return [observe(windowStore, ({ sequencePort }) => sequencePort, follow), () => leavePort?.()];
}

/** Plays the selected beats over and over while the loop is on. */
export function followLoop(): readonly End[] {
  // Reads everything anew, so that a port that comes after the loop was switched on still gets its
  // range.
  const update = () => {
    const { sequencePort } = windowStore.getState();
    const { isLoopEnabled } = playbackStore.getState();
    sequencePort?.setRange(isLoopEnabled ? rangeOf(scoreStore.getState().selection) : null);
  };
  return [
    observe(windowStore, ({ sequencePort }) => sequencePort, update),
    observe(playbackStore, ({ isLoopEnabled }) => isLoopEnabled, update),
    observe(scoreStore, ({ selection }) => selection, update),
  ];
}

function rangeOf(selection: Selection): Parameters<SequencePort["setRange"]>[0] {
  // A mere cursor marks no beats to repeat, and counts as no range.
  if (isCollapsed(selection)) return null;
  // Track and voice hold for both ends; only bar and beat differ.
  const { trackIndex, voiceIndex, ...range } = normalizeRange(selection);
  return {
    start: { trackIndex, voiceIndex, barIndex: range.startBarIndex, beatIndex: range.startBeatIndex },
    end: { trackIndex, voiceIndex, barIndex: range.endBarIndex, beatIndex: range.endBeatIndex },
  };
}
