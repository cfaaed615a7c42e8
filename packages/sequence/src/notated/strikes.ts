import {
  type BeatModel,
  clamp,
  durationTicks,
  type NoteModel,
  type Ornament,
  pitchClass,
  type Rasgueado,
  TICKS_PER_QUARTER,
} from "@quavrelle/model";
import type { SequenceArticulation } from "../sequence-document.ts";

/** One of the sounds that a written note is played as. */
export interface Strike {
  readonly start: number;
  readonly length: number;
  readonly key: number;
  readonly velocity: number;
}

/** A note that may be played as several strikes, with the one strike that it would be otherwise. */
interface StrikableNote extends Strike {
  readonly beat: BeatModel;
  readonly note: NoteModel;
  /** How long its beat is played. */
  readonly playTicks: number;
  /** Where trills and tremolos end: with the last note tied to it. */
  readonly repeatEnd: number;
  /** The key of the trill; undefined without one. */
  readonly trillKey: number | undefined;
}

/** The strikes that a note is played as; itself when nothing replaces it. */
export function expandedStrikes(played: StrikableNote): readonly Strike[] {
  const { beat, note, key, trillKey } = played;
  if (beat.rasgueado) return rasgueadoStrikes(played, RASGUEADO_PATTERNS[beat.rasgueado]);
  if (note.ornament) return ornamentStrikes(played, note.ornament);
  if (note.trill && trillKey !== undefined) {
    return strikeSeries(played, durationTicks(note.trill.speed), (index) =>
      index % 2 === 0 ? key : trillKey,
    );
  }
  if (beat.tremoloPicking) {
    const plainTicks = durationTicks(beat.duration);
    const speed = (TICKS_PER_QUARTER / plainTicks) * (played.playTicks / plainTicks);
    return strikeSeries(played, durationTicks(beat.tremoloPicking) * speed, () => key);
  }
  return [played];
}

/** Whether the note is played as several strikes. */
export const hasReplacingEffect = (beat: BeatModel, note: NoteModel): boolean =>
  beat.rasgueado !== undefined ||
  note.ornament !== undefined ||
  note.trill !== undefined ||
  beat.tremoloPicking !== undefined;

/** Whether these strikes go on to the end of the notes tied to it: those of a trill or a tremolo do. */
export const isRepeated = (beat: BeatModel, note: NoteModel): boolean =>
  !beat.rasgueado && !note.ornament && hasReplacingEffect(beat, note);

/** The strokes share the beat; the last one sounds on where the note is tied. */
function rasgueadoStrikes(
  { beat, note, start, playTicks, repeatEnd, key, velocity }: StrikableNote,
  pattern: (typeof RASGUEADO_PATTERNS)[keyof typeof RASGUEADO_PATTERNS],
): readonly Strike[] {
  const ticksPerRatio = playTicks / pattern.reduce((sum, { ratio }) => sum + ratio, 0);
  let next = start;
  return pattern.map(({ ratio, direction }, index) => {
    const length = ratio * ticksPerRatio;
    const delay = direction ? offsetOf(strumOffsets(beat, direction === "down", length / 4), note) : 0;
    const strikeStart = next + delay;
    next += length;
    const end = index === pattern.length - 1 ? Math.max(next, repeatEnd) : next;
    return { start: strikeStart, length: end - strikeStart, key, velocity };
  });
}

interface Stroke {
  /** Its length in proportion to the others. */
  readonly ratio: number;
  /** Absent: all strings together. */
  readonly direction?: "down" | "up";
}

/** The strokes that share the time of a beat. */
const RASGUEADO_PATTERNS: Readonly<Record<Rasgueado, readonly Stroke[]>> = {
  ii: strokes("480↓ 480↑"),
  mi: strokes("480↓ 480↓"),
  miiTriplet: strokes("160↓ 160↓ 160↑"),
  miiAnapaest: strokes("240↓ 240↓ 480↑"),
  pmpTriplet: strokes("160↑ 160↓ 160↓"),
  pmpAnapaest: strokes("80↑ 80↓ 160↓"),
  peiTriplet: strokes("160↑ 160↓ 160↓"),
  peiAnapaest: strokes("240↑ 240↓ 480↓"),
  paiTriplet: strokes("160↑ 160↓ 160↓"),
  paiAnapaest: strokes("240↑ 240↓ 480↓"),
  amiTriplet: strokes("160↓ 160↓ 160↓"),
  amiAnapaest: strokes("80↓ 80↓ 160↓"),
  ppp: strokes("80 80↓ 160↑"),
  amii: strokes("80↓ 80↓ 80↓ 480↑"),
  amip: strokes("80↓ 80↓ 80↓ 480↑"),
  eami: strokes("240↓ 240↓ 240↓ 240↓"),
  eamii: strokes("48↓ 48↓ 48↓ 48↓ 48↑"),
  peami: strokes("48↓ 48↓ 48↓ 48↓ 48↑"),
};

/** "480↓ 480↑": lengths and directions. */
function strokes(text: string): readonly Stroke[] {
  return text.split(" ").map((stroke) => ({
    ratio: Number.parseInt(stroke, 10),
    ...(stroke.endsWith("↓") && { direction: "down" }),
    ...(stroke.endsWith("↑") && { direction: "up" }),
  }));
}

