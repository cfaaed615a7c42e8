import {
  type SequenceDocument,
  sequenceDocument,
  toneCutoffHzFromKnob,
  toneKnobOf,
  trackMixerAssignments,
} from "@quavrelle/sequence";
import { buildOutputSection } from "../engine/master-section.ts";
import { fetchStringKernel } from "../engine/string-assets.ts";
import { instantiateThrumwellString } from "../kernel/string-kernel.ts";
import { audioBuffer, QUANTUM } from "../nodes.ts";
import type { OfflineRenderRequest } from "../song-sound.ts";
import {
  hasStringNotes,
  isKernelPlaying,
  isPlaying,
  PRE_ROLL_SECONDS,
  SAMPLE_RATE,
  scoreOf,
} from "./score.ts";
import { letGo, TrackSound } from "./track-sound.ts";
import { encodeWav16 } from "./wav.ts";

let isRendering = false;

/** Whether a song is being rendered, whoever asked for it: a second one has to wait. */
export const isRenderingAudio = (): boolean => isRendering;

interface RenderOptions {
  /** 0 to 1. */
  readonly onProgress?: (fraction: number) => void;
  readonly isCancelled?: () => boolean;
  readonly stringKernelBytes?: ArrayBuffer;
}

/**
 * The song as a WAV file; null when cancelled. Rejects when it can't sound as written, and while another
 * render runs.
 */
export async function renderAudioWav(
  request: OfflineRenderRequest,
  options: RenderOptions = {},
): Promise<Uint8Array<ArrayBuffer> | null> {
  if (isRendering) throw new Error("Another audio export is running.");
  isRendering = true;
  try {
    const document = sequenceDocument(request.song);
    const channels = await inRenderingFrame((page) => renderSong(document, request, page, options));
    const songEnd = Math.round(document.duration * SAMPLE_RATE);
    const end = Math.max(songEnd, trailingSilenceEnd(channels, SAMPLE_RATE));
    return encodeWav16(
      channels.map((channel) => channel.subarray(0, end)),
      SAMPLE_RATE,
    );
  } catch (error) {
    if (error instanceof Cancellation) return null;
    throw error;
  } finally {
    isRendering = false;
  }
}

class Cancellation extends Error {}

/**
 * Lends a page of its own to what renders audio, and takes it away afterwards: contexts that stand still when a render is
 * cancelled would stay for as long as their page.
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

type Samples = Float32Array<ArrayBuffer>;

/** How long the last notes may ring on. */
const TAIL_SECONDS = 4;
/** Frames that are rendered at a time: half a minute. */
const PIECE = 10_336 * QUANTUM;
/** After so many frames the limiter has forgotten what it heard. */
const LIMITER_MEMORY = 1024 * QUANTUM;

/**
 * The whole song as playback sounds, without the metronome. Every track is rendered in pieces, many side by side. They
 * are added up, and the sums go through the limiter, one after the other.
 */
