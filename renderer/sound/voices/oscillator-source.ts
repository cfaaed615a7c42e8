import { clamp } from "@quavrelle/model";
import { connectInLine, cut, QUANTUM } from "../nodes.ts";
import type { Destination } from "../rack/channel-strips.ts";
import { type ChannelVoices, createChannelVoices, soonest } from "./node-voices.ts";
import { type InstrumentRecipe, isHeld, normalizedPartialGains } from "./recipes.ts";
import {
  midiKeyToFrequency,
  SILENT_VOICE,
  STACCATO_RELEASE_SECONDS,
  type VoiceHandle,
  type VoiceSource,
  type VoiceStartRequest,
} from "./voice-source.ts";

/** Plays notes by recipes. */
export interface InstrumentVoiceSource extends Omit<ChannelVoices, "play"> {
  start(request: VoiceStartRequest, recipe: InstrumentRecipe): VoiceHandle;
}

const MIN_TAIL_SECONDS = 0.4;

export function createInstrumentVoiceSource(
  context: BaseAudioContext,
  destinationOf: Destination,
): InstrumentVoiceSource {
  const voices = createChannelVoices(context, destinationOf);
  /** Partials beyond it are left out: they would come back as other pitches. */
  const ceiling = 0.95 * (context.sampleRate / 2);
  const waveOf = createWaves(context);

  return {
    ...voices,
    start({ atTime, midiKey, articulation, channel, ...request }, recipe) {
      const startAt = soonest(context, atTime);
      const frequency = midiKeyToFrequency(midiKey);
      const velocity = clamp(request.velocity, 0, 1);
      const partials = createPartials(context, recipe, frequency, ceiling, waveOf);
      if (partials.length === 0) return SILENT_VOICE;

      const gains = partials.map(({ gain }) => gain);
      const filter = createFilter(context, recipe, startAt, frequency, velocity, ceiling);
      const level = createLevel(context, recipe, startAt, velocity, frequency);
      const body = createBody(context, recipe, frequency);
      connectInLine(...gains, filter, ...body, level);
      const vibrato = createVibrato(context, recipe, startAt);
      for (const { oscillator } of partials) vibrato?.depth.connect(oscillator.detune);

      const releaseTimeConstant = articulation?.staccato
        ? STACCATO_RELEASE_SECONDS
        : recipe.amplitude.releaseTimeConstant;
      return voices.play(channel, {
        startAt,
        players: [...partials.map(({ oscillator }) => oscillator), ...(vibrato ? [vibrato.oscillator] : [])],
        pitches: partials.map(({ oscillator, cents }) => ({ detune: oscillator.detune, cents })),
        nodes: [...gains, ...(vibrato ? [vibrato.depth] : []), filter, ...body, level],
        releaseTimeConstant,
        tailSeconds: Math.max(MIN_TAIL_SECONDS, 5 * releaseTimeConstant),
        isHeld: isHeld(recipe),
      });
    },
  };
}

/**
 * The gain of each partial is to take in the partials before it as well. So they add up one by one, in the same order
 * every time: see `createRounding`.
 */
function createPartials(
  context: BaseAudioContext,
  recipe: InstrumentRecipe,
  fundamental: number,
  ceiling: number,
  waveOf: (type: Wave) => OscillatorOptions,
) {
  const gains = normalizedPartialGains(recipe);
  const heard = recipe.partials
    .map((partial, index) => ({ ...partial, level: gains[index]! }))
    .filter(({ ratio }) => fundamental * ratio <= ceiling);
  return heard.map(({ ratio, type, level, detuneCents: cents = 0 }, index) => {
    const frequency = fundamental * ratio;
    const oscillator = new OscillatorNode(context, { ...waveOf(type), frequency, detune: cents });
    const gain = new GainNode(context, { gain: level / (heard[index + 1]?.level ?? 1) });
    oscillator.connect(gain);
    return { oscillator, gain, cents };
  });
}

type Wave = InstrumentRecipe["partials"][number]["type"];

/** Gives each wave as an oscillator takes it. Those made of harmonics are made once. */
function createWaves(context: BaseAudioContext): (type: Wave) => OscillatorOptions {
  const made = new Map<Wave, OscillatorOptions>();
  return (type) => {
    if (typeof type === "string") return { type };
    const wave = made.get(type) ?? { periodicWave: new PeriodicWave(context, { imag: [0, ...type] }) };
    made.set(type, wave);
    return wave;
  };
}

const MIDDLE_C_HZ = 262;
const LOWEST_CUTOFF_HZ = 20;

