/*
 * Turns a song into two channels of samples by driving the playback engine offline. The song
 * becomes a sequence document, whose scheduler is asked through `advance` for the events due as
 * rendering moves on, while `prepare` gives the engine the sounds, routes and mixer state of the
 * request. A fault reported on the way is held in a local variable and returned beside the samples
 * only when an event of the song depends on the kernel.
 */
import type { SongModel, SoundId } from "@quavrelle/model";
import {
  type SequenceDocument,
  SequenceScheduler,
  sequenceDocument,
  trackMixerAssignments,
  trackProgramAssignments,
} from "@quavrelle/sequence";
import {
  type OfflineRenderOptions,
  type PedalboardEngine,
  recipeOfProgram,
  renderOffline,
} from "../audio/index.ts";
import type { LivePedalboards, PedalChain, VoiceType } from "../contracts/index.ts";
import { trackInstrumentAssignments, trackRackRoutes } from "../pedalboard/index.ts";

/** A song, and how it is heard at the moment. */
export interface OfflineRenderRequest {
  readonly song: SongModel;
  readonly voiceType: VoiceType;
  readonly masterGain: number;
  readonly defaultChainFor: (sound: SoundId) => PedalChain;
  readonly livePedalboards: LivePedalboards;
  readonly mutedTracks: readonly number[];
  readonly soloTracks: readonly number[];
}

export interface SongRenderOptions
  extends Pick<OfflineRenderOptions, "createContext" | "engineOptions" | "isCancelled" | "onProgress"> {
  readonly sampleRate?: number;
  /** How long the last notes may ring on. */
  readonly tailSeconds?: number;
}

export interface RenderedAudio {
  readonly sampleRate: number;
  readonly left: Float32Array<ArrayBuffer>;
  readonly right: Float32Array<ArrayBuffer>;
  /** Without what rings on. */
  readonly songSeconds: number;
  /** Why strings or drums of the song are missing; null when all is there. */
  readonly kernelFault: string | null;
}

/** The whole song as playback sounds, without metronome, tone knobs and changes of sound. Null when cancelled. */
export async function renderSongOffline(
  request: OfflineRenderRequest,
  { sampleRate = 44_100, tailSeconds = 4, ...options }: SongRenderOptions,
): Promise<RenderedAudio | null> {
  const document = sequenceDocument(request.song);
  const { duration } = document;
  // Written as a negation so that NaN, for which both comparisons are false, is refused along with
  // negative and infinite lengths.
  if (!(duration >= 0 && duration < Number.POSITIVE_INFINITY))
    throw new Error(`Invalid song duration: ${duration}`);

  // Set by the listener below, where a later reason replaces an earlier one.
  let kernelFault: string | null = null;
  const scheduler = new SequenceScheduler(document);
  scheduler.reset(0);
  const channels = await renderOffline({
    ...options,
    sampleRate,
    seconds: duration + tailSeconds,
    prepare(engine) {
      setUp(engine, request);
      engine.setKernelFaultListener((reason) => {
        kernelFault = reason;
      });
    },
    // From the end of the song on nothing new is scheduled: a song of 10 seconds with a tail of 4
    // renders 14, but gets empty lists from 10 on. Position 0 is let through even when the
    // duration is 0, so that events at the very start of such a song are still fetched.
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
  // A track without a program, or without an entry in the list, counts as having no recipe, so its
  // notes need the kernel.
  const hasRecipe = (program: number | null | undefined) =>
    program != null && recipeOfProgram(program) !== null;
  return events.some(
    (event) =>
      event.kind === "drumHit" ||
      (event.kind === "noteOn" && voiceType !== "subtractive" && !hasRecipe(programs[event.trackIndex])),
  );
}

function setUp(engine: PedalboardEngine, request: OfflineRenderRequest): void {
  const { song, defaultChainFor, livePedalboards, mutedTracks, soloTracks } = request;
  engine.setVoiceType(request.voiceType);
  engine.setMasterGain(request.masterGain);
  engine.setTrackRoutes(trackRackRoutes(song, defaultChainFor, livePedalboards));
  for (const { trackIndex, profile } of trackInstrumentAssignments(song))
    engine.setChannelInstrument(trackIndex, profile);
  for (const { trackIndex, program } of trackProgramAssignments(song))
    engine.setChannelProgram(trackIndex, program);
  for (const { trackIndex, state } of trackMixerAssignments(song, mutedTracks, soloTracks))
    engine.setMixer(trackIndex, state);
}
