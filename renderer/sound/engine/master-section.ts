import { audioBuffer } from "../nodes.ts";
import type { BodyKind } from "../rack/transducer.ts";

/** The end of the audio graph. Everything that sounds arrives at the mix, or at a bus before it. */
export interface MasterSection {
  /** One channel each, for the rack to put in front of acoustic instruments. */
  readonly bodyIrs: Readonly<Record<BodyKind, AudioBuffer>>;
  /** For drums without pedals, and the metronome. */
  readonly drumBus: GainNode;
  /** For oscillator voices without pedals. */
  readonly instrumentBus: GainNode;
  /** Takes what the whole band adds up to; the limiter behind it is for peaks only. */
  readonly mix: GainNode;
  readonly masterGain: GainNode;
  /** Hears what goes out. */
  readonly analyser: AnalyserNode;
}

/** Gives the impulse response of an instrument's body. */
export type BodyIrFor = (kind: BodyKind, sampleRate: number) => Float32Array<ArrayBuffer>;

const ANALYSER_SIZE = 2048;

/** So much lower than it arrives, a band of five stays below the limiter nearly always. */
const MIX_GAIN = 0.5;

export function buildMasterSection(
  context: BaseAudioContext,
  masterGain: number,
  bodyIrFor: BodyIrFor,
): MasterSection {
  const bodyIr = (kind: BodyKind) => audioBuffer(context, [bodyIrFor(kind, context.sampleRate)]);
  const section: MasterSection = {
    bodyIrs: { steel: bodyIr("steel"), nylon: bodyIr("nylon"), bass: bodyIr("bass") },
    drumBus: new GainNode(context),
    instrumentBus: new GainNode(context),
    mix: new GainNode(context, { gain: MIX_GAIN }),
    masterGain: new GainNode(context, { gain: masterGain }),
    analyser: new AnalyserNode(context, { fftSize: ANALYSER_SIZE }),
  };
  section.drumBus.connect(section.mix);
  section.instrumentBus.connect(section.mix);
  section.mix
    .connect(
      new DynamicsCompressorNode(context, { threshold: -3, knee: 0, ratio: 20, attack: 0, release: 0.25 }),
    )
    .connect(new GainNode(context, { gain: 1 / SOFT_CLIP_SPAN }))
    .connect(new WaveShaperNode(context, { curve: softClipCurve() }))
    .connect(section.masterGain)
    .connect(section.analyser)
    .connect(context.destination);
  return section;
}

const POINTS = 4096;

/** The largest level that the curve bends; it comes in divided by this. */
const SOFT_CLIP_SPAN = 8;

/** Levels up to here pass unchanged. */
const KNEE = 0.7;

/** The curve of a wave shaper that bends loud peaks smoothly towards 1 instead of cutting them off. */
const softClipCurve = (): Float32Array<ArrayBuffer> =>
  Float32Array.from({ length: POINTS }, (_, point) => {
    const level = ((point / (POINTS - 1)) * 2 - 1) * SOFT_CLIP_SPAN;
    const height = Math.abs(level);
    const bent = height <= KNEE ? height : KNEE + (1 - KNEE) * Math.tanh((height - KNEE) / (1 - KNEE));
    return Math.sign(level) * bent;
  });
