import {
  type BeatModel,
  type BendType,
  byWord,
  type NoteModel,
  stringOf,
  type Whammy,
  type WhammyType,
} from "@quavrelle/model";
import { bendRender } from "../bends/shapes.ts";
import type { BendHead, RenderPoint, WhammyHead } from "../types/bends.ts";
import type { AccidentalScope, PlacedPitch } from "./accidentals.ts";

/**
 * The small heads of the bent string notes: "pre" shows what is fretted under a note that starts bent, "point"
 * what a bend reaches.
 */
export function resolveBendHeads(
  notes: readonly PitchedNote[],
  at: BendHead["at"],
  scope: AccidentalScope,
): readonly BendHead[] {
  if (!notes.some(({ note }) => note.bend)) return NO_BEND_HEADS;
  const heads: BendHead[] = [];
  for (const { note, base } of notes) {
    const string = stringOf(note);
    if (string === undefined || !note.bend) continue;
    const { pre, middle, end } = BEND_PHASES.get(note.bend.type) ?? NO_PHASES;
    if (at === "pre") {
      if (pre) heads.push({ string, at, offset: 0, ...scope.resolve(base), whammy: false });
      continue;
    }
    const points = bendRender(note.bend, note.tiedToPrevious === true, false)?.points ?? [];
    const shown = [
      middle && points.length > 2 ? points[1] : undefined,
      end ? lastArrival(points) : undefined,
    ];
    for (const point of shown) {
      if (!point) continue;
      heads.push({
        string,
        at,
        offset: point.offset,
        ...resolveBent(scope, base, point.value),
        whammy: false,
      });
    }
  }
  return heads;
}

/**
 * The place of a pitch so far from a written one, to the nearest quarter tone. Odd values take the semitone below
 * and an accidental that raises it by a quarter tone.
 */
function resolveBent(scope: AccidentalScope, base: number, value: number): PlacedPitch {
  const quarterTones = Math.round(value);
  return scope.resolve(base + Math.floor(quarterTones / 2), undefined, {
    quarterTone: quarterTones % 2 !== 0,
  });
}

/** Where a bend reaches its last value, which it may hold from there on. */
function lastArrival(points: readonly RenderPoint[]): RenderPoint | undefined {
  let index = points.length - 1;
  while (index > 1 && points[index - 1]!.value === points[index]!.value) index -= 1;
  return points[index];
}

const BEND_PHASES = byWord<BendType, HeadPhases>({
  bend: { end: true },
  bendRelease: { middle: true, end: true },
  release: { end: true },
  prebend: { pre: true },
  prebendBend: { pre: true, end: true },
  prebendRelease: { pre: true, end: true },
  hold: {},
  custom: {},
});

/** Where a bend or whammy shows a small head. */
interface HeadPhases {
  readonly pre?: true;
  readonly middle?: true;
  readonly end?: true;
}

const NO_PHASES: HeadPhases = {};

/** The unbent pitches under a beat that starts with the bar pressed. */
export function resolveWhammyPreHeads(
  whammy: Whammy | undefined,
  notes: readonly PitchedNote[],
  scope: AccidentalScope,
): readonly BendHead[] {
  if (!whammy || !WHAMMY_PHASES.get(whammy.type)?.pre) return NO_BEND_HEADS;
  const heads: BendHead[] = [];
  for (const { note, base } of notes) {
    const string = stringOf(note);
    if (string === undefined) continue;
    heads.push({ string, at: "pre", offset: 0, ...scope.resolve(base), whammy: true });
  }
  return heads;
}

/**
 * The pitches that a whammy reaches. On the strings that the next beat is tied to, its notes show where the
 * whammy ends.
 */
export function resolveWhammyPointHeads(
  whammy: Whammy | undefined,
  notes: readonly PitchedNote[],
  scope: AccidentalScope,
  tieOrigins: ReadonlySet<number>,
): readonly WhammyHead[] {
  const phases = whammy && WHAMMY_PHASES.get(whammy.type);
  if (!phases) return NO_WHAMMY_HEADS;
  const heads: WhammyHead[] = [];
  const middle = phases.middle ? whammy.points[1] : undefined;
  const end = phases.end ? whammy.points.at(-1) : undefined;
  for (const { note, base } of notes) {
    const string = stringOf(note);
    if (string === undefined) continue;
    if (middle) heads.push({ string, at: "middle", ...resolveBent(scope, base, middle.value) });
    if (end && !tieOrigins.has(string)) {
      heads.push({ string, at: "end", ...resolveBent(scope, base, end.value) });
    }
  }
  return heads;
}

const WHAMMY_PHASES = byWord<WhammyType, HeadPhases>({
  dive: { end: true },
  prediveDive: { pre: true, end: true },
  dip: { middle: true, end: true },
  predive: { pre: true },
  hold: {},
  custom: {},
});

/** The strings on which a beat holds on to notes before it. */
export function tieOriginStrings(nextBeat: BeatModel | undefined): ReadonlySet<number> {
  if (!nextBeat || nextBeat.isRest || !nextBeat.notes.some((note) => note.tiedToPrevious)) return NO_STRINGS;
  const strings = nextBeat.notes.map((note) => (note.tiedToPrevious ? stringOf(note) : undefined));
  return new Set(strings.filter((string) => string !== undefined));
}

const NO_BEND_HEADS: readonly BendHead[] = [];
const NO_WHAMMY_HEADS: readonly WhammyHead[] = [];
const NO_STRINGS: ReadonlySet<number> = new Set();

/** A note with what is written for it. */
export interface PitchedNote {
  readonly note: NoteModel;
  /** The written MIDI number as if nothing were bent. */
  readonly base: number;
  /** The written MIDI number of the note's own head: where a bend or whammy starts. */
  readonly value: number;
}
