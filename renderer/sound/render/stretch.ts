import { leadingCount, setOrDelete } from "@quavrelle/model";
import type { ChannelMixerState } from "@quavrelle/sequence";
import { buildMasterSection } from "../engine/master-section.ts";
import type { StringKernel } from "../kernel/string-kernel.ts";
import { audioBuffer, continueAfter, letGo } from "../nodes.ts";
import type { PedalChain } from "../pedals/pedal-modules.ts";
import { ChannelStrips } from "../rack/channel-strips.ts";
import { PedalRack } from "../rack/pedal-rack.ts";
import type { TrackRoute } from "../rack/routes.ts";
import { generateBodyIr } from "../rack/transducer.ts";
import { createKarplusStrongVoiceSource } from "../voices/karplus-source.ts";
import { createInstrumentVoiceSource, createSubtractiveVoiceSource } from "../voices/oscillator-source.ts";
import { clockFrom, isPlucked, type TrackScore } from "./score.ts";

export type Samples = Float32Array<ArrayBuffer>;

/** The tracks of a song, and how they are heard. */
export interface Band {
  /** Of all tracks: which of them share their pedals also depends on the silent ones. */
  readonly scores: readonly TrackScore[];
  readonly parts: readonly Part[];
  readonly masterGain: number;
  /** What plucked strings go through where their track has no pedals. */
  readonly defaultChain: PedalChain;
  /** For strings that are plucked as a whole. */
  readonly kernel: StringKernel | null;
}

/** A track that is heard. */
interface Part {
  readonly track: number;
  readonly mixer: ChannelMixerState;
  readonly toneCutoffHz: number | null;
}

/** What a track plays from a frame of the song on, ready for its pedals and its place in the mix. The channels may still be made. */
export interface TrackSound {
  readonly track: number;
  readonly from: number;
  readonly channels: readonly Samples[] | Promise<readonly Samples[]>;
  readonly input: "string" | "percussion" | "instrument";
}

interface Stretch {
  /** As long as the stretch. */
  readonly context: OfflineAudioContext;
  /** The frame of the song at which the context begins. */
  readonly begin: number;
  /** Their samples are let go. */
  readonly sounds: readonly TrackSound[];
  /** Hears how many frames have been rendered since it heard of some. What it throws ends the rendering. */
  readonly onFrames: (frames: number) => void;
}

/** The nodes of a note are made at most so long before it sounds, as they cost time from then on. */
const STEP_SECONDS = 1;

/** Plays a stretch of a song through the same graph as playback, up to what goes out. */
export async function renderStretch(band: Band, stretch: Stretch): Promise<readonly Samples[]> {
  const { context, begin, onFrames } = stretch;
  const clock = clockFrom(begin);
  const master = buildMasterSection(context, band.masterGain, (kind, sampleRate) =>
    generateBodyIr({ kind, sampleRate }),
  );
  const rack = new PedalRack({ context, ...master, isForFile: true });
  rack.setDefaultChain(band.defaultChain);
  const changes = routeChanges(band, clock);
  const players = createPlayers(band, stretch, rack, clock);
  const routes = new Map<number, TrackRoute>();
  const followRoutes = async (time: number) => {
    const due = changes.splice(
      0,
      leadingCount(changes, ({ from }) => from <= time),
    );
    if (due.length === 0) return;
    for (const { track, route } of due) setOrDelete(routes, track, route ?? null);
    rack.setTrackRoutes(new Map(routes));
    for (const { track } of band.parts) {
      const since = due.findLast((change) => change.track === track)?.from ?? 0;
      continueAfter(context, Math.max(0, -since));
      if (!routes.has(track) && !isPlucked(band.scores[track]!)) continue;
      rack.wake(track);
      await listenToUser(onFrames);
    }
    players.mix();
  };

  const stopAfter = (time: number) => Math.min(time + STEP_SECONDS, changes[0]?.from ?? Infinity);
  // The last stop has to lie before the last quantum.
  const end = context.length / context.sampleRate - 0.01;
  const suspendAt = (time: number) => (time < end ? context.suspend(time) : null);
  let done = 0;
  try {
    await followRoutes(0);
    await players.playUntil(2 * STEP_SECONDS);
    let time = stopAfter(0);
    let stop = suspendAt(time);
    const rendering = context.startRendering();
    while (stop) {
      await Promise.race([stop, rendering]);
      const frames = Math.round(context.currentTime * context.sampleRate);
      onFrames(frames - done);
      done = frames;
      await followRoutes(time);
      await players.playUntil(time + 2 * STEP_SECONDS);
      time = stopAfter(time);
      stop = suspendAt(time);
      await context.resume();
    }
    const rendered = await rendering;
    onFrames(context.length - done);
    return [0, 1].map((channel) => rendered.getChannelData(channel));
  } finally {
    players.letGo();
    rack.dispose();
  }
}