/** Semitones to the upper neighbour of each pitch class, C first. The lower one is always a semitone away. */
const UPPER_NEIGHBOUR_STEPS = [2, 2, 2, 1, 1, 2, 2, 2, 2, 2, 1, 1] as const;

const TURN_TICKS = 80;
const MORDENT_TICKS = 120;

/** The keys before the main note, and the length of each beside a quarter note. */
function ornamentShape(ornament: Ornament, key: number): { readonly keys: readonly number[]; ticks: number } {
  const upper = key + UPPER_NEIGHBOUR_STEPS[pitchClass(key)]!;
  const lower = key - 1;
  switch (ornament) {
    case "turn":
      return { keys: [upper, key, lower], ticks: TURN_TICKS };
    case "invertedTurn":
      return { keys: [lower, key, upper], ticks: TURN_TICKS };
    case "upperMordent":
      return { keys: [key, upper], ticks: MORDENT_TICKS };
    case "lowerMordent":
      return { keys: [key, lower], ticks: MORDENT_TICKS };
  }
}

function ornamentStrikes(
  { start, length, key, velocity }: StrikableNote,
  ornament: Ornament,
): readonly Strike[] {
  const { keys, ticks } = ornamentShape(ornament, key);
  const each = ticks * Math.min(1, length / TICKS_PER_QUARTER);
  const lead = keys.length * each;
  return [
    ...keys.map((ornamentKey, index) => ({ start: start + index * each, length: each, key: ornamentKey })),
    { start: start + lead, length: length - lead, key },
  ].map((strike) => ({ ...strike, velocity: softened(velocity) }));
}

/** A strike shorter than this is left out. */
const SHORTEST_TICKS = 10;

/** Equal strikes up to the end; the last one is cut there. */
function strikeSeries(
  { start, repeatEnd, velocity }: StrikableNote,
  step: number,
  keyOf: (index: number) => number,
): readonly Strike[] {
  const strikes: Strike[] = [];
  if (step <= 0) return strikes;
  // Tiny tuplets would otherwise make more strikes than a machine can hold.
  const length = Math.max(step, SHORTEST_TICKS);
  for (let tick = start; tick + SHORTEST_TICKS < repeatEnd; tick += length) {
    strikes.push({
      start: tick,
      length: Math.min(length, repeatEnd - tick),
      key: keyOf(strikes.length),
      velocity,
    });
  }
  return strikes;
}

/** How much later than the first string each string is struck, in ticks. */
type StrumOffsets = ReadonlyMap<number, number>;

export const NO_OFFSETS: StrumOffsets = new Map();

const SLOW_STRUM_TICKS = 60;

/** The strum written at the beat; only a slow one is heard as such. */
export function brushOffsets(beat: BeatModel): StrumOffsets {
  if (beat.strum?.speed !== "slow") return NO_OFFSETS;
  const { direction } = beat.strum;
  return strumOffsets(beat, direction === "down" || direction === "arpeggioDown", SLOW_STRUM_TICKS);
}

/** Spreads the beat's strings over so many ticks, down from the lowest-sounding string or up from the highest. */
function strumOffsets(beat: BeatModel, isDown: boolean, spreadTicks: number): StrumOffsets {
  const strings = beat.notes
    .flatMap(({ string, tiedToPrevious }) => (string === undefined || tiedToPrevious ? [] : [string]))
    .sort((a, b) => (isDown ? b - a : a - b));
  const step = strings.length > 1 ? Math.floor(spreadTicks / (strings.length - 1)) : 0;
  return new Map(strings.map((string, index) => [string, index * step]));
}

export const offsetOf = (offsets: StrumOffsets, { string }: NoteModel): number =>
  string === undefined ? 0 : (offsets.get(string) ?? 0);

const QUIETEST = 15;
const STEP = 16;

/** The MIDI velocity of a note, 1 to 127, from its beat's place in `DYNAMICS` and its own accent. */
export function noteVelocity(dynamics: number, note: NoteModel, isHammerTarget: boolean): number {
  let level = dynamics;
  if (isHammerTarget) level -= 1;
  if (note.isGhost) level -= 1;
  if (note.accent === "normal") level += 1;
  if (note.accent === "heavy") level += 2;
  return clamp(Math.round(QUIETEST + STEP * level), 1, 127);
}

/** One dynamic level less, as for a ghost note. It never falls silent. */
const softened = (velocity: number): number => clamp(velocity - STEP, 1, 127);

type Flags = { -readonly [Name in keyof SequenceArticulation]: SequenceArticulation[Name] };

/** How a note is played, for the instrument; null for a plain one. A dead-slapped beat has no note. */
export function articulationOf(
  beat: BeatModel,
  note: NoteModel | undefined,
  autoLetRing: boolean,
): SequenceArticulation | null {
  const flags: Flags = {};
  if (note?.isPalmMute) flags.palmMute = true;
  if (note?.isDead) flags.dead = true;
  if (note?.isStaccato) flags.staccato = true;
  if (autoLetRing || note?.isLetRing) flags.letRing = true;
  if (note?.isGhost) flags.ghost = true;
  if (beat.slap) flags.slap = true;
  if (beat.pop) flags.pop = true;
  if (beat.tap || note?.isTapping) flags.tap = true;
  if (note?.harmonic) flags.harmonic = note.harmonic.type;
  if (note?.vibrato) flags.vibrato = note.vibrato;
  for (const _ in flags) return flags;
  return null;
}
