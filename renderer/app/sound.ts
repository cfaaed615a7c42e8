import { isCollapsed, normalizeRange, type Selection } from "@quavrelle/model";
import type { SequenceVisual } from "@quavrelle/view";
import {
  acquireAudioInput,
  audioInputStore,
  followAudioInputDevices,
  isVideoRenderEnabled,
  releaseAudioInput,
  setAudioInputSink,
  videoInputLevel,
  videoOutputLevel,
} from "../audio-input/index.ts";
import { scoreStore } from "../editing/index.ts";
import { songOnItsWay } from "../files/index.ts";
import {
  closeEngine,
  followSong,
  getEngine,
  type PedalboardEngine,
  pedalboardStore,
} from "../sound/index.ts";
import {
  detailOf,
  drumHitStore,
  type End,
  fretboardSoundingStore,
  getTranslator,
  type LatencyInfo,
  observe,
  pianoKeyStore,
  playbackStore,
  type SequencePort,
  showError,
  whenSettingsHydrated,
  windowStore,
  withdrawError,
} from "../state/index.ts";

/** On the page's clock: the sound is being built, and music waits for it. Not for ever, as it may never come. */
let soundExpectedUntil = 0;
const LONGEST_START_MS = 10_000;

/** Starts the audio engine once the settings are known, and lets it follow the song. */
export function playSound(): () => void {
  soundExpectedUntil = performance.now() + LONGEST_START_MS;
  const engine = getEngine();
  const ends: (() => void)[] = [];
  let isOver = false;
  const start = async () => {
    await whenSettingsHydrated();
    await windowAtRest();
    if (isOver) return;
    soundExpectedUntil = performance.now() + LONGEST_START_MS;
    engine.setAudioBufferMode(pedalboardStore.getState().audioBufferMode);
    engine.setKernelFaultListener((kernelFault) => windowStore.setState({ kernelFault }));
    engine.setOverloadListener((isSoundOverloaded) => windowStore.setState({ isSoundOverloaded }));
    ends.push(...followSong(engine), readMeters(engine), explainSilence(engine));
    await engine.enable();
  };
  start()
    .catch((error) => {
      if (!isOver) console.error("[pedalboard] failed to enable the output engine:", error);
    })
    .finally(() => {
      soundExpectedUntil = 0;
    });
  return () => {
    isOver = true;
    for (const end of ends) end();
    closeEngine();
  };
}

/** The window is drawn first, with the song that it was opened for: building the sound takes as long as that. */
async function windowAtRest(): Promise<void> {
  await pageAtRest();
  await songOnItsWay();
  await contentShown();
  await pageAtRest();
}

/** Settles when the page has drawn what is on it and has nothing else to do. A hidden page draws nothing. */
const pageAtRest = () =>
  new Promise<unknown>((resolve) => {
    requestAnimationFrame(() => requestIdleCallback(resolve));
    setTimeout(resolve, 1000);
  });

/** Settles when the open document has its score, or the start screen what stands on it. */
const contentShown = () =>
  new Promise<void>((resolve) => {
    const end = windowStore.subscribe(look);
    function look() {
      const { isStartScreen, isStartScreenReady, scoreView } = windowStore.getState();
      if (isStartScreen ? !isStartScreenReady : !scoreView) return;
      end();
      resolve();
    }
    look();
  });

/** Tells the user who plays the song that there is no device to hear it from. */
function explainSilence(engine: PedalboardEngine): End {
  const reason = () => getTranslator().t("app.error.noSoundDevice");
  let isMissing = false;
  const explain = () => {
    if (isMissing && playbackStore.getState().isPlaying) showError(reason());
  };
  engine.setDeviceListener((isMissingNow) => {
    if (isMissingNow === isMissing) return;
    isMissing = isMissingNow;
    if (!isMissing) withdrawError(reason());
    explain();
  });
  return observe(playbackStore, ({ isPlaying }) => isPlaying, explain);
}

const METER_INTERVAL_MS = 100;

/** Keeps the levels, and the latency of the track in hand, as the engine says. */
function readMeters(engine: PedalboardEngine): () => void {
  const read = () => {
    const level = videoOutputLevel() ?? engine.currentLevel();
    if (level !== pedalboardStore.getState().outputLevel) pedalboardStore.setOutputLevel(level);
    const inputLevel = videoInputLevel() ?? engine.currentInputLevel();
    if (inputLevel !== audioInputStore.getState().inputLevel) audioInputStore.setInputLevel(inputLevel);
    const latency = engine.latencyInfo(scoreStore.getState().selection.focus.trackIndex);
    if (!isSameLatency(latency, windowStore.getState().latency)) windowStore.setState({ latency });
  };
  const timer = setInterval(read, METER_INTERVAL_MS);
  return () => clearInterval(timer);
}

