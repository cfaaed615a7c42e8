import {
  type Accent,
  type BeatModel,
  beatDurationTicks,
  byWord,
  clamp,
  durationTicks,
  isPercussionNote,
  midiNumberOf,
  type NoteModel,
  type Ornament,
  type Rasgueado,
  TICKS_PER_QUARTER,
} from "@quavrelle/model";
import type { SequenceArticulation } from "../sequence-document.ts";
import { ticksPerMs } from "../time.ts";
import type { TempoAt } from "./pitch-moves.ts";
import type { PlacedBeat } from "./placed-notes.ts";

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
  readonly neighbours: Neighbours;
}

/** The keys that ornaments go to, above and below their note. */
export interface Neighbours {
  readonly upper: number;
  readonly lower: number;
}

/** The strikes that a note is played as; itself when nothing replaces it. */
export function expandedStrikes(played: StrikableNote): readonly Strike[] {
  const { beat, note, key, trillKey, playTicks } = played;
  if (beat.rasgueado) return rasgueadoStrikes(played, RASGUEADO_PATTERNS[beat.rasgueado]);
  if (note.ornament) return ornamentStrikes(played, note.ornament);
  if (note.trill && trillKey !== undefined) {
    return strikeSeries(played, durationTicks(note.trill.speed), (index) =>
      index % 2 === 0 ? key : trillKey,
    );
  }
  if (beat.tremoloPicking) {
    // A tuplet divides its strikes, too, and so does a swung beat.
    const { tuplet: _tuplet, ...plain } = beat;
    const step = (durationTicks(beat.tremoloPicking) * playTicks) / beatDurationTicks(plain);
    return strikeSeries(played, step, () => key);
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

const TURN_TICKS = 80;
const MORDENT_TICKS = 120;

/** The keys before the main note, and the length of each beside a quarter note. */
function ornamentShape(
  ornament: Ornament,
  key: number,
  { upper, lower }: Neighbours,
): { readonly keys: readonly number[]; readonly ticks: number } {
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
  { start, length, key, velocity, neighbours }: StrikableNote,
  ornament: Ornament,
): readonly Strike[] {
  const { keys, ticks } = ornamentShape(ornament, key, neighbours);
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

/** How much later than the first note of its chord each note is struck, in ticks. */
type StrumOffsets = ReadonlyMap<NoteModel, number>;

export const NO_OFFSETS: StrumOffsets = new Map();

/** From note to note. No hand strikes a plain chord at once either: but it takes a tenth of these times. */
const BRUSH_MS = {
  strum: { fast: 0, slow: 30 },
  arpeggio: { fast: 40, slow: 80 },
} as const;

/** The strum or arpeggio written at the beat: in half of its time all notes are there. */
export function brushOffsets({ beat, startTick, playTicks }: PlacedBeat, tempoAt: TempoAt): StrumOffsets {
  if (!beat.strum) return NO_OFFSETS;
  const { direction, speed } = beat.strum;
  const isArpeggio = direction === "arpeggioDown" || direction === "arpeggioUp";
  const step = BRUSH_MS[isArpeggio ? "arpeggio" : "strum"][speed] * ticksPerMs(tempoAt(startTick));
  const struck = beat.notes.filter(({ tiedToPrevious }) => !tiedToPrevious);
  const spread = Math.min(step * (struck.length - 1), playTicks / 2);
  return strumOffsets(beat, direction === "down" || direction === "arpeggioDown", spread);
}

/** Spreads the beat's notes over so many ticks. */
function strumOffsets({ notes }: BeatModel, isDown: boolean, spreadTicks: number): StrumOffsets {
  const struck = notes
    .filter((note) => !note.tiedToPrevious && !isPercussionNote(note))
    .sort(strokeOrder(isDown));
  const step = struck.length > 1 ? Math.floor(spreadTicks / (struck.length - 1)) : 0;
  return new Map(struck.map((note, index) => [note, index * step]));
}

/** Puts the notes of a chord as the hand meets them: down from the lowest-sounding string, or up from the highest. */
export const strokeOrder =
  (isDown: boolean) =>
  (a: NoteModel, b: NoteModel): number =>
    isDown ? heightOf(a) - heightOf(b) : heightOf(b) - heightOf(a);

/** To be compared within one instrument. Drums have none. */
const heightOf = (note: NoteModel): number => (note.string === undefined ? midiNumberOf(note) : -note.string);

export const offsetOf = (offsets: StrumOffsets, note: NoteModel): number => offsets.get(note) ?? 0;

const QUIETEST = 15;
const STEP = 16;

/** The MIDI velocity of a note, 1 to 127, from its beat's place in `DYNAMICS` and its own accent. */
export function noteVelocity(
  dynamics: number,
  note: Pick<NoteModel, "accent" | "isGhost">,
  isHammerTarget: boolean,
): number {
  let level = dynamics + (ACCENT_LEVELS.get(note.accent) ?? 0);
  if (isHammerTarget) level -= 1;
  if (note.isGhost) level -= 1;
  return clamp(Math.round(QUIETEST + STEP * level), 1, 127);
}

/** How many dynamic levels an accent adds. */
const ACCENT_LEVELS = byWord<Accent, number>({ normal: 1, heavy: 2, tenuto: 0 });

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
