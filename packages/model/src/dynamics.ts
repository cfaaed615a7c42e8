import type { BeatAddress, VoiceAddress } from "./addresses.ts";
import { getBeat, prevBeat, voiceAt } from "./places.ts";
import type { BarModel, VoiceModel } from "./records/bar.ts";
import { DYNAMICS, type Dynamics } from "./records/beat.ts";
import type { SongModel } from "./records/song.ts";
import { beatStarts } from "./time/durations.ts";
import { simileMarkAt, staffGroups } from "./tracks.ts";
import { clampIndex, isSameValue, leadingCount, remember } from "./values.ts";

/*
 * How loud the notes of a song are written. A beat that names no level is *f*. But a voice that hasn't named any yet
 * is as loud as the one that leads it: the first to play on its staff, or of the whole instrument.
 */

/** How loud the beat is written, hairpins apart; for a rest, how loud a note is that sounds on there. */
export function dynamicsAt(song: SongModel, address: BeatAddress): Dynamics {
  const beat = getBeat(song, address);
  if (beat?.dynamics && !beat.isRest) return beat.dynamics;
  return levelIn(song, leadingVoice(song, address), address) ?? "f";
}

/** The voice whose levels hold for the beat: mostly its own. */
export function leadingVoice(song: SongModel, address: BeatAddress): VoiceLine {
  const { onStaff, ofInstrument } = leadersOf(song)[address.trackIndex]!;
  const hasLevel = (voice: VoiceLine) => levelIn(song, voice, address) !== undefined;
  return [address, onStaff].find(hasLevel) ?? ofInstrument;
}

/**
 * The `dynamics` of a new note at the address: those that were chosen at the rest there. Else it gets as loud as the last
 * notes before it in its voice, across rests and bar lines, and as far as a hairpin leads them; the first one goes by the
 * rest that it replaces. Undefined where it need not name any.
 */
export function dynamicsOfNewNote(song: SongModel, address: BeatAddress): Dynamics | undefined {
  const rest = getBeat(song, address);
  if (rest?.chosenDynamics) return rest.chosenDynamics;
  const last = changeIn(song, address, address, -1);
  let before = prevBeat(song, address);
  while (before && getBeat(song, before)!.isRest) before = prevBeat(song, before);
  const { crescendo } = (before && getBeat(song, before)) ?? {};
  const step = !crescendo || rest?.crescendo ? 0 : crescendo === "crescendo" ? 1 : -1;
  const written = last ? last.level : rest?.dynamics;
  const level = step ? louderBy(step, written ?? dynamicsAt(song, before!)) : written;
  return level === "f" ? undefined : level;
}

const louderBy = (step: number, level: Dynamics): Dynamics =>
  DYNAMICS[clampIndex(DYNAMICS.indexOf(level) + step, DYNAMICS.length)]!;

/**
 * How many bars of a track, from its first on, may have beats that go with other voices in one song than in the other: none
 * where all go with the same ones. Behind them each voice has named levels of its own in both songs.
 */
export function barsLedOtherwise(a: SongModel, b: SongModel, trackIndex: number): number {
  const [inA, inB] = [a, b].map(({ tracks }) => levelChanges(tracks[trackIndex]!.bars)) as [Levels, Levels];
  const isLedAlike =
    isSameValue(leadersOf(a)[trackIndex], leadersOf(b)[trackIndex]) &&
    isSameValue(inA.map(firstNamed), inB.map(firstNamed));
  if (isLedAlike) return 0;
  const playing = [...inA, ...inB].filter((changes) => changes.length > 0);
  return 1 + Math.max(...playing.map((changes) => firstNamed(changes).barIndex ?? Number.POSITIVE_INFINITY));
}

/** Where a voice names its first level. */
const firstNamed = (changes: Levels[number]) => {
  const { barIndex, tick } = changes.find(({ level }) => level) ?? {};
  return { barIndex, tick };
};

/** One voice of a track, from the song's start to its end. */
type VoiceLine = Pick<VoiceAddress, "trackIndex" | "voiceIndex">;

/** The level in force in a voice where a beat starts; undefined as long as it has named none. */
const levelIn = (song: SongModel, voice: VoiceLine, beat: BeatAddress): Dynamics | undefined =>
  changeIn(song, voice, beat)?.level;

/** The last change of level up to the start of a beat, or some ticks off; undefined before the voice's first note. */
function changeIn(
  song: SongModel,
  { trackIndex, voiceIndex }: VoiceLine,
  beat: BeatAddress,
  offset = 0,
): LevelChange | undefined {
  const { barIndex, beatIndex } = beat;
  const tick = offset + (beatStarts(voiceAt(song, beat) ?? { beats: [] })[beatIndex] ?? 0);
  const isOver = (change: LevelChange) =>
    change.barIndex < barIndex || (change.barIndex === barIndex && change.tick <= tick);
  const changes = levelChanges(song.tracks[trackIndex]!.bars)[voiceIndex] ?? [];
  return changes[leadingCount(changes, isOver) - 1];
}

interface Leaders {
  readonly onStaff: VoiceLine;
  readonly ofInstrument: VoiceLine;
}

/** Who leads on each track. */
const leadersOf = remember((song: SongModel): readonly Leaders[] =>
  staffGroups(song).flatMap((group) => {
    const ofInstrument = firstToPlay(song, group);
    return group.map((trackIndex) => ({ onStaff: firstToPlay(song, [trackIndex]), ofInstrument }));
  }),
);

/** The voice that is struck first on these staves, the upper one of several. */
function firstToPlay(song: SongModel, trackIndexes: readonly number[]): VoiceLine {
  const voices = trackIndexes.flatMap((trackIndex) =>
    levelChanges(song.tracks[trackIndex]!.bars).flatMap(([start], voiceIndex) =>
      start ? [{ trackIndex, voiceIndex, start }] : [],
    ),
  );
  const [first] = voices.sort(({ start: a }, { start: b }) => a.barIndex - b.barIndex || a.tick - b.tick);
  return first ?? { trackIndex: trackIndexes[0]!, voiceIndex: 0 };
}

/** Where a voice comes to another level; the first entry is where it begins. */
interface LevelChange {
  readonly barIndex: number;
  readonly tick: number;
  /** Undefined until a note names one. */
  readonly level: Dynamics | undefined;
}

/** The changes of each voice of a staff. */
type Levels = readonly (readonly LevelChange[])[];

/** What stands under a simile mark isn't heard. */
const levelChanges = remember((bars: readonly BarModel[]): Levels => {
  const voices: LevelChange[][] = [];
  bars.forEach((bar, barIndex) => {
    if (bar.simileMark && simileMarkAt(bars, barIndex)) return;
    bar.voices.forEach((voice, voiceIndex) => {
      voices[voiceIndex] ??= [];
      addChanges(voices[voiceIndex], voice, barIndex);
    });
  });
  return voices;
});

function addChanges(changes: LevelChange[], voice: VoiceModel, barIndex: number): void {
  let starts: readonly number[] | undefined;
  voice.beats.forEach(({ isRest, dynamics, notes }, beatIndex) => {
    // A note that only sounds on says nothing of its own.
    if (isRest || (!dynamics && notes.every(({ tiedToPrevious }) => tiedToPrevious))) return;
    const last = changes.at(-1);
    const level = dynamics ?? (last?.level && "f");
    if (last && last.level === level) return;
    starts ??= beatStarts(voice);
    changes.push({ barIndex, tick: starts[beatIndex]!, level });
  });
}