/** To the millisecond: the platform's figures are never quite still. */
function isSameLatency(a: LatencyInfo | null, b: LatencyInfo | null): boolean {
  const rounded = (info: LatencyInfo | null) =>
    info && Math.round((info.baseLatency + info.outputLatency + info.engineLatency) * 1000);
  return rounded(a) === rounded(b);
}

/** Makes the open document playable, with the cursor of the score that is on show. */
export function playScore(): readonly End[] {
  let detach: End | undefined;
  const follow = (visual: SequenceVisual | undefined) => {
    detach?.();
    detach = visual && attach(visual);
  };
  return [
    observe(
      windowStore,
      ({ isStartScreen, scoreView }) => (isStartScreen ? undefined : scoreView?.visual),
      follow,
    ),
    () => detach?.(),
  ];
}

/** The player comes with the first document, not with the window. */
function attach(visual: SequenceVisual): () => void {
  let isOver = false;
  let detach = () => {};
  const start = async () => {
    const [{ attachSequenceBridge }, { createSequenceSoundingFeed }] = await Promise.all([
      import("../sound/player/sequence-bridge.ts"),
      import("../sound/player/sounding.ts"),
    ]);
    if (isOver) return;
    const bridge = attachSequenceBridge({
      getSong: () => scoreStore.getState().model,
      getEngine: soundingEngine,
      isEngineExpected: () => !isVideoRenderEnabled() && performance.now() < soundExpectedUntil,
      isCountInEnabled: () => playbackStore.getState().isCountInOn,
      isMetronomeEnabled: () => playbackStore.getState().isMetronomeOn,
      visual,
      soundingFeed: createSequenceSoundingFeed(),
      onFailure: (error) => {
        console.error("[sequence] the song can't be played:", error);
        showError(detailOf(error));
      },
    });
    const leaveDocuments = observe(
      scoreStore,
      ({ documentInstance }) => documentInstance,
      () => {
        requestIdleCallback(bridge.prepare);
      },
    );
    detach = () => {
      leaveDocuments();
      bridge.detach();
    };
    windowStore.setState({ sequencePort: bridge.port });
  };
  start().catch((error) => console.error("[sequence] could not attach the sequence bridge:", error));
  return () => {
    isOver = true;
    detach();
    windowStore.setState({ sequencePort: null });
  };
}

/** Null while the audio device is not there, and while a script renders a video. */
function soundingEngine() {
  const engine = getEngine();
  return !isVideoRenderEnabled() && engine.isReady ? engine : null;
}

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
    leavePort?.();
    leavePort = port?.onStateChange(show);
    if (port) show(port.isPlaying());
  };
  return [observe(windowStore, ({ sequencePort }) => sequencePort, follow), () => leavePort?.()];
}

/** Plays the selected beats over and over while the loop is on. */
export function followLoop(): readonly End[] {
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
  if (isCollapsed(selection)) return null;
  const { trackIndex, voiceIndex, ...range } = normalizeRange(selection);
  return {
    start: { trackIndex, voiceIndex, barIndex: range.startBarIndex, beatIndex: range.startBeatIndex },
    end: { trackIndex, voiceIndex, barIndex: range.endBarIndex, beatIndex: range.endBeatIndex },
  };
}

/** Leads the user's instrument into the audio engine, where it is analysed and, if asked for, heard. */
export function plugInstrumentIn(): readonly End[] {
  setAudioInputSink({
    attach: (stream, channel) => getEngine().attachInputStream(stream, channel),
    setChannel: (channel) => getEngine().setInputChannel(channel),
    detach: () => getEngine().detachInput(),
  });
  return [
    () => setAudioInputSink(null),
    observe(
      audioInputStore,
      ({ gain }) => gain,
      (gain) => getEngine().setInputGain(gain),
    ),
    ...followLiveInput(),
    observe(scoreStore, ({ selection }) => selection.focus.trackIndex, hearInput),
    followAudioInputDevices(),
  ];
}

/** Live input rests while no song is open: nothing on the start screen would tell of it. */
const isLiveInputHeard = (): boolean =>
  audioInputStore.getState().isLiveOn && !windowStore.getState().isStartScreen;

function followLiveInput(): readonly End[] {
  let isHeard = false;
  const follow = async () => {
    if (isLiveInputHeard() === isHeard) return;
    isHeard = !isHeard;
    hearInput();
    if (!isHeard) releaseAudioInput("live");
    else if (!(await acquireAudioInput("live")) && isHeard) audioInputStore.setLiveOn(false);
  };
  void follow();
  return [audioInputStore.subscribe(follow), windowStore.subscribe(follow)];
}

/** Through the pedals of the track at the cursor. */
function hearInput(): void {
  const liveTrack = isLiveInputHeard() ? scoreStore.getState().selection.focus.trackIndex : null;
  pedalboardStore.setState({ liveTrack });
}
