import { type ChannelMixerState, leadingCount } from "@quavrelle/sequence";
import { buildMixSection } from "../engine/master-section.ts";
import type { StringKernel } from "../kernel/string-kernel.ts";
import { audioBuffer, continueAfter } from "../nodes.ts";
import { ChannelStrips } from "../rack/channel-strips.ts";
import { PedalRack } from "../rack/pedal-rack.ts";
import { generateBodyIr } from "../rack/transducer.ts";
import { createKarplusStrongVoiceSource } from "../voices/karplus-source.ts";
import { createInstrumentVoiceSource, createSubtractiveVoiceSource } from "../voices/oscillator-source.ts";
import type { VoiceSource } from "../voices/voice-source.ts";
import { clockFrom, type TrackScore } from "./score.ts";

/** A track, and how it is heard. */
export interface Part {
  readonly track: number;
  readonly score: TrackScore;
  readonly mixer: ChannelMixerState;
  readonly toneCutoffHz: number | null;
  /** For strings that are plucked as a whole. */
  readonly kernel: StringKernel | null;
}

interface Stretch {
  /** As long as the stretch. */
  readonly context: OfflineAudioContext;
  /** The frame of the song at which the context begins. */
  readonly begin: number;
  /** What the kernel plays of the part in the meantime. */
  readonly kernelSound: readonly Float32Array<ArrayBuffer>[] | undefined;
  /** Hears how many frames have been rendered since it heard of some. What it throws ends the rendering. */
  readonly onFrames: (frames: number) => void;
}

/** The nodes of a note are made at most so long before it sounds, as they cost time from then on. */
const STEP_SECONDS = 1;

/** Plays a stretch of a part through its pedals to its place in the mix. */
export async function renderStretch(part: Part, stretch: Stretch): Promise<AudioBuffer> {
  const { context, begin, kernelSound, onFrames } = stretch;
  const clock = clockFrom(begin);
  const mix = buildMixSection(context, (kind, sampleRate) => generateBodyIr({ kind, sampleRate }));
  mix.mix.connect(context.destination);
  const rack = new PedalRack({ context, ...mix });
  const routes = part.score.routes.map(({ from, route }) => ({
    from: clock(from),
    // Nobody will switch the others on.
    route: route && { ...route, chain: route.chain.filter(({ bypass }) => !bypass) },
  }));
  const followRoutes = (time: number) => {
    const latest = routes
      .splice(
        0,
        leadingCount(routes, ({ from }) => from <= time),
      )
      .at(-1);
    if (latest) continueAfter(context, Math.max(0, -latest.from));
    if (latest) rack.setTrackRoutes(new Map(latest.route && [[part.track, latest.route]]));
    if (latest) takePlace();
    rack.prepare();
  };
  const sources: MixedSource[] = [];
  /** Behind the pedals where there are any, and otherwise before: that may change with them. */
  const takePlace = () => {
    const left = rack.mix(part.track, part.mixer);
    for (const source of sources) source.setMixer?.(part.track, left);
  };
  followRoutes(0);
  const player = kernelSound && playKernelSound(part, context, rack, sources, kernelSound);
  const playNotes = createNotePlayer(part, context, rack, sources, clock);
  takePlace();
  playNotes(2 * STEP_SECONDS);

  const stopAfter = (time: number) => Math.min(time + STEP_SECONDS, routes[0]?.from ?? Infinity);
  // The last stop has to lie before the last quantum.
  const end = context.length / context.sampleRate - 0.01;
  const suspendAt = (time: number) => (time < end ? context.suspend(time) : null);
  let time = stopAfter(0);
  let stop = suspendAt(time);
  const rendering = context.startRendering();
  let done = 0;
  while (stop) {
    await Promise.race([stop, rendering]);
    const frames = Math.round(context.currentTime * context.sampleRate);
    onFrames(frames - done);
    done = frames;
    followRoutes(time);
    playNotes(time + 2 * STEP_SECONDS);
    time = stopAfter(time);
    stop = suspendAt(time);
    await context.resume();
  }
  const rendered = await rendering;
  // The player would keep its sound until it is collected.
  if (player) player.buffer = null;
  onFrames(context.length - done);
  return rendered;
}

/** Mixes what the rack leaves to it. */
type MixedSource = Pick<VoiceSource, "setMixer">;

function playKernelSound(
  { track, score }: Part,
  context: OfflineAudioContext,
  rack: PedalRack,
  sources: MixedSource[],
  sound: readonly Float32Array<ArrayBuffer>[],
): AudioBufferSourceNode {
  const player = new AudioBufferSourceNode(context, { buffer: audioBuffer(context, sound) });
  const input = score.drums.length > 0 ? "percussion" : "string";
  const strips = new ChannelStrips(context, () => rack.inputFor(input, track));
  sources.push(strips);
  player.connect(strips.destinationFor(track));
  player.start();
  return player;
}

/** Gives what makes the notes that begin before a time. It has to be called with later and later ones. */
function createNotePlayer(
  { track, score, toneCutoffHz, kernel }: Part,
  context: OfflineAudioContext,
  rack: PedalRack,
  sources: MixedSource[],
  clock: (time: number) => number,
): (until: number) => void {
  if (score.notes.length === 0) return () => {};
  const instruments = createInstrumentVoiceSource(context, () => rack.inputFor("instrument", track));
  const strings = kernel
    ? createKarplusStrongVoiceSource(
        context,
        () => rack.inputFor("string", track),
        kernel,
        (reason) => {
          throw new Error(reason);
        },
      )
    : createSubtractiveVoiceSource(context, () => rack.inputFor("string", track));
  sources.push(instruments, strings);
  strings.setChannelTone?.(track, toneCutoffHz);

  const waiting = score.notes.filter(({ request }) => clock(request.atTime) >= 0);
  return (until) => {
    while (waiting[0] && clock(waiting[0].request.atTime) < until) {
      const { request, recipe, moves } = waiting.shift()!;
      const note = { ...request, atTime: clock(request.atTime) };
      const voice = recipe ? instruments.start(note, recipe) : strings.start(note);
      for (const move of moves) move(voice, clock);
    }
  };
}
