/*
 * Builds a small graph for each note, a sawtooth through a low-pass into a gain, and hands it to
 * the shared channel voices, which start it, route it to its channel's strip and take it apart at
 * the end. The gain shapes the note and later fades it, so it has to stay last in the node list.
 */
import type { Destination } from "../rack/channel-strips.ts";
import { createChannelVoices } from "./channel-voices.ts";
import { soonest } from "./node-voice.ts";
import { midiKeyToFrequency } from "./pitch.ts";
import type { VoiceSource } from "./voice-source.ts";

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
      // Velocity 0 still gives a faint note: its peak is 0.4 × 0.01 = 0.004.
      const peak = LEVEL * Math.max(0.01, velocity);
      const saw = new OscillatorNode(context, { type: "sawtooth", frequency: midiKeyToFrequency(midiKey) });
      const filter = new BiquadFilterNode(context, { type: "lowpass", frequency: CUTOFF_HZ });
      const level = new GainNode(context, { gain: 0 });
      // At velocity 1 the level rises to 0.4 in 3 ms, then sinks toward 0.14.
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
