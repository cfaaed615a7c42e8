import { leadingCount, type Whammy } from "@quavrelle/model";
import {
  bendPolyline,
  type CurvePoint,
  pitchWheel,
  WHEEL_CENTRE,
  type WheelPoint,
  wheelToSemitones,
} from "../pitch-wheel.ts";
import { ticksPerMs } from "../time.ts";
import { isSlideEnd, type PlacedNote } from "./placed-notes.ts";

/** How the pitch wheel moves for one note, or for the whammy bar. */
export interface PitchMove {
  readonly isWhammy: boolean;
  /** Never empty. */
  readonly points: readonly WheelPoint[];
}

/** When a note is heard, without what is tied to it. */
interface Heard {
  readonly start: number;
  readonly end: number;
  readonly tempoAt: TempoAt;
}

export type TempoAt = (tick: number) => number;

/** The whammy bar of a beat, and that of the beat before. */
interface Whammies {
  readonly own?: Whammy | undefined;
  readonly before?: Whammy | undefined;
}

/** How the left hand and the whammy bar move the pitch of a note. */
export function pitchMoves(placedNote: PlacedNote, whammy: Whammies, heard: Heard): readonly PitchMove[] {
  const { note, placed } = placedNote;
  const moves: PitchMove[] = [];
  // A shared pitch wheel can't follow a finger and the whammy bar at once.
  const string = note.bend ? bent(placedNote, heard) : heldString(placedNote, heard.start);
  const finger = !placed.beat.whammy ? fingerMoves(placedNote, string, heard) : [];
  if (note.bend || finger.length > 0 || isSlideEnd(placedNote))
    moves.push({ isWhammy: false, points: finger.length > 0 ? sumOf([string, ...finger]) : string });
  if (whammy.own) {
    const goesOn = whammy.before !== undefined;
    moves.push({ isWhammy: true, points: drawn(whammy.own.points, !note.bend, goesOn, heard) });
  }
  return moves;
}

function bent(placedNote: PlacedNote, heard: Heard): readonly WheelPoint[] {
  const { note, previous } = placedNote;
  const points = note.bend!.points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }));
  const goesOn = note.tiedToPrevious === true && previous?.note.bend !== undefined;
  return drawn(points, true, goesOn, { ...heard, end: tiedMoveEnd(placedNote) ?? heard.end });
}

/**
 * The wheel stands at the first value when the note starts, and is then drawn along the curve. A curve that
 * starts raised begins a tick early, so that its note starts bent, unless the curve before leads up to it.
 */
function drawn(
  points: readonly CurvePoint[],
  isDrawn: boolean,
  goesOn: boolean,
  { start, end, tempoAt }: Heard,
): readonly WheelPoint[] {
  const first = points[0]?.value ?? 0;
  const atStart = { tick: start, wheel: pitchWheel(first) };
  if (!isDrawn) return [atStart];
  const isEarly = first > 0 && !goesOn && start > 0;
  const length = Math.max(0, end - start);
  return [atStart, ...bendPolyline(points, isEarly ? start - 1 : start, length, tempoAt(start))];
}

/**
 * A movement holds through the notes tied to its own, up to one that moves itself; null when there are none. That of a
 * grace note is over when the note after it begins.
 */
export function tiedMoveEnd(moved: PlacedNote): number | null {
  if (moved.placed.address.isGrace) return null;
  let last = moved;
  for (let { next } = moved; next?.note.tiedToPrevious; next = next.next) {
    if (next.note.bend || next.note.slide || next.note.vibrato) break;
    last = next;
  }
  return last === moved ? null : last.placed.startTick + last.placed.playTicks;
}

/** A note without a bend starts where the bent note that it is tied to has ended, or unbent. */
function heldString(placedNote: PlacedNote, start: number): readonly WheelPoint[] {
  let held: PlacedNote | null = placedNote;
  while (held && !held.note.bend) held = held.note.tiedToPrevious ? held.previous : null;
  return [{ tick: start, wheel: pitchWheel(held?.note.bend?.points.at(-1)?.quarterTones ?? 0) }];
}

/** What a finger does on the string beside bending it. */
function fingerMoves(
  placedNote: PlacedNote,
  string: readonly WheelPoint[],
  heard: Heard,
): readonly (readonly WheelPoint[])[] {
  const bentBy = wheelToSemitones(string.at(-1)!.wheel);
  const moves = [slideIn(placedNote, heard), slideOut(placedNote, bentBy, heard), vibrato(placedNote, heard)];
  return moves.filter((points) => points.length > 0);
}

