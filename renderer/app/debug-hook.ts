import type { SongModel } from "@quavrelle/model";
import {
  advanceVideoInput,
  audioInputStore,
  enableVideoRender,
  setVideoInputSignal,
  setVideoOutputLevel,
  tunerStore,
  videoInputTickerCount,
} from "../audio-input/index.ts";
import { scoreStore } from "../editing/index.ts";
import { getEngine, type PedalChain } from "../sound/index.ts";
import { drumHitStore, fretboardSoundingStore, pianoKeyStore, windowStore } from "../state/index.ts";

const pedalsOf = (chain: PedalChain) => chain.map(({ type, model }) => ({ type, model }));

/** What the audio engine says of itself, as plain records. */
const soundReadouts = {
  pedalboardLevel: () => getEngine().currentLevel(),
  pedalboardSpectrum: () => {
    const { sampleRate, bins } = getEngine().currentSpectrum();
    return { sampleRate, bins: [...bins] };
  },
  pedalboardChain: () => pedalsOf(getEngine().currentChain()),
  pedalboardTrackRoutes: () =>
    Object.fromEntries(
      [...getEngine().currentTrackRoutes()].map(([track, { instrument, chain }]) => [
        track,
        { instrument, chain: pedalsOf(chain) },
      ]),
    ),
  pedalboardChannelTones: () => Object.fromEntries(getEngine().currentChannelTones()),
  pedalboardChannelInstruments: () => Object.fromEntries(getEngine().currentChannelInstruments()),
  stringKernelSource: () => getEngine().stringKernelStatus(),
  drumKernelSource: () => getEngine().drumKernelStatus(),
};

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
    windowStore.getState().scoreView?.systemRectForBar(barIndex) ?? null,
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
