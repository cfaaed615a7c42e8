import { type SequenceDocument, sequenceDocument, trackMixerAssignments } from "@quavrelle/sequence";
import { fetchStringKernel } from "../engine/string-assets.ts";
import { instantiateThrumwellString } from "../kernel/string-kernel.ts";
import { letGo, QUANTUM } from "../nodes.ts";
import { defaultChain, type OfflineRenderRequest, toneCutoffOf } from "../song-sound.ts";
import { packUpEngine } from "../window-engine.ts";
import { BandSound, type BandSoundOptions } from "./band-sound.ts";
import { HeldNotes } from "./held-notes.ts";
import {
  hasStringNotes,
  isKernelPlaying,
  isPlaying,
  PRE_ROLL_SECONDS,
  SAMPLE_RATE,
  scoreOf,
} from "./score.ts";
import { WavFile } from "./wav.ts";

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
  packUpEngine();
  try {
    const document = sequenceDocument(request.song);
    const file = await inRenderingFrame((page) => renderSong(document, request, page, options));
    const songEnd = Math.round(document.duration * SAMPLE_RATE);
    return file.end(Math.max(songEnd, file.soundEnd()));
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
  { body } = document,
): Promise<Result> {
  const frame = document.createElement("iframe");
  frame.hidden = true;
  body.append(frame);
  try {
    return await render(frame.contentWindow as unknown as typeof globalThis);
  } finally {
    frame.remove();
  }
}

/** How often somebody looks whether the user has cancelled. */
const LOOK_MS = 50;
/** How long the last notes may ring on. */
const TAIL_SECONDS = 4;
/** So many pieces are rendered side by side: each takes a processor, and 60 MB. */
const PIECES = 8;
/** The same for a song that is too long to be rendered at one go: its file takes room, too. */
const PIECES_OF_LONG_SONG = 4;
/** Each piece begins with some seconds from before that are not heard: short ones would cost more than they save. */
const SHORTEST_PIECE = 5168 * QUANTUM;
/** What is rendered has to find room in memory. */
const LONGEST_PIECE = 13_780 * QUANTUM;

interface Plan {
  /** All are equally long, and so done at the same time. */
  readonly pieces: readonly { readonly from: number; readonly to: number }[];
  readonly atOnce: number;
}

function planPieces(length: number): Plan {
  const atOnce = length > PIECES * LONGEST_PIECE ? PIECES_OF_LONG_SONG : PIECES;
  const count = atOnce * Math.ceil(length / (atOnce * LONGEST_PIECE));
  const piece = Math.max(SHORTEST_PIECE, Math.ceil(length / count / QUANTUM) * QUANTUM);
  const pieces = Array.from({ length: Math.ceil(length / piece) }, (_, index) => ({
    from: index * piece,
    to: Math.min((index + 1) * piece, length),
  }));
  return { pieces, atOnce };
}

const contextsOf = (page: typeof globalThis) => (frames: number) =>
  new page.OfflineAudioContext(2, frames, SAMPLE_RATE);

/** The whole song as playback sounds, without the metronome. Its pieces are rendered side by side. */
async function renderSong(
  document: SequenceDocument,
  request: OfflineRenderRequest,
  page: typeof globalThis,
  { onProgress, isCancelled = () => false, stringKernelBytes }: RenderOptions,
): Promise<WavFile> {
  const { duration } = document;
  if (!(duration >= 0 && duration < Number.POSITIVE_INFINITY))
    throw new Error(`Invalid song duration: ${duration}`);
  const preRoll = Math.round(PRE_ROLL_SECONDS * SAMPLE_RATE);
  const length = preRoll + Math.round((duration + TAIL_SECONDS) * SAMPLE_RATE);
  const file = new WavFile(length - preRoll, { channels: 2, sampleRate: SAMPLE_RATE });
  const players = bandOf(document, request, contextsOf(page), stringKernelBytes);
  const band = new BandSound(await untilCancelled(players, isCancelled));

  const { pieces, atOnce } = planPieces(length);
  const total = pieces.reduce((sum, { from, to }) => sum + to - band.beginFor(from), 0);
  let done = 0;
  const advance = (frames: number) => {
    if (isCancelled()) throw new Cancellation();
    done += frames;
    onProgress?.(Math.min(1, done / total));
  };
  const takeTurns = createTurns(Math.min(atOnce, navigator.hardwareConcurrency));
  const render = async ({ from, to }: (typeof pieces)[number]) => {
    // Its own page takes the piece's context away with all that it holds.
    const sound = await inRenderingFrame(
      (inner) => band.render(from, to, { createContext: contextsOf(inner), onFrames: advance }),
      page.document,
    );
    file.write(from - preRoll, sound);
    sound.forEach(letGo);
  };
  try {
    await untilCancelled(Promise.all(pieces.map((piece) => takeTurns(() => render(piece)))), isCancelled);
  } finally {
    band.dispose();
  }
  return file;
}

/** Waits for the work, or no longer than until the user cancels: a piece that waits for its strings hears nothing of it. */
function untilCancelled<Result>(work: Promise<Result>, isCancelled: () => boolean): Promise<Result> {
  const cancelled = Promise.withResolvers<never>();
  const look = setInterval(() => isCancelled() && cancelled.reject(new Cancellation()), LOOK_MS);
  return Promise.race([cancelled.promise, work]).finally(() => clearInterval(look));
}

/** The tracks that are heard, ready to be rendered. */
async function bandOf(
  document: SequenceDocument,
  request: OfflineRenderRequest,
  createContext: (frames: number) => OfflineAudioContext,
  stringKernelBytes: ArrayBuffer | undefined,
): Promise<BandSoundOptions> {
  const { song, voiceType, masterGain, mutedTracks, soloTracks, toneKnobs } = request;
  const scores = await scoreOf(document, request, createContext(QUANTUM));
  const parts = trackMixerAssignments(song, mutedTracks, soloTracks)
    .filter(({ trackIndex, state }) => !state.muted && isPlaying(scores[trackIndex]!))
    .map(({ trackIndex, state }) => ({
      track: trackIndex,
      mixer: state,
      toneCutoffHz: toneCutoffOf(song, toneKnobs, trackIndex),
    }));
  const needsPlucks = voiceType === "karplus" && parts.some(({ track }) => hasStringNotes(scores[track]!));
  const needsKernel = needsPlucks || parts.some(({ track }) => isKernelPlaying(scores[track]!));
  const wasmBytes = needsKernel ? (stringKernelBytes ?? (await fetchStringKernel())) : null;
  const kernel = wasmBytes && needsPlucks ? await instantiateThrumwellString(wasmBytes) : null;
  const held = await Promise.all(
    parts.map(({ track }) => HeldNotes.takenFrom(scores[track]!, track, createContext)),
  );
  const heldNotes = held.filter((notes) => notes !== null);
  return { scores, parts, masterGain, defaultChain: defaultChain(request), kernel, wasmBytes, heldNotes };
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
