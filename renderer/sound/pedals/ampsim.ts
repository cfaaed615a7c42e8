import { connectInLine, cut, delayOf, gain, shaper } from "../nodes.ts";
import { makeSoftClipCurve, softClip } from "./drives.ts";
import { definePedal, knob, type PedalIdentity, type PedalModule } from "./pedal-module.ts";

type AmpModel = PedalIdentity<"ampsim">["model"];

/** What tells one amplifier from another. */
interface AmpVoicing {
  readonly color: 2 | 4 | 7 | 8 | 9;
  /** How many saturating stages follow each other. */
  readonly stages: number;
  /** What one step of the gain knob drives the first stage with. */
  readonly driveScale: number;
  readonly defaultGain: number;
  /** Tightens the lows before they saturate. */
  readonly preHighpassHz?: number;
  readonly toneStack: {
    readonly bassHz: number;
    readonly midHz: number;
    readonly midQ: number;
    readonly trebleHz: number;
    readonly presenceHz: number;
  };
  /** Makes it as loud as the others in the mix; 1 without it. */
  readonly level?: number;
  /** Whether what leaves it is clipped wherever its gain stands. */
  readonly isClipping?: boolean;
  /** The colour that no knob changes. */
  readonly voicingEq?: readonly Filter[];
}

interface Filter {
  readonly type: "lowshelf" | "peaking" | "highshelf";
  readonly frequency: number;
  /** Decibels. */
  readonly gain: number;
  readonly Q?: number;
}

/** Undoes the slope of the soft clipper, so that quiet notes pass a stage at their own level. */
const BETWEEN_STAGES = 0.4;

/** A wave that comes in clipped distorts by itself: from this gain on, the amplifier is pushed as well. */
const CLIPPED_PUSHED_FROM = 14;

/** Between a single note and a full chord: the one gets a little louder, the other a little softer. */
const USUAL_NOTE = 0.125;

/** How high a usual note stands behind the stages. */
const saturated = (drive: number, stages: number): number =>
  Array.from({ length: stages }).reduce<number>(
    (height) => softClip(height) * BETWEEN_STAGES,
    USUAL_NOTE * drive,
  );

const buildParamSpec = ({ defaultGain }: AmpVoicing) => [
  knob("gain", [1, 25, defaultGain], { curve: "log" }),
  knob("bass", [-12, 12, 0], { unit: "dB" }),
  knob("mid", [-12, 12, 0], { unit: "dB" }),
  knob("treble", [-12, 12, 0], { unit: "dB" }),
  knob("presence", [0, 12, 3], { unit: "dB" }),
  knob("master", [0, 1.5, 0.7]),
];