function createFilter(
  context: BaseAudioContext,
  { filter, lowestHz = 0 }: InstrumentRecipe,
  startAt: number,
  fundamental: number,
  velocity: number,
  ceiling: number,
): BiquadFilterNode {
  const within = (frequency: number) => clamp(frequency, LOWEST_CUTOFF_HZ, ceiling);
  // Without their first partial, strings would buzz: they are the darker, the more of it is missing.
  const dark = fundamental < lowestHz ? fundamental / lowestHz : 1;
  const brightness = dark * (0.55 + 0.45 * velocity);
  const cutoff = within((filter.frequency + fundamental * filter.keyTracking) * brightness);
  const first = within(cutoff * filter.attackRatio);
  const node = new BiquadFilterNode(context, { type: "lowpass", Q: filter.q, frequency: first });
  // A filter that moves with every sample costs as much as all else in a voice.
  node.frequency.automationRate = "k-rate";
  const openAt = startAt + filter.attackSeconds;
  // The decay begins from what the filter was when the platform last looked, once in a quantum. Without a rest of one,
  // some notes would be brighter than others.
  const decayAt = openAt + (1.1 * QUANTUM) / context.sampleRate;
  node.frequency
    .setValueAtTime(first, startAt)
    .linearRampToValueAtTime(cutoff, openAt)
    .setTargetAtTime(within(cutoff * filter.decayRatio), decayAt, filter.decayTimeConstant);
  return node;
}

/** What the instrument makes of its low notes; high ones pass it as they are. */
const createBody = (
  context: BaseAudioContext,
  { lowestHz = 0 }: InstrumentRecipe,
  fundamental: number,
): readonly AudioNode[] => (fundamental < 2 * lowestHz ? [cut(context, "highpass", lowestHz)] : []);

function createLevel(
  context: BaseAudioContext,
  { amplitude, outputGain }: InstrumentRecipe,
  startAt: number,
  velocity: number,
  fundamental: number,
): GainNode {
  const peak = velocity * outputGain;
  const node = new GainNode(context, { gain: 0 });
  const peakAt = startAt + amplitude.attackSeconds;
  const haste = Math.max(0.5, (fundamental / MIDDLE_C_HZ) ** (amplitude.decayTracking ?? 0));
  node.gain
    .setValueAtTime(0, startAt)
    .linearRampToValueAtTime(peak, peakAt)
    .setTargetAtTime(peak * amplitude.sustainRatio, peakAt, amplitude.decayTimeConstant / haste);
  return node;
}

const VIBRATO_RISE_SECONDS = 0.25;

/** Sets in a while after the note, as players do. */
function createVibrato(context: BaseAudioContext, { vibrato }: InstrumentRecipe, startAt: number) {
  if (!vibrato) return null;
  const oscillator = new OscillatorNode(context, { frequency: vibrato.rateHz });
  const depth = new GainNode(context, { gain: 0 });
  const onsetAt = startAt + vibrato.onsetSeconds;
  depth.gain
    .setValueAtTime(0, startAt)
    .setValueAtTime(0, onsetAt)
    .linearRampToValueAtTime(vibrato.depthCents, onsetAt + VIBRATO_RISE_SECONDS);
  oscillator.connect(depth);
  return { oscillator, depth };
}

/** As loud as the plucked strings that it stands in for. */
const LEVEL = 0.4;
const CUTOFF_HZ = 2600;
const ATTACK_SECONDS = 0.003;
const SUSTAIN = 0.35;
const DECAY_TIME_CONSTANT = 0.18;
const RELEASE_TIME_CONSTANT = 0.04;
const TAIL_SECONDS = 0.4;

/** A filtered sawtooth for each note: needs no string kernel. */
export function createSubtractiveVoiceSource(
  context: BaseAudioContext,
  destinationOf: Destination,
): VoiceSource {
  const voices = createChannelVoices(context, destinationOf);
  return {
    ...voices,
    type: "subtractive",
    start({ atTime, midiKey, velocity, channel }) {
      const startAt = soonest(context, atTime);
      const peak = LEVEL * Math.max(0.01, velocity);
      const saw = new OscillatorNode(context, { type: "sawtooth", frequency: midiKeyToFrequency(midiKey) });
      const filter = new BiquadFilterNode(context, { type: "lowpass", frequency: CUTOFF_HZ });
      const level = new GainNode(context, { gain: 0 });
      level.gain
        .setValueAtTime(0, startAt)
        .linearRampToValueAtTime(peak, startAt + ATTACK_SECONDS)
        .setTargetAtTime(peak * SUSTAIN, startAt + ATTACK_SECONDS, DECAY_TIME_CONSTANT);
      saw.connect(filter).connect(level);
      return voices.play(channel, {
        startAt,
        players: [saw],
        pitches: [{ detune: saw.detune, cents: 0 }],
        nodes: [filter, level],
        releaseTimeConstant: RELEASE_TIME_CONSTANT,
        tailSeconds: TAIL_SECONDS,
      });
    },
  };
}
