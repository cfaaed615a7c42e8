import { hannMagnitudeSpectrum } from "../../sound/index.ts";

/**
 * How stiff a string sounds: partial n lies at n · f0 · √(1 + b n²). A thick string that is stopped high up has a
 * greater b than a thin one with the same pitch.
 */
export interface InharmonicityEstimate {
  /** 0 to 0.003. */
  readonly b: number;
  readonly f0: number;
  /** 0 to 1: how clearly the partials speak for this b and no other. */
  readonly confidence: number;
}

/** Less confident measurements say nothing about the string. */
const MIN_INHARMONICITY_CONFIDENCE = 0.05;

/** The measured inharmonicity, when it is certain enough to tell strings apart. */
export const usableInharmonicity = (estimate: InharmonicityEstimate | undefined): number | undefined =>
  estimate && estimate.confidence >= MIN_INHARMONICITY_CONFIDENCE ? estimate.b : undefined;

export const INHARMONICITY_FRAME = 4096;

const MAX_B = 0.003;
const MAX_PARTIAL = 26;
const MIN_PARTIALS = 6;
const MAX_PARTIAL_HZ = 8000;
/** A partial counts when it stands so many times above the noise. */
const ABOVE_NOISE = 4;

/** Each search is centred on what the one before found: cents and their step, reach in b and its number of steps. */
const SEARCHES = [
  { cents: 60, centsStep: 2, reach: 0.003, steps: 120 },
  { cents: 6, centsStep: 0.2, reach: 0.0004, steps: 80 },
  { cents: 1, centsStep: 0.05, reach: 0.00006, steps: 60 },
] as const;

interface Candidate {
  readonly f0: number;
  readonly b: number;
  readonly score: number;
}

/** Null for a frame that is too short, or in which too few partials are heard. */
export function estimateInharmonicity(
  frame: Float32Array,
  sampleRate: number,
  f0Guess: number,
): InharmonicityEstimate | null {
  if (frame.length < INHARMONICITY_FRAME || !(f0Guess > 0)) return null;
  const size = 2 ** Math.ceil(Math.log2(frame.length));
  const scoreOf = partialScore(hannMagnitudeSpectrum(frame, size), sampleRate / size, sampleRate);

  let best: Candidate = { f0: f0Guess, b: 0, score: 0 };
  for (const search of SEARCHES) {
    const found = bestAround(best, search, scoreOf);
    if (!found) return null;
    best = found;
  }
  const { f0, b, score } = best;
  if (score <= 0) return null;
  const aside = Math.max(0.3 * b, 0.00002);
  const rival = Math.max(scoreOf(f0, Math.max(0, b - aside)).score, scoreOf(f0, b + aside).score);
  return { b, f0, confidence: Math.max(0, 1 - rival / score) };
}

type ScoreOf = (f0: number, b: number) => { readonly score: number; readonly found: number };

function bestAround(
  centre: Candidate,
  { cents, centsStep, reach, steps }: (typeof SEARCHES)[number],
  scoreOf: ScoreOf,
): Candidate | null {
  let best: Candidate | null = null;
  const tunings = Math.round((2 * cents) / centsStep);
  for (let tuning = 0; tuning <= tunings; tuning += 1) {
    const f0 = centre.f0 * 2 ** ((tuning * centsStep - cents) / 1200);
    for (let step = 0; step <= steps; step += 1) {
      const b = centre.b - reach + (2 * reach * step) / steps;
      if (b < 0 || b > MAX_B) continue;
      const { score, found } = scoreOf(f0, b);
      if (found >= MIN_PARTIALS && (!best || score > best.score)) best = { f0, b, score };
    }
  }
  return best;
}

/** How far the partials of such a string stand above the noise, the high ones weighing more. */
function partialScore(spectrum: Float64Array, binHz: number, sampleRate: number): ScoreOf {
  const floor = noiseFloorOf(spectrum);
  const highest = Math.min(0.45 * sampleRate, MAX_PARTIAL_HZ);
  return (f0, b) => {
    let score = 0;
    let found = 0;
    for (let partial = 1; partial <= MAX_PARTIAL; partial += 1) {
      const hz = partial * f0 * Math.sqrt(1 + b * partial * partial);
      if (hz > highest) break;
      const magnitude = magnitudeAt(spectrum, hz / binHz);
      if (magnitude < ABOVE_NOISE * floor) continue;
      score += Math.log(magnitude / floor) * Math.sqrt(partial);
      found += 1;
    }
    return { score, found };
  };
}

/** Between two bins as between two points of a line; 0 beyond the spectrum. */
function magnitudeAt(spectrum: Float64Array, bin: number): number {
  const lower = Math.floor(bin);
  const left = spectrum[lower] ?? 0;
  const right = spectrum[lower + 1] ?? 0;
  return left + (right - left) * (bin - lower);
}

/** The middle of all magnitudes: partials are few. */
const noiseFloorOf = (spectrum: Float64Array): number =>
  spectrum.toSorted()[Math.floor(spectrum.length / 2)] || Number.MIN_VALUE;
