import { QUANTUM } from "../nodes.ts";
import { memoryOf } from "../pedals/pedal-modules.ts";
import type { HeldNotes } from "./held-notes.ts";
import { KernelSound } from "./kernel-sound.ts";
import { isKernelPlaying, isPlucked, RELEASE_SECONDS, SAMPLE_RATE, type TrackScore } from "./score.ts";
import { type Band, renderStretch, type Samples, type TrackSound } from "./stretch.ts";

/** Until a new compressor has come to its level, a filter has forgotten how it began, and the limiter what it heard. */
export const SETTLE_SECONDS = 1.5;

export interface BandSoundOptions extends Band {
  /** The string kernel's; null when nothing needs it. */
  readonly wasmBytes: ArrayBuffer | null;
  /** They are no longer in the scores. */
  readonly heldNotes: readonly HeldNotes[];
}

interface RenderOptions {
  readonly createContext: (frames: number) => OfflineAudioContext;
  /** Hears of what is done. */
  readonly onFrames: (frames: number) => void;
}

/** A song as it goes out. It is rendered piece by piece. */
export class BandSound {
  readonly #options: BandSoundOptions;
  readonly #tracks: readonly SoundingTrack[];

  constructor(options: BandSoundOptions) {
    const { parts, scores, defaultChain, wasmBytes } = options;
    this.#options = options;
    this.#tracks = parts.map(({ track }) => {
      const score = scores[track]!;
      const usual = isPlucked(score) ? defaultChain : [];
      return {
        track,
        score,
        kernelSound: wasmBytes && isKernelPlaying(score) ? new KernelSound(wasmBytes, score) : null,
        memorySeconds: Math.max(...score.routes.map(({ route }) => memoryOf(route?.chain ?? usual))),
      };
    });
  }

  dispose(): void {
    for (const { kernelSound } of this.#tracks) kernelSound?.dispose();
    for (const held of this.#options.heldNotes) held.dispose();
  }

  /** Where a context has to begin, so that from a frame on it sounds as if it had played all the time. */
  beginFor(frame: number): number {
    return Math.min(frame, ...this.#tracks.map((track) => beginOf(track, frame)));
  }

  /** The samples between two frames. To be asked for one piece after the other. */
  async render(
    from: number,
    to: number,
    { createContext, onFrames }: RenderOptions,
  ): Promise<readonly Samples[]> {
    const begin = this.beginFor(from);
    const kernelSounds = this.#tracks.flatMap((track) => readKernel(track, from, to));
    const sounds = [...kernelSounds, ...this.#options.heldNotes.flatMap((held) => held.read(begin, to))];
    const context = createContext(to - begin);
    const rendered = await renderStretch(this.#options, { context, begin, sounds, onFrames });
    return rendered.map((samples) => samples.subarray(from - begin));
  }
}

interface SoundingTrack {
  readonly track: number;
  readonly score: TrackScore;
  readonly kernelSound: KernelSound | null;
  readonly memorySeconds: number;
}

/** Where the track has to begin for a frame: with all that its pedals still remember there, and the notes that were on. */
function beginOf({ score, memorySeconds }: SoundingTrack, frame: number): number {
  const since = frame / SAMPLE_RATE - memorySeconds - SETTLE_SECONDS;
  const first = score.notes.reduce(
    (earliest, { request, endsAt }) =>
      endsAt + RELEASE_SECONDS > since ? Math.min(earliest, request.atTime) : earliest,
    since,
  );
  return Math.max(0, Math.floor((first * SAMPLE_RATE) / QUANTUM) * QUANTUM);
}

/** Eight seconds: what has been played is freed soon. The memory of shorter ones would stay with the program. */
const KERNEL_STRETCH = 2756 * QUANTUM;

/** What the kernel plays of the track until a frame, and before another for as long as the track remembers. */
function readKernel(track: SoundingTrack, from: number, to: number): readonly TrackSound[] {
  const { kernelSound } = track;
  if (!kernelSound) return [];
  const begin = beginOf(track, from);
  const nextBegin = beginOf(track, to);
  const input = track.score.drums.length > 0 ? "percussion" : "string";
  return Array.from({ length: Math.ceil((to - begin) / KERNEL_STRETCH) }, (_, index) => {
    const start = begin + index * KERNEL_STRETCH;
    const end = Math.min(start + KERNEL_STRETCH, to);
    const channels = kernelSound.read({ from: start, to: end, keepFrom: Math.min(end, nextBegin) });
    // A failure reaches whoever waits for them, which may be later.
    channels.catch(() => {});
    return { track: track.track, from: start, channels, input };
  });
}
