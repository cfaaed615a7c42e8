import {
  type EngineMessageBatch,
  type SequenceDocument,
  SequenceScheduler,
  sequenceDocument,
  trackProgramAssignments,
} from "@quavrelle/sequence";
import { PedalboardEngine, type PedalboardEngineOptions } from "./engine/pedalboard-engine.ts";
import { type OfflineRenderRequest, setEngineToSong } from "./song-sound.ts";
import { recipeOfProgram } from "./voices/recipes.ts";
import { encodeWav16 } from "./wav.ts";

let isRendering = false;

/** Whether a song is being rendered, whoever asked for it: a second one has to wait. */
export const isRenderingAudio = (): boolean => isRendering;

/**
 * The song as a WAV file; null when cancelled. Rejects when it can't sound as written, and while another
 * render runs.
 */
export async function renderAudioWav(
  request: OfflineRenderRequest,
  options: Pick<SongRenderOptions, "onProgress" | "isCancelled" | "engineOptions"> = {},
): Promise<Uint8Array<ArrayBuffer> | null> {
  if (isRendering) throw new Error("Another audio export is running.");
  isRendering = true;
  try {
    const rendered = await inRenderingFrame(({ OfflineAudioContext }) =>
      renderSongOffline(request, {
        ...options,
        createContext: (channels, length, sampleRate) =>
          new OfflineAudioContext(channels, length, sampleRate),
      }),
    );
    if (!rendered) return null;
    const { sampleRate, left, right, songSeconds, kernelFault } = rendered;
    if (kernelFault !== null) throw new Error(kernelFault);
    const channels = [left, right];
    const songEnd = Math.min(left.length, Math.round(songSeconds * sampleRate));
    const end = Math.max(songEnd, trailingSilenceEnd(channels, sampleRate));
    return encodeWav16(
      channels.map((channel) => channel.subarray(0, end)),
      sampleRate,
    );
  } finally {
    isRendering = false;
  }
}

/**
 * Lends a page of its own to what renders audio, and takes it away afterwards. A page keeps every audio context
 * that has loaded a worklet, with all that it has rendered: 100 MB for five minutes. Only its end frees them.
 */
async function inRenderingFrame<Result>(
  render: (page: typeof globalThis) => Promise<Result>,
): Promise<Result> {
  const frame = document.createElement("iframe");
  frame.hidden = true;
  document.body.append(frame);
  try {
    return await render(frame.contentWindow as unknown as typeof globalThis);
  } finally {
    frame.remove();
  }
}

/** How many frames to keep: until no channel is heard any more, and a moment longer. Silence keeps none. */
export function trailingSilenceEnd(
  channels: readonly Float32Array[],
  sampleRate: number,
  { floorDb = -60, holdSeconds = 0.5 } = {},
): number {
  const floor = 10 ** (floorDb / 20);
  const length = Math.max(0, ...channels.map((channel) => channel.length));
  const audibleEnd = Math.max(
    0,
    ...channels.map((channel) => channel.findLastIndex((sample) => Math.abs(sample) >= floor) + 1),
  );
  if (audibleEnd === 0) return 0;
  return Math.min(length, audibleEnd + Math.max(1, Math.round(holdSeconds * sampleRate)));
}

interface SongRenderOptions
  extends Pick<OfflineRenderOptions, "createContext" | "engineOptions" | "isCancelled" | "onProgress"> {
  readonly sampleRate?: number;
  /** How long the last notes may ring on. */
  readonly tailSeconds?: number;
}

interface RenderedAudio {
  readonly sampleRate: number;
  readonly left: Float32Array<ArrayBuffer>;
  readonly right: Float32Array<ArrayBuffer>;
  /** Without what rings on. */
  readonly songSeconds: number;
  /** Why strings or drums of the song are missing; null when all is there. */
  readonly kernelFault: string | null;
}

