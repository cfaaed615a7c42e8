import { type BarModel, type BeatModel, beatStarts, DYNAMICS, type Dynamics } from "@quavrelle/model";

interface DynamicsMark {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly level: Dynamics;
  /** Counts the voices that change at this moment before this one: their levels stand below each other. */
  readonly stack: number;
}

/** The levels in force between two bars, by voice. Absent is forte, as it is at a song's start. */
export type CarriedDynamics = readonly (Dynamics | undefined)[] | undefined;

/**
 * The levels that a bar writes, in the order of time: where a voice changes, and once where several voices change
 * alike or one only accompanies the other.
 */
export function shownDynamics(bar: BarModel, carried: CarriedDynamics): readonly DynamicsMark[] {
  const marks: DynamicsMark[] = [];
  for (const [voiceIndex, { beats }] of bar.voices.entries()) {
    let level = carried?.[voiceIndex] ?? FORTE;
    for (const [beatIndex, beat] of beats.entries()) {
      const own = levelOf(beat) ?? level;
      if (own === level) continue;
      level = own;
      marks.push({ voiceIndex, beatIndex, level, stack: 0 });
    }
  }
  if (marks.length < 2) return marks;
  const starts = bar.voices.map(beatStarts);
  const tickOf = (mark: DynamicsMark) => starts[mark.voiceIndex]![mark.beatIndex]!;
  marks.sort((a, b) => tickOf(a) - tickOf(b) || a.voiceIndex - b.voiceIndex);
  const shown: DynamicsMark[] = [];
  for (const mark of marks) {
    const previous = shown.at(-1);
    if (previous?.level === mark.level) continue;
    const melody = mark.voiceIndex > 0 ? melodyBeatAt(bar, starts, tickOf(mark)) : undefined;
    if (marks.some((other) => other.beatIndex === melody && accompanies(mark, other))) continue;
    const isTogether = previous !== undefined && tickOf(previous) === tickOf(mark);
    shown.push(isTogether ? { ...mark, stack: previous.stack + 1 } : mark);
  }
  return shown;
}

/** The beat of the first voice that is struck at a moment or, after rests, as the next one. */
function melodyBeatAt(
  { voices }: BarModel,
  starts: readonly (readonly number[])[],
  tick: number,
): number | undefined {
  const index = voices[0]!.beats.findIndex(({ isRest }, beat) => !isRest && starts[0]![beat + 1]! > tick);
  return starts[0]![index]! >= tick ? index : undefined;
}

/** Whoever plays an accompaniment keeps it a little softer than the melody, so that one mark tells both. */
const accompanies = ({ level }: DynamicsMark, melody: DynamicsMark): boolean =>
  melody.voiceIndex === 0 && DYNAMICS.indexOf(melody.level) - DYNAMICS.indexOf(level) === 1;

/** The levels in force where each bar begins. Bars that begin alike share one list. */
export function dynamicsCarry(bars: readonly BarModel[]): readonly CarriedDynamics[] {
  let current: CarriedDynamics;
  return bars.map(({ voices }) => {
    const atStart = current;
    for (const [voiceIndex, { beats }] of voices.entries()) {
      const level = levelOf(beats.findLast(levelOf)) ?? current?.[voiceIndex] ?? FORTE;
      if (level === (current?.[voiceIndex] ?? FORTE)) continue;
      const next = [...(current ?? [])];
      next[voiceIndex] = level === FORTE ? undefined : level;
      current = next.some(Boolean) ? next : undefined;
    }
    return atStart;
  });
}

/** What a beat without a level of its own sounds like. */
const FORTE: Dynamics = "f";

/** The level that a beat sets: none where nothing is struck, unless one is written there. */
function levelOf(beat: BeatModel | undefined): Dynamics | undefined {
  if (!beat || beat.isRest) return undefined;
  return beat.dynamics ?? (beat.notes.some((note) => !note.tiedToPrevious) ? FORTE : undefined);
}
