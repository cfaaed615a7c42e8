import type { BeatAddress, VoiceAddress } from "./addresses.ts";
import { getBeat, voiceAt } from "./places.ts";
import type { BarModel, VoiceModel } from "./records/bar.ts";
import type { Dynamics } from "./records/beat.ts";
import type { SongModel } from "./records/song.ts";
import { beatStarts, voiceBeatOffsetTicks } from "./time/durations.ts";
import { groupMemberIndexes, simileMarkAt } from "./tracks.ts";
import { leadingCount, remember } from "./values.ts";

/*
 * How loud the notes of a song are written. A beat that names no level is *f*. But a voice that hasn't named any yet
 * is as loud as the one that leads it: the first to play on its staff, or of the whole instrument.
 */

/** How loud the beat is written, hairpins apart; for a rest, how loud a note is that sounds on there. */
export function dynamicsAt(song: SongModel, address: BeatAddress): Dynamics {
  const beat = getBeat(song, address);
  if (beat?.dynamics && !beat.isRest) return beat.dynamics;
  const moment = momentOf(song, address);
  return levelAt(song, { ...moment, ...leadingVoice(song, address) }) ?? "f";
}

/** The voice whose levels hold for the beat: mostly its own. */
export function leadingVoice(song: SongModel, address: BeatAddress): VoiceAddress {
  const moment = momentOf(song, address);
  const { trackIndex, barIndex, voiceIndex } = address;
  const own = { trackIndex, barIndex, voiceIndex };
  if (levelAt(song, moment)) return own;
  const onStaff = { ...own, ...firstToPlay(song, [trackIndex]) };
  if (levelAt(song, { ...moment, ...onStaff })) return onStaff;
  return { ...own, ...firstToPlay(song, groupMemberIndexes(song, trackIndex)) };
}

/**
 * The `dynamics` with which a new note at the address is as loud as the last notes before it in its voice, across
 * rests and bar lines. Undefined where it need not name any.
 */
export function dynamicsOfNewNote(song: SongModel, address: BeatAddress): Dynamics | undefined {
  const moment = momentOf(song, address);
  const level = levelAt(song, { ...moment, tick: moment.tick - 1 });
  return level === "f" ? undefined : level;
}

/** A tick of a bar, in one of its voices. */
interface Moment extends VoiceAddress {
  readonly tick: number;
}

const momentOf = (song: SongModel, address: BeatAddress): Moment => ({
  trackIndex: address.trackIndex,
  barIndex: address.barIndex,
  voiceIndex: address.voiceIndex,
  tick: voiceBeatOffsetTicks(voiceAt(song, address)?.beats ?? [], address.beatIndex),
});

/** The level in force in a voice; undefined as long as it has named none. */
function levelAt(song: SongModel, { trackIndex, barIndex, voiceIndex, tick }: Moment): Dynamics | undefined {
  const changes = levelChanges(song.tracks[trackIndex]!.bars)[voiceIndex] ?? [];
  const isOver = (change: LevelChange) =>
    change.barIndex < barIndex || (change.barIndex === barIndex && change.tick <= tick);
  return changes[leadingCount(changes, isOver) - 1]?.level;
}

/** The voice that is struck first on these staves, the upper one of several; undefined when none is. */
function firstToPlay(song: SongModel, trackIndexes: readonly number[]) {
  const [first] = trackIndexes
    .flatMap((trackIndex) =>
      levelChanges(song.tracks[trackIndex]!.bars).flatMap(([start], voiceIndex) =>
        start ? [{ trackIndex, voiceIndex, start }] : [],
      ),
    )
    .sort(({ start: a }, { start: b }) => a.barIndex - b.barIndex || a.tick - b.tick);
  return first && { trackIndex: first.trackIndex, voiceIndex: first.voiceIndex };
}

/** Where a voice comes to another level; the first entry is where it begins. */
interface LevelChange {
  readonly barIndex: number;
  readonly tick: number;
  /** Undefined until a note names one. */
  readonly level: Dynamics | undefined;
}

/** The changes of each voice of a staff. What stands under a simile mark isn't heard. */
const levelChanges = remember((bars: readonly BarModel[]): readonly (readonly LevelChange[])[] => {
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
