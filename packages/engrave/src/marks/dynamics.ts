import {
  type BarModel,
  type BeatModel,
  beatStarts,
  DYNAMICS,
  type Dynamics,
  dynamicsAt,
  groupHeadIndex,
  remember,
  type SongModel,
  voiceAt,
} from "@quavrelle/model";

interface DynamicsMark {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly tick: number;
  readonly level: Dynamics;
  /** Counts the voices that have a level at this moment before this one: they stand below each other. */
  readonly stack: number;
}

/** What the voices of a staff bring along into a bar. */
export interface CarriedDynamics {
  /** The voice that played first: those that have named no level yet go with it. */
  readonly leader: number;
  readonly voices: readonly (VoiceDynamics | undefined)[];
}

interface VoiceDynamics {
  /** Undefined as long as the voice has named none. */
  readonly level: Dynamics | undefined;
  /** Its last note stood in a hairpin, which leads to the level of the next one. */
  readonly isInHairpin: boolean;
}

const UNNAMED: VoiceDynamics = { level: undefined, isInHairpin: false };

/** How loud a song begins, and a beat that names no level in a voice that has named one. */
const FORTE: Dynamics = "f";

/**
 * The levels that a bar writes, in the order of time: where a voice changes and behind its hairpins, once where several
 * voices do so alike. `leading` is how loud another staff plays that leads this one.
 */
export function shownDynamics(
  bar: BarModel,
  carried: CarriedDynamics | undefined,
  leading: Dynamics = FORTE,
): readonly DynamicsMark[] {
  if (!carried?.voices.some((voice) => voice?.level || voice?.isInHairpin) && !hasDynamics(bar)) return [];
  const marks: DynamicsMark[] = [];
  const struck = struckBeats(bar);
  let before = carried;
  for (let from = 0, to = 0; from < struck.length; from = to) {
    const { tick } = struck[from]!;
    while (struck[to]?.tick === tick) to += 1;
    const moment = struck.slice(from, to);
    const after = moment.reduce<CarriedDynamics | undefined>(advance, before)!;
    const melody = struck.find(({ voiceIndex }, index) => index >= from && voiceIndex === after.leader);
    const next = melody && melody.tick > tick ? advance(after, melody) : after;
    const levelOf = ({ voiceIndex }: StruckBeat) => levelIn(after, voiceIndex, leading);
    const goesAlong = ({ voiceIndex }: StruckBeat) =>
      accompanies(voiceIndex, before, leading) && accompanies(voiceIndex, next, leading);
    const changing = moment.filter((beat) => changes(beat, before, after, leading) && !goesAlong(beat));
    // The levels of some voices would be taken for those of all that are struck with them.
    const isMisread = (beat: StruckBeat) =>
      changing.some((other) => levelOf(other) !== levelOf(beat)) &&
      !accompanies(beat.voiceIndex, after, leading);
    for (const beat of moment) {
      const last = marks.at(-1);
      const level = levelOf(beat);
      if (!changing.includes(beat) && !isMisread(beat)) continue;
      if (last?.level === level && last.voiceIndex !== beat.voiceIndex) continue;
      const stack = last?.tick === tick ? last.stack + 1 : 0;
      marks.push({ voiceIndex: beat.voiceIndex, beatIndex: beat.beatIndex, tick, level, stack });
    }
    before = after;
  }
  return marks;
}

/** A level where it would like to stand. */
export interface WantedLevel {
  /** Equal names tell the reader the same. */
  readonly name: string;
  readonly x: number;
  readonly width: number;
}

/**
 * Where the levels of one row begin. They take no room from the notes: one that follows closely waits for the end of the
 * last, and one that would leave its note is left out (undefined), with those behind it that tell nothing new. The last
 * one stands before any other, since it holds on.
 */
export function fitLevels(row: readonly WantedLevel[], gap: number): readonly (number | undefined)[] {
  const xs: (number | undefined)[] = row.map(() => undefined);
  const standing: number[] = [];
  const freeFrom = () => {
    const last = standing.at(-1);
    return last === undefined ? Number.NEGATIVE_INFINITY : xs[last]! + row[last]!.width + gap;
  };
  for (const [index, { name, x, width }] of row.entries()) {
    const isLast = index === row.length - 1;
    while (isLast && freeFrom() > x + width / 2) xs[standing.pop()!] = undefined;
    const before = standing.at(-1) ?? index - 1;
    const isNews = before === index - 1 || row[before]!.name !== name;
    if (!isNews || freeFrom() > x + width / 2) continue;
    xs[index] = Math.max(x, freeFrom());
    standing.push(index);
  }
  return xs;
}