async function renderSong(
  document: SequenceDocument,
  request: OfflineRenderRequest,
  page: typeof globalThis,
  { onProgress, isCancelled = () => false, stringKernelBytes }: RenderOptions,
): Promise<readonly Samples[]> {
  const { duration } = document;
  if (!(duration >= 0 && duration < Number.POSITIVE_INFINITY))
    throw new Error(`Invalid song duration: ${duration}`);
  const length = Math.round((PRE_ROLL_SECONDS + duration + TAIL_SECONDS) * SAMPLE_RATE);
  const createContext = (frames: number) => new page.OfflineAudioContext(2, frames, SAMPLE_RATE);
  const tracks = await tracksOf(document, request, createContext, stringKernelBytes);

  const starts = Array.from({ length: Math.ceil(length / PIECE) }, (_, index) => index * PIECE);
  const work = starts.flatMap((from) =>
    tracks.map((track) => Math.min(from + PIECE, length) - track.beginFor(from)),
  );
  const total = work.reduce((sum, frames) => sum + frames, length);
  let done = 0;
  const advance = (frames: number) => {
    if (isCancelled()) throw new Cancellation();
    done += frames;
    onProgress?.(Math.min(1, done / total));
  };

  const channels = [0, 1].map(() => new Float32Array(length));
  const takeTurns = createTurns(navigator.hardwareConcurrency);
  const sums = starts.map(async (from) => {
    const to = Math.min(from + PIECE, length);
    const sum = channels.map((samples) => samples.subarray(from, to));
    const add = async (track: TrackSound) => {
      const sound = await track.render(from, to, advance);
      for (const [channel, samples] of sum.entries()) {
        addTo(samples, sound[channel]!);
        letGo(sound[channel]!);
      }
    };
    await Promise.all(tracks.map((track) => takeTurns(() => add(track))));
    return sum;
  });
  const limitAll = async () => {
    let before: readonly Samples[] = [new Float32Array(), new Float32Array()];
    for (const piece of sums) {
      const sum = await piece;
      const heard = sum.map((samples, channel) => joined(before[channel]!, samples));
      const limited = await limit(heard, createContext(heard[0]!.length), request.masterGain);
      const begin = before[0]!.length;
      before = sum.map((samples) => samples.slice(-LIMITER_MEMORY));
      for (const [channel, samples] of sum.entries()) {
        samples.set(limited.getChannelData(channel).subarray(begin));
        letGo(limited.getChannelData(channel));
      }
      advance(sum[0]!.length);
    }
  };
  try {
    await Promise.all([limitAll(), ...sums]);
  } finally {
    for (const track of tracks) track.dispose();
  }
  return channels.map((samples) => samples.subarray(Math.round(PRE_ROLL_SECONDS * SAMPLE_RATE)));
}

/** The tracks that are heard, ready to be rendered. */
async function tracksOf(
  document: SequenceDocument,
  request: OfflineRenderRequest,
  createContext: (frames: number) => OfflineAudioContext,
  stringKernelBytes: ArrayBuffer | undefined,
): Promise<readonly TrackSound[]> {
  const { song, voiceType, mutedTracks, soloTracks, toneKnobs } = request;
  const score = await scoreOf(document, request, createContext(QUANTUM));
  const mixers = trackMixerAssignments(song, mutedTracks, soloTracks);
  const heard = mixers.filter(({ trackIndex, state }) => !state.muted && isPlaying(score[trackIndex]!));
  const needsPlucks =
    voiceType === "karplus" && heard.some(({ trackIndex }) => hasStringNotes(score[trackIndex]!));
  const needsKernel = needsPlucks || heard.some(({ trackIndex }) => isKernelPlaying(score[trackIndex]!));
  const wasmBytes = needsKernel ? (stringKernelBytes ?? (await fetchStringKernel())) : null;
  const kernel = wasmBytes && needsPlucks ? await instantiateThrumwellString(wasmBytes) : null;
  return heard.map(
    ({ trackIndex, state }) =>
      new TrackSound({
        track: trackIndex,
        score: score[trackIndex]!,
        mixer: state,
        toneCutoffHz: toneCutoffHzFromKnob(toneKnobOf(toneKnobs, trackIndex)),
        wasmBytes,
        kernel,
        createContext,
      }),
  );
}

/** Lets so many pieces of work run at a time. The others wait for their turn. */
function createTurns(count: number): <Result>(work: () => Promise<Result>) => Promise<Result> {
  const waiting: (() => void)[] = [];
  let free = count;
  return async (work) => {
    if (free > 0) free -= 1;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await work();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else free += 1;
    }
  };
}

function limit(
  channels: readonly Samples[],
  context: OfflineAudioContext,
  masterGain: number,
): Promise<AudioBuffer> {
  const player = new AudioBufferSourceNode(context, { buffer: audioBuffer(context, channels) });
  player.connect(buildOutputSection(context, masterGain).limiter);
  player.start();
  return context.startRendering();
}

function addTo(sum: Samples, samples: Float32Array): void {
  for (let frame = 0; frame < sum.length; frame += 1) sum[frame]! += samples[frame]!;
}

function joined(first: Samples, second: Samples): Samples {
  const both = new Float32Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
}