/** All movements at once. Before its first point a movement adds nothing. */
function sumOf(movements: readonly (readonly WheelPoint[])[]): readonly WheelPoint[] {
  const sorted = movements.map((points) => points.toSorted((a, b) => a.tick - b.tick));
  const ticks = new Set(sorted.flatMap((points) => points.map(({ tick }) => tick)));
  const wheelAt = (points: readonly WheelPoint[], tick: number): number =>
    points[leadingCount(points, (point) => point.tick <= tick) - 1]?.wheel ?? WHEEL_CENTRE;
  return [...ticks]
    .sort((a, b) => a - b)
    .map((tick) => {
      const moved = sorted.reduce((sum, points) => sum + wheelAt(points, tick) - WHEEL_CENTRE, 0);
      return { tick, wheel: WHEEL_CENTRE + moved };
    });
}

const SLIDE_IN_FRETS = 3;
const SLIDE_OUT_FRETS = 5;
const MS_PER_FRET = 40;
const LONGEST_SLIDE_MS = 300;

function slideIn({ note }: PlacedNote, { start, end, tempoAt }: Heard): readonly WheelPoint[] {
  if (!note.slide?.in) return [];
  const from = note.slide.in === "fromAbove" ? SLIDE_IN_FRETS : -Math.min(SLIDE_IN_FRETS, note.fret);
  return alongFrets(from, 0, start, slideTicks(from, end - start, tempoAt(start)));
}

/** To the note that the slide leads to, or a little way off. */
function slideOut(
  placedNote: PlacedNote,
  bentBy: number,
  { start, end, tempoAt }: Heard,
): readonly WheelPoint[] {
  const { note, next } = placedNote;
  const frets = slideOutFrets(placedNote, bentBy);
  const arrival = note.slide?.out === "legato" && next && isSlideEnd(next) ? next.placed.startTick : end;
  const length = slideTicks(frets, arrival - start, tempoAt(start));
  return alongFrets(0, frets, arrival - length, length);
}

/** A bent string already sounds some frets higher. */
function slideOutFrets({ note, next }: PlacedNote, bentBy: number): number {
  switch (note.slide?.out) {
    case undefined:
      return 0;
    case "shift":
    case "legato":
      return next ? next.note.fret! - note.fret! - bentBy : 0;
    case "outDown":
    case "pickSlideDown":
      return -Math.min(SLIDE_OUT_FRETS, note.fret!);
    case "outUp":
    case "pickSlideUp":
      return SLIDE_OUT_FRETS;
  }
}

/** A slide leaves at least half of its note where it is written. */
const slideTicks = (frets: number, noteTicks: number, bpm: number): number =>
  Math.min(noteTicks / 2, Math.min(LONGEST_SLIDE_MS, (Math.abs(frets) + 1) * MS_PER_FRET) * ticksPerMs(bpm));

/** From fret to fret, each for the same time. */
function alongFrets(from: number, to: number, start: number, length: number): readonly WheelPoint[] {
  const count = Math.ceil(Math.abs(to - from));
  if (count === 0 || length <= 0) return [];
  return Array.from({ length: count + 1 }, (_, index) => ({
    tick: Math.trunc(start + (index * length) / (count + 1)),
    wheel: Math.round(pitchWheel(2 * (from + (index * (to - from)) / count))),
  }));
}

/** How far the finger pulls the string, in quarter tones. The string follows a little less far. */
const VIBRATO_DEPTH = { slight: 0.6, wide: 1.5 } as const;
const VIBRATO_HZ = 5.4;
const VIBRATO_ONSET_MS = 130;
const VIBRATO_STEP_MS = 20;
/** After so many turns it is at its widest. */
const VIBRATO_SWELL_TURNS = 1.5;

/** The string is pulled aside and let go again and again, so the pitch only rises. Ties don't interrupt it. */
function vibrato(placedNote: PlacedNote, { start, end, tempoAt }: Heard): readonly WheelPoint[] {
  const depth = placedNote.note.vibrato && VIBRATO_DEPTH[placedNote.note.vibrato];
  if (!depth) return [];
  let first = placedNote;
  while (first.note.tiedToPrevious && first.previous?.note.vibrato) first = first.previous;
  const perMs = ticksPerMs(tempoAt(start));
  const onset = Math.min(start, first.placed.startTick) + VIBRATO_ONSET_MS * perMs;
  const step = Math.max(1, VIBRATO_STEP_MS * perMs);
  const points: WheelPoint[] = [];
  for (let tick = Math.max(start, onset); tick < end; tick += step) {
    const turns = ((tick - onset) / perMs / 1000) * VIBRATO_HZ;
    const swell = Math.min(1, turns / VIBRATO_SWELL_TURNS);
    const pull = depth * swell * (0.5 - 0.5 * Math.cos(2 * Math.PI * turns));
    points.push({ tick: Math.trunc(tick), wheel: Math.round(pitchWheel(pull)) });
  }
  const goesOn = placedNote.next?.note.tiedToPrevious && placedNote.next.note.vibrato;
  return goesOn ? points : [...points, { tick: Math.trunc(end), wheel: WHEEL_CENTRE }];
}
