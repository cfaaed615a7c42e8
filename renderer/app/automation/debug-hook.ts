import type { SongModel } from "@quavrelle/model";
import {
  advanceVideoInput,
  audioInputStore,
  enableVideoRender,
  setVideoInputSignal,
  setVideoOutputLevel,
  tunerStore,
  videoInputTickerCount,
} from "../../audio-input/index.ts";
import { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "../../boards/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { getEngine } from "../engine.ts";
import { windowStore } from "../window-store.ts";
import { soundReadouts } from "./sound-readouts.ts";

/** What scripts may ask of the window and tell it. Nothing in the window itself uses it. */
const debugHook = {
  ...soundReadouts,
  tunerReading: () => {
    const { reading } = tunerStore.getState();
    return reading && { midi: reading.midi, cents: reading.cents, hz: reading.hz };
  },
  tunerListening: () => tunerStore.getState().isListening,
  audioInputState: () => {
    const { status, error, isEnabled } = audioInputStore.getState();
    const { isListening, rms } = tunerStore.getState();
    const hasInputNode = getEngine().inputNode() !== null;
    const hasContext = getEngine().audioContext() !== null;
    return { status, error, isEnabled, listening: isListening, rms, hasInputNode, hasContext };
  },
  /** Shows the song as it is, without an undo step. */
  forceModelForTest: (model: SongModel) => scoreStore.setState({ model }),
  playbackClock: () => {
    const { sequencePort } = windowStore.getState();
    return sequencePort && { timeMs: sequencePort.position() * 1000, isPlaying: sequencePort.isPlaying() };
  },
  setPlaybackSpeed: (speed: number) => windowStore.getState().sequencePort?.setSpeed(speed),
  /** Where the system that holds the bar stands in the window; null when it isn't drawn. */
  systemRectForBar: (barIndex: number) =>
    windowStore.getState().geometryProbe?.systemRectForBar(barIndex) ?? null,
  /** How much the instrument views show. */
  soundingSnapshot: () => {
    const { soundingNotes, barNotes } = fretboardSoundingStore.getState();
    return {
      notes: soundingNotes.length,
      ghosts: barNotes.length,
      hits: drumHitStore.getState().hits.length,
      keys: pianoKeyStore.getState().keys.length,
    };
  },
  videoRender: {
    enable: enableVideoRender,
    setOutputLevel: setVideoOutputLevel,
    setInputSignal: setVideoInputSignal,
    advanceInput: advanceVideoInput,
    inputTickerCount: videoInputTickerCount,
  },
};

declare global {
  var __quavrelleDebug: typeof debugHook | undefined;
}

/** Puts the hook on the page's global object, where it stays. */
export function installDebugHook(): readonly [] {
  globalThis.__quavrelleDebug = debugHook;
  return [];
}