/** Whether a voice is no longer as loud as its last level says, or comes out of a hairpin. */
function changes(
  { voiceIndex }: StruckBeat,
  before: CarriedDynamics | undefined,
  after: CarriedDynamics,
  leading: Dynamics,
): boolean {
  const last = before?.voices[voiceIndex] ?? UNNAMED;
  const level = levelIn(after, voiceIndex, leading);
  const isFirst = after.leader === voiceIndex && !last.level && after.voices[voiceIndex]?.level !== undefined;
  // Every staff writes its first level, also where another one of its instrument has the same.
  const known = isFirst && level !== FORTE ? FORTE : (last.level ?? ledLevel(after, voiceIndex, leading));
  return level !== known || (last.isInHairpin && !after.voices[voiceIndex]?.isInHairpin);
}

const levelIn = (carried: CarriedDynamics, voiceIndex: number, leading: Dynamics): Dynamics =>
  carried.voices[voiceIndex]?.level ?? ledLevel(carried, voiceIndex, leading);

/** How loud a voice plays that has named no level. */
const ledLevel = ({ leader, voices }: CarriedDynamics, voiceIndex: number, leading: Dynamics): Dynamics =>
  (leader === voiceIndex ? undefined : voices[leader]?.level) ?? leading;

/** Whether a voice is a little softer than the one that leads it. As long as it stays so, one mark tells both. */
function accompanies(voiceIndex: number, carried: CarriedDynamics | undefined, leading: Dynamics): boolean {
  const own = carried?.voices[voiceIndex]?.level;
  if (!carried || !own) return false;
  return DYNAMICS.indexOf(levelIn(carried, carried.leader, leading)) - DYNAMICS.indexOf(own) === 1;
}

const hasDynamics = ({ voices }: BarModel): boolean =>
  voices.some(({ beats }) => beats.some(({ dynamics, crescendo }) => dynamics || crescendo));

/**
 * What the voices of a staff bring along into each bar. Bars that begin alike share one record. Into one where nothing is
 * struck they bring nothing: it stays as it is when a note is written before it.
 */
export function dynamicsCarry(bars: readonly BarModel[]): readonly (CarriedDynamics | undefined)[] {
  let current: CarriedDynamics | undefined;
  return bars.map((bar) => {
    const struck = struckBeats(bar);
    const atStart = struck.length > 0 ? current : undefined;
    for (const beat of struck) current = advance(current, beat);
    return atStart;
  });
}

/** The same record when nothing changes. */
function advance(
  carried: CarriedDynamics | undefined,
  { voiceIndex, beat: { dynamics, crescendo } }: StruckBeat,
): CarriedDynamics {
  const before = carried?.voices[voiceIndex];
  const level = dynamics ?? (before?.level && FORTE);
  const isInHairpin = crescendo !== undefined;
  if (carried && before?.level === level && before?.isInHairpin === isInHairpin) return carried;
  const voices = [...(carried?.voices ?? [])];
  voices[voiceIndex] = level || isInHairpin ? { level, isInHairpin } : UNNAMED;
  return { leader: carried?.leader ?? voiceIndex, voices };
}

interface StruckBeat {
  readonly beat: BeatModel;
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly tick: number;
}

/** The beats of a bar that are struck or name a level, in the order of time. */
const struckBeats = remember(({ voices }: BarModel): readonly StruckBeat[] => {
  const struck = voices.flatMap((voice, voiceIndex) => {
    const starts = beatStarts(voice);
    return voice.beats.flatMap((beat, beatIndex) => {
      const isHeard = beat.dynamics || beat.notes.some((note) => !note.tiedToPrevious);
      return !beat.isRest && isHeard ? [{ beat, voiceIndex, beatIndex, tick: starts[beatIndex]! }] : [];
    });
  });
  return voices.length < 2 ? struck : struck.sort((a, b) => a.tick - b.tick || a.voiceIndex - b.voiceIndex);
});

/**
 * By bar, how loud the upper staff of an instrument plays that leads this one, when this one writes a level. Only where it
 * matters: where that may be a voice's first.
 */
export function leadingDynamics(
  song: SongModel,
  trackIndex: number,
  carried: readonly (CarriedDynamics | undefined)[],
): readonly (Dynamics | undefined)[] | undefined {
  const head = groupHeadIndex(song, trackIndex);
  if (head === trackIndex) return undefined;
  return song.tracks[trackIndex]!.bars.map((bar, barIndex) => {
    const voices = carried[barIndex]?.voices;
    const isLed = !voices?.every((voice) => voice?.level);
    let isInHairpin = voices?.some((voice) => voice?.isInHairpin) ?? false;
    if (!isLed || !(hasDynamics(bar) || isInHairpin)) return undefined;
    const isWritten = ({ beat }: StruckBeat) => {
      const isBehind = isInHairpin && !beat.crescendo;
      isInHairpin = beat.crescendo !== undefined;
      return beat.dynamics || isBehind;
    };
    const { tick = 0 } = struckBeats(bar).find(isWritten) ?? {};
    const place = { trackIndex: head, barIndex, voiceIndex: 0 };
    const starts = beatStarts(voiceAt(song, place) ?? { beats: [] });
    return dynamicsAt(song, { ...place, beatIndex: starts.findLastIndex((start) => start <= tick) });
  });
}