/** The whole song as playback sounds, without the metronome. Null when cancelled. */
async function renderSongOffline(
  request: OfflineRenderRequest,
  { sampleRate = 44_100, tailSeconds = 4, ...options }: SongRenderOptions,
): Promise<RenderedAudio | null> {
  const document = sequenceDocument(request.song);
  const { duration } = document;
  if (!(duration >= 0 && duration < Number.POSITIVE_INFINITY))
    throw new Error(`Invalid song duration: ${duration}`);

  let kernelFault: string | null = null;
  const scheduler = new SequenceScheduler(document, { lookaheadSeconds: LOOKAHEAD_SECONDS });
  scheduler.reset(0);
  const channels = await renderOffline({
    ...options,
    sampleRate,
    seconds: duration + tailSeconds,
    prepare(engine) {
      setEngineToSong(engine, () => request);
      engine.setKernelFaultListener((reason) => {
        kernelFault = reason;
      });
    },
    advance: (position, engineTime) =>
      position < duration || position === 0 ? scheduler.advance(position, engineTime, 1) : [],
  });
  if (!channels) return null;
  const [left, right] = channels;
  return {
    sampleRate,
    left,
    right,
    songSeconds: duration,
    kernelFault: needsKernel(document, request) ? kernelFault : null,
  };
}

/** Drums do, and notes on strings unless a synthesiser plays them. */
function needsKernel({ events }: SequenceDocument, { song, voiceType }: OfflineRenderRequest): boolean {
  const programs = trackProgramAssignments(song).map(({ program }) => program);
  const hasRecipe = (program: number | null | undefined) =>
    program != null && recipeOfProgram(program) !== null;
  return events.some((event) => {
    if (event.kind === "soundChange" && programs[event.trackIndex] !== null)
      programs[event.trackIndex] = event.midiProgram;
    if (event.kind === "drumHit") return true;
    return event.kind === "noteOn" && voiceType !== "subtractive" && !hasRecipe(programs[event.trackIndex]);
  });
}

interface OfflineRenderOptions {
  readonly seconds: number;
  readonly sampleRate: number;
  readonly createContext: (channels: number, length: number, sampleRate: number) => OfflineAudioContext;
  readonly engineOptions?: PedalboardEngineOptions | undefined;
  readonly prepare: (engine: PedalboardEngine) => void;
  /** Asked again and again, with a position that moves on; `engineTime` is the engine's clock there. */
  readonly advance: (position: number, engineTime: number) => readonly EngineMessageBatch[];
  readonly isCancelled?: (() => boolean) | undefined;
  /** 0 to 1. */
  readonly onProgress?: ((fraction: number) => void) | undefined;
}

type StereoSamples = readonly [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>];

/** Rendered and dropped: the compressors of a new engine need a third of a second to come to full level. */
const PRE_ROLL_SECONDS = 0.5;

const STEP_SECONDS = 0.05;
/** Pedals of another sound take up to 0.17 s until they are heard: its first note is to come through them. */
const LOOKAHEAD_SECONDS = 0.17 + STEP_SECONDS;
const STEPS_BETWEEN_RESTS = 20;

/**
 * Plays into memory instead of the speakers, as fast as the machine can. Null when it was cancelled: then the
 * context stands still, and whoever made it lets it go.
 */
export async function renderOffline({
  seconds,
  sampleRate,
  createContext,
  engineOptions,
  prepare,
  advance,
  isCancelled = () => false,
  onProgress,
}: OfflineRenderOptions): Promise<StereoSamples | null> {
  const total = PRE_ROLL_SECONDS + seconds;
  const context = createContext(2, Math.max(1, Math.round(total * sampleRate)), sampleRate);
  const engine = new PedalboardEngine({ ...engineOptions, createContext: () => context, autoResume: false });
  prepare(engine);
  await engine.enable();
  engine.prepare();

  const feed = (position: number) => {
    for (const { messages, atTime } of advance(position, position + PRE_ROLL_SECONDS))
      engine.handleMessages(messages, atTime);
    // Pedals of a changed sound would else be built at any moment, and no two files be equal.
    engine.prepare();
  };
  feed(0);

  const stopAt = (step: number) =>
    step * STEP_SECONDS < total - 0.001 ? context.suspend(step * STEP_SECONDS) : null;
  let stop = stopAt(1);
  const rendering = context.startRendering();
  for (let step = 1; stop; step++) {
    await Promise.race([stop, rendering]);
    if (isCancelled()) return null;
    const position = step * STEP_SECONDS - PRE_ROLL_SECONDS;
    if (position > 0) feed(position);
    if (step % STEPS_BETWEEN_RESTS === 0) engine.restWhenSilent();
    onProgress?.((step * STEP_SECONDS) / total);
    stop = stopAt(step + 1);
    await context.resume();
  }
  const rendered = await rendering;
  onProgress?.(1);
  const first = Math.round(PRE_ROLL_SECONDS * sampleRate);
  return [rendered.getChannelData(0).slice(first), rendered.getChannelData(1).slice(first)];
}