/** Stages of soft saturation, then the voicing, the tone knobs and the master volume. */
const createAmpsimModule = (model: AmpModel, voicing: AmpVoicing): PedalModule =>
  definePedal({
    category: "ampsim",
    model,
    color: voicing.color,
    clipping: () => (voicing.isClipping ? 1 : 0),
    paramSpec: buildParamSpec(voicing),
    build(context, wetInput, wetOutput) {
      const {
        stages,
        driveScale,
        defaultGain,
        preHighpassHz,
        toneStack,
        voicingEq = [],
        level = 1,
      } = voicing;
      const filter = (options: BiquadFilterOptions) => new BiquadFilterNode(context, options);
      const preGain = gain(context);
      const postGain = gain(context);
      const bassShelf = filter({ type: "lowshelf", frequency: toneStack.bassHz });
      const midBell = filter({ type: "peaking", frequency: toneStack.midHz, Q: toneStack.midQ });
      const trebleShelf = filter({ type: "highshelf", frequency: toneStack.trebleHz });
      const presenceShelf = filter({ type: "highshelf", frequency: toneStack.presenceHz });
      const masterGain = gain(context);
      const saturation = Array.from({ length: stages }, (_, stage) => [
        ...(stage > 0 ? [gain(context, BETWEEN_STAGES)] : []),
        shaper(context, makeSoftClipCurve()),
      ]).flat();
      connectInLine(
        wetInput,
        ...(preHighpassHz === undefined ? [] : [cut(context, "highpass", preHighpassHz)]),
        preGain,
        ...saturation,
        postGain,
        ...voicingEq.map(filter),
        bassShelf,
        midBell,
        trebleShelf,
        presenceShelf,
        masterGain,
        wetOutput,
      );
      return {
        delay: delayOf(context, saturation),
        set(params, turn, clipped) {
          // Up to here a plucked note stays clean. Beyond it, the amplifier is pushed until it distorts.
          const pushedFrom = defaultGain ** (1 - clipped) * CLIPPED_PUSHED_FROM ** clipped;
          const drive = Math.min(params.gain, pushedFrom) * driveScale;
          const pushed = drive * Math.max(1, params.gain / pushedFrom) ** 2;
          turn(preGain.gain, pushed);
          // What is quiet enough to stay clean leaves at its own level. Of a pushed amplifier a usual note comes as loud as
          // before, and a clipped wave, which can't get any higher in there, anyway.
          const lift = (saturated(pushed, stages) / saturated(drive, stages)) ** (1 - clipped);
          turn(postGain.gain, BETWEEN_STAGES / drive / lift);
          turn(bassShelf.gain, params.bass);
          turn(midBell.gain, params.mid);
          turn(trebleShelf.gain, params.treble);
          turn(presenceShelf.gain, params.presence);
          turn(masterGain.gain, params.master * level);
        },
      };
    },
  });

const VOICINGS: Readonly<Record<AmpModel, AmpVoicing>> = {
  standard: {
    color: 8,
    stages: 3,
    driveScale: 0.06,
    defaultGain: 5,
    toneStack: { bassHz: 100, midHz: 650, midQ: 0.8, trebleHz: 2800, presenceHz: 4500 },
  },
  brit: {
    color: 4,
    stages: 3,
    driveScale: 0.085,
    defaultGain: 6,
    preHighpassHz: 95,
    toneStack: { bassHz: 110, midHz: 800, midQ: 0.7, trebleHz: 3200, presenceHz: 5200 },
    voicingEq: [
      { type: "peaking", frequency: 900, Q: 1, gain: 2.5 },
      { type: "highshelf", frequency: 5500, gain: 1.5 },
    ],
  },
  us: {
    color: 9,
    stages: 2,
    driveScale: 0.04,
    defaultGain: 3,
    toneStack: { bassHz: 80, midHz: 500, midQ: 0.9, trebleHz: 3400, presenceHz: 4800 },
    voicingEq: [
      { type: "peaking", frequency: 500, Q: 0.8, gain: -2.5 },
      { type: "lowshelf", frequency: 90, gain: 1.5 },
      { type: "highshelf", frequency: 3800, gain: 1.5 },
    ],
  },
  higain: {
    color: 7,
    stages: 4,
    driveScale: 0.13,
    defaultGain: 10,
    preHighpassHz: 130,
    level: 3.2,
    isClipping: true,
    toneStack: { bassHz: 90, midHz: 700, midQ: 1, trebleHz: 3000, presenceHz: 5000 },
    voicingEq: [
      { type: "peaking", frequency: 550, Q: 0.9, gain: -3 },
      { type: "peaking", frequency: 2400, Q: 1.2, gain: 2 },
    ],
  },
  bass: {
    color: 2,
    stages: 2,
    driveScale: 0.035,
    defaultGain: 3,
    level: 1.25,
    toneStack: { bassHz: 60, midHz: 400, midQ: 0.8, trebleHz: 2200, presenceHz: 3000 },
    voicingEq: [
      { type: "lowshelf", frequency: 100, gain: 2 },
      { type: "peaking", frequency: 800, Q: 0.9, gain: -1.5 },
      { type: "highshelf", frequency: 5000, gain: -3 },
    ],
  },
};

export const amplifiers = Object.fromEntries(
  Object.entries(VOICINGS).map(([model, voicing]) => [model, createAmpsimModule(model as AmpModel, voicing)]),
) as Readonly<Record<AmpModel, PedalModule>>;
