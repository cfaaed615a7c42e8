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
  const add = ({ voiceIndex, beatIndex, tick }: StruckBeat, level: Dynamics) => {
    const last = marks.at(-1);
    if (last?.level === level && last.voiceIndex !== voiceIndex) return;
    marks.push({ voiceIndex, beatIndex, tick, level, stack: last?.tick === tick ? last.stack + 1 : 0 });
  };
  const struck = struckBeats(bar);
  let state = carried;
  let atMoment = { tick: 0, before: carried };
  for (const beat of struck) {
    const { voiceIndex, tick } = beat;
    if (tick > atMoment.tick) atMoment = { tick, before: state };
    const before = state?.voices[voiceIndex] ?? UNNAMED;
    state = advance(state, beat);
    const after = state.voices[voiceIndex]!;
    const { leader } = state;
    const led = (leader === voiceIndex ? undefined : state.voices[leader]?.level) ?? leading;
    const level = after.level ?? led;
    const isFirst = leader === voiceIndex && !before.level && after.level !== undefined;
    // Every staff writes its first level, also where another one of its instrument has the same.
    const known = isFirst && level !== FORTE ? FORTE : (before.level ?? led);
    if (level === known && (!before.isInHairpin || after.isInHairpin)) continue;
    if (leader !== voiceIndex) {
      const melody = struck.find((other) => other.voiceIndex === leader && other.tick >= tick);
      const next = melody && melody.tick > tick ? advance(state, melody) : state;
      if (accompanies(voiceIndex, atMoment.before) && accompanies(voiceIndex, next)) continue;
      // What both played until now is written nowhere: the new level would be taken for that of both.
      const isAlone = known === FORTE && led === FORTE && level !== FORTE;
      if (isAlone && melody?.tick === tick) add(melody, led);
    }
    add(beat, level);
  }
  return marks;
}

/** Whether a voice is a little softer than the one that leads it. As long as it stays so, one mark tells both. */
function accompanies(voiceIndex: number, carried: CarriedDynamics | undefined): boolean {
  const [melody, own] = [carried?.voices[carried.leader]?.level, carried?.voices[voiceIndex]?.level];
  return Boolean(melody && own) && DYNAMICS.indexOf(melody!) - DYNAMICS.indexOf(own!) === 1;
}

const hasDynamics = ({ voices }: BarModel): boolean =>
  voices.some(({ beats }) => beats.some(({ dynamics, crescendo }) => dynamics || crescendo));

/** What the voices of a staff bring along into each bar. Bars that begin alike share one record. */
export function dynamicsCarry(bars: readonly BarModel[]): readonly (CarriedDynamics | undefined)[] {
  let current: CarriedDynamics | undefined;
  return bars.map((bar) => {
    const atStart = current;
    for (const beat of struckBeats(bar)) current = advance(current, beat);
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
 * By bar, how loud the upper staff of an instrument plays that leads this one. Only where it matters: where a voice may
 * name its first level.
 */
export function leadingDynamics(
  song: SongModel,
  trackIndex: number,
  carried: readonly (CarriedDynamics | undefined)[],
): readonly (Dynamics | undefined)[] | undefined {
  const head = groupHeadIndex(song, trackIndex);
  if (head === trackIndex) return undefined;
  return song.tracks[trackIndex]!.bars.map((bar, barIndex) => {
    const isLed = !carried[barIndex]?.voices.every((voice) => voice?.level);
    if (!isLed || !hasDynamics(bar)) return undefined;
    return dynamicsAt(song, { trackIndex: head, barIndex, voiceIndex: 0, beatIndex: 0 });
  });
}