/** Building a reverb takes a while: between two tracks the page answers, and the user may have cancelled. */
async function listenToUser(onFrames: Stretch["onFrames"]): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve));
  onFrames(0);
}

/** When the tracks change their pedals, in this order. */
const routeChanges = ({ scores }: Band, clock: (time: number) => number) =>
  scores
    .flatMap(({ routes }, track) => routes.map(({ from, route }) => ({ track, from: clock(from), route })))
    .sort((a, b) => a.from - b.from);

/** All that sounds in a stretch. */
function createPlayers(
  { scores, parts, kernel }: Band,
  { context, begin, sounds }: Stretch,
  rack: PedalRack,
  clock: (time: number) => number,
) {
  const intoStrings = (track: number) => rack.inputFor("string", track);
  const instruments = createInstrumentVoiceSource(context, (track) => rack.inputFor("instrument", track));
  const strings = kernel
    ? createKarplusStrongVoiceSource(context, intoStrings, kernel, (reason) => {
        throw new Error(reason);
      })
    : createSubtractiveVoiceSource(context, intoStrings);
  const inputs = ["string", "percussion", "instrument"] as const;
  const strips = inputs.map((input) => new ChannelStrips(context, (track) => rack.inputFor(input, track)));
  for (const { track, toneCutoffHz } of parts) {
    strings.setChannelTone?.(track, toneCutoffHz);
    instruments.setChannelTone(track, toneCutoffHz);
    // Strings from workers have it already.
    strips[inputs.indexOf("instrument")]!.setTone(track, toneCutoffHz);
  }
  const waitingSounds = sounds.toSorted((a, b) => a.from - b.from);
  const soundPlayers: AudioBufferSourceNode[] = [];
  const playSound = ({ track, from, input }: TrackSound, channels: readonly Samples[]) => {
    const player = new AudioBufferSourceNode(context, { buffer: audioBuffer(context, channels) });
    channels.forEach(letGo);
    player.connect(strips[inputs.indexOf(input)]!.destinationFor(track));
    player.start((from - begin) / context.sampleRate);
    player.addEventListener("ended", () => silence(player));
    soundPlayers.push(player);
  };

  const waiting = parts
    .flatMap(({ track }) => scores[track]!.notes)
    .filter(({ request }) => clock(request.atTime) >= 0)
    .sort((a, b) => a.request.atTime - b.request.atTime);
  return {
    /** Gives the tracks their places in the mix: before the pedals, where they share them. That changes with the routes. */
    mix() {
      for (const { track, mixer } of parts) {
        const left = rack.mix(track, mixer);
        for (const source of [instruments, strings, ...strips]) source.setMixer?.(track, left);
      }
    },
    /** Makes what begins before a time. To be called with later and later ones. */
    async playUntil(until: number) {
      const isDue = ({ from }: TrackSound) => from < begin + until * context.sampleRate;
      const due = waitingSounds.splice(0, leadingCount(waitingSounds, isDue));
      for (const sound of due) playSound(sound, await sound.channels);
      while (waiting[0] && clock(waiting[0].request.atTime) < until) {
        const { request, recipe, moves } = waiting.shift()!;
        const note = { ...request, atTime: clock(request.atTime) };
        const voice = recipe ? instruments.start(note, recipe) : strings.start(note);
        for (const move of moves) move(voice, clock);
      }
    },
    letGo: () => soundPlayers.forEach(silence),
  };
}

/** The player would keep its sound until it is collected. */
function silence(player: AudioBufferSourceNode): void {
  const { buffer } = player;
  if (!buffer) return;
  player.disconnect();
  player.buffer = null;
  for (let channel = 0; channel < buffer.numberOfChannels; channel += 1)
    letGo(buffer.getChannelData(channel));
}
