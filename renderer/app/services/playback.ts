import { isCollapsed, normalizeRange, type Selection } from "@quavrelle/model";
import { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "../../boards/index.ts";
import type { SequencePort } from "../../contracts/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { windowStore } from "../window-store.ts";
import { observe } from "./observe.ts";

/** Lets the window know whether the song plays; when it stops, the instruments go dark. */
export function followPlayback(): () => void {
  let leavePort: (() => void) | undefined;
  const show = (isPlaying: boolean) => {
    playbackStore.setIsPlaying(isPlaying);
    if (isPlaying) return;
    fretboardSoundingStore.clearSounding();
    drumHitStore.clearHits();
    pianoKeyStore.clearKeys();
  };
  const end = observe(
    windowStore,
    ({ sequencePort }) => sequencePort,
    (port) => {
      leavePort?.();
      leavePort = port?.onStateChange(show);
      if (port) show(port.isPlaying());
    },
  );
  return () => {
    end();
    leavePort?.();
  };
}

/** Plays the selected beats over and over while the loop is on. */
export function followLoop(): () => void {
  const update = () => {
    const { sequencePort } = windowStore.getState();
    const { isLoopEnabled } = playbackStore.getState();
    sequencePort?.setRange(isLoopEnabled ? rangeOf(scoreStore.getState().selection) : null);
  };
  const ends = [
    observe(windowStore, ({ sequencePort }) => sequencePort, update),
    observe(playbackStore, ({ isLoopEnabled }) => isLoopEnabled, update),
    observe(scoreStore, ({ selection }) => selection, update),
  ];
  return () => {
    for (const end of ends) end();
  };
}

function rangeOf(selection: Selection): Parameters<SequencePort["setRange"]>[0] {
  if (isCollapsed(selection)) return null;
  const { trackIndex, voiceIndex, ...range } = normalizeRange(selection);
  return {
    start: { trackIndex, voiceIndex, barIndex: range.startBarIndex, beatIndex: range.startBeatIndex },
    end: { trackIndex, voiceIndex, barIndex: range.endBarIndex, beatIndex: range.endBeatIndex },
  };
}
