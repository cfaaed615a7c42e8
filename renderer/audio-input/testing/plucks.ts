/* An electric guitar for tests: sounds that are made up of what real strings consist of. */

export const SAMPLE_RATE = 48_000;

export interface Pluck {
  /** Seconds. */
  readonly at: number;
  readonly midi: number;
  /** 0 to 1. */
  readonly level?: number;
  readonly inharmonicity?: number;
  /** How far it is out of tune. */
  readonly cents?: number;
  /** How long it takes to be fully loud: a pick lets go at once, a finger doesn't. */
  readonly rise?: number;
  /** When a finger silences the string; by default the pick does, before the next pluck. */
  readonly until?: number;
}

const HIGHEST_HZ = 10_000;
const STIFFNESS = 0.0001;
/** The pick's own sound, and how soon it is over. */
const PICK = { level: 0.25, seconds: 0.002 };
const MUTE_SECONDS = 0.01;
/** The pick lies on the string before it plucks it. */
const TOUCH_SECONDS = 0.01;

/** Even noise that is the same each time, −1 to 1. */
export function createNoise(seed = 1): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return (state / 2_147_483_647) * 2 - 1;
  };
}

/** Plucks, one after the other, in noise of 40 decibels less. */
export function playPlucks(plucks: readonly Pluck[], seconds: number, partials = 10): Float32Array {
  const noise = createNoise();
  const samples = Float32Array.from({ length: Math.round(seconds * SAMPLE_RATE) }, () => 0.004 * noise());
  plucks.forEach((pluck, index) => {
    const until = pluck.until ?? (plucks[index + 1]?.at ?? seconds) - TOUCH_SECONDS;
    addPluck(samples, pluck, until, partials, noise);
  });
  return samples;
}

/** The string is plucked near the bridge, and its high partials are the first to go. */
function addPluck(
  samples: Float32Array,
  { at, midi, level = 0.4, inharmonicity = STIFFNESS, cents = 0, rise = 0 }: Pluck,
  until: number,
  partials: number,
  noise: () => number,
): void {
  const f0 = 440 * 2 ** ((midi - 69 + cents / 100) / 12);
  const start = Math.round(at * SAMPLE_RATE);
  const end = Math.min(samples.length, Math.round((until + 5 * MUTE_SECONDS) * SAMPLE_RATE));
  for (let partial = 1; partial <= partials; partial += 1) {
    const hz = f0 * partial * Math.sqrt(1 + inharmonicity * partial * partial);
    if (hz > HIGHEST_HZ) break;
    const amplitude = (2.5 * level * Math.sin(Math.PI * partial * 0.13)) / partial;
    const decay = 2.5 / (1 + (hz / 1500) ** 1.3);
    for (let index = start; index < end; index += 1) {
      const time = (index - start) / SAMPLE_RATE;
      const muted = Math.exp(-Math.max(0, index / SAMPLE_RATE - until) / MUTE_SECONDS);
      const risen = time < rise ? (time / rise) ** 2 : 1;
      samples[index]! +=
        amplitude * risen * Math.exp(-time / decay) * muted * Math.sin(2 * Math.PI * hz * time + partial - 1);
    }
  }
  if (rise > 0) return;
  const pickEnd = Math.min(end, start + 10 * PICK.seconds * SAMPLE_RATE);
  for (let index = start; index < pickEnd; index += 1)
    samples[index]! += PICK.level * level * noise() * Math.exp(-(index - start) / SAMPLE_RATE / PICK.seconds);
}
