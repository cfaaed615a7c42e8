import {
  type BarModel,
  barCapacityTicks,
  clampPosition,
  collapseTo,
  compact,
  createFollowingBar,
  createFollowingMasterBar,
  DIRECTION_TARGETS,
  DIRECTIONS,
  type Direction,
  type EditCommand,
  insertAt,
  isSameList,
  isSameValue,
  type MasterBarModel,
  mapAllSystemBreaks,
  mapRecords,
  normalizeRange,
  removeAt,
  replaceAt,
  type SongModel,
  type SoundChange,
  shiftSystemBreaksForDelete,
  shiftSystemBreaksForInsert,
  staffGroups,
  type TempoChange,
  type TrackModel,
  timeSignatureAt,
  toMainBeat,
  updateTrackGroup,
  withField,
} from "@quavrelle/model";
import { pedalStateAfter } from "./bar-marks.ts";
import { withoutSimilesAcross } from "./similes.ts";
import { createCapacityResolver, masterBarAtFocus } from "./steps.ts";

/*
 * Bars come and go. What begins in a bar and holds on belongs to the music behind it, and is handed on.
 */

/** Adds a bar of rests after the one under the cursor, in all tracks, and goes there in its voice. */
export const insertBar = (): EditCommand => (state) => {
  const { model, selection } = state;
  const focused = masterBarAtFocus(state);
  const signature = focused && timeSignatureAt(model.masterBars, focused.barIndex);
  if (!signature) return null;
  const barIndex = focused.barIndex + 1;
  const capacity = barCapacityTicks(signature);
  const masterBars = insertAt(model.masterBars, barIndex, followingMasterBar(model.masterBars, barIndex));
  const tracks = model.tracks.map((track) => ({
    ...track,
    bars: insertAt(
      withoutSimilesAcross(track.bars, barIndex),
      barIndex,
      createFollowingBar(track.bars[barIndex - 1], capacity),
    ),
  }));
  const cursor = collapseTo({ ...toMainBeat(selection.focus), barIndex, beatIndex: 0 });
  return {
    model: mapAllSystemBreaks({ ...model, masterBars, tracks }, (breaks) =>
      shiftSystemBreaksForInsert(breaks, barIndex, masterBars.length),
    ),
    selection: cursor,
    label: "command.insertBar",
    change: { bars: { at: barIndex, removed: 0, added: 1 } },
    opposite: { at: cursor, does: "deleteBar" },
  };
};

/** A new bar within an ending belongs to it. */
function followingMasterBar(masterBars: readonly MasterBarModel[], barIndex: number): MasterBarModel {
  const [previous, next] = [masterBars[barIndex - 1], masterBars[barIndex]];
  const following = createFollowingMasterBar(previous);
  const endings = previous?.alternateEndings;
  const isWithinEnding = endings && !previous.repeatEnd && isSameList(endings, next?.alternateEndings);
  return isWithinEnding ? { ...following, alternateEndings: [...endings] } : following;
}

/** The song with so many bars in all its tracks. What a track lacks is filled with rests. */
export function lengthenSong(song: SongModel, barCount: number): SongModel {
  if (barCount <= song.masterBars.length) return song;
  const masterBars = [...song.masterBars];
  while (masterBars.length < barCount) masterBars.push(createFollowingMasterBar(masterBars.at(-1)));
  const capacityOf = createCapacityResolver(song);
  const lengthened = (track: TrackModel): TrackModel => {
    const last = track.bars.at(-1);
    const missing = Array.from({ length: barCount - track.bars.length }, (_, index) =>
      createFollowingBar(last, capacityOf(track.bars.length + index)),
    );
    return missing.length > 0 ? { ...track, bars: [...track.bars, ...missing] } : track;
  };
  return { ...song, masterBars, tracks: song.tracks.map(lengthened) };
}

/** Removes every bar that the selection touches from all tracks. Of all bars a silent one stays; the only one stays as it is. */
export const deleteBar = (): EditCommand => (state) => {
  const { model, selection } = state;
  const { startBarIndex: at, endBarIndex } = normalizeRange(selection);
  const barCount = model.masterBars.length;
  if (barCount === 1 || endBarIndex >= barCount) return null;
  const removed = endBarIndex + 1 - at;
  const isAll = removed === barCount;
  let changed = isAll ? withSilentBar(model) : model;
  for (let left = isAll ? 0 : removed; left > 0; left -= 1) changed = withoutSongBar(changed, at);
  const position = { ...toMainBeat(selection.focus), barIndex: at, beatIndex: 0 };
  return {
    model: changed,
    selection: collapseTo(clampPosition(changed, position)),
    label: "command.deleteBar",
    change: { bars: { at, removed, added: isAll ? 1 : 0 } },
    deed: { at: selection, does: "deleteBar" },
  };
};

/** The song with nothing but a silent bar, in the metre and the key in which it began. */
function withSilentBar(song: SongModel): SongModel {
  const [first = {}] = song.masterBars;
  const { timeSignature, timeSignatureCommon, keySignature } = first;
  const tempoChanges = first.tempoChanges?.filter(({ position }) => position === 0);
  const masterBar = compact<MasterBarModel>({
    ...createFollowingMasterBar(first),
    ...{ timeSignature, timeSignatureCommon, keySignature },
    tempoChanges: tempoChanges?.length ? tempoChanges : undefined,
  });
  const capacity = barCapacityTicks(timeSignatureAt(song.masterBars, 0)!);
  const tracks = song.tracks.map((track) => {
    const keySignature = track.bars[0]?.keySignature;
    return {
      ...track,
      bars: [compact<BarModel>({ ...createFollowingBar(track.bars[0], capacity), keySignature })],
    };
  });
  return mapAllSystemBreaks({ ...song, masterBars: [masterBar], tracks }, () => undefined);
}

/** The song without one of its bars. All that follows means what it did. */
function withoutSongBar(song: SongModel, barIndex: number): SongModel {
  const masterBars = withoutMasterBar(song, barIndex);
  const tracks = song.tracks.map((track) => withoutBar(track, barIndex));
  const shortened = { ...song, masterBars, tracks };
  const sounding = barIndex === 0 ? withFirstSounds(shortened) : shortened;
  return mapAllSystemBreaks(sounding, (breaks) =>
    shiftSystemBreaksForDelete(breaks, barIndex, masterBars.length),
  );
}

/*
 * What all tracks share at a bar that goes.
 */

/** What opened in the bar opens in the next one, what closed there closes in the one before. */
function withoutMasterBar(song: SongModel, barIndex: number): readonly MasterBarModel[] {
  const masterBars = withoutEnding(song.masterBars, barIndex);
  const gone = masterBars[barIndex]!;
  const tempoChanges = tempoBehind(song, barIndex);
  const changed = mapRecords(masterBars, (bar, index) => {
    if (index === barIndex - 1) return sameOr(bar, closing(bar, gone));
    if (index === barIndex + 1) return sameOr(bar, opening(bar, gone, tempoChanges));
    return bar;
  });
  return removeAt(changed, barIndex);
}

/** The record itself when the other says the same. */
const sameOr = <Model>(record: Model, changed: Model): Model =>
  isSameValue(record, changed) ? record : changed;

const opening = (
  bar: MasterBarModel,
  gone: MasterBarModel,
  tempoChanges: readonly TempoChange[] | undefined,
): MasterBarModel =>
  compact<MasterBarModel>({
    ...bar,
    timeSignature: bar.timeSignature ?? gone.timeSignature,
    timeSignatureCommon: bar.timeSignature ? bar.timeSignatureCommon : gone.timeSignatureCommon,
    keySignature: bar.keySignature ?? gone.keySignature,
    section: bar.section ?? gone.section,
    barLineLeft: bar.barLineLeft ?? gone.barLineLeft,
    // A passage of one bar goes with it.
    repeatStart: bar.repeatStart ?? (gone.repeatEnd ? undefined : gone.repeatStart),
    directions: bothDirections(bar, gone, isOpening),
    tempoChanges,
  });

function closing(bar: MasterBarModel, gone: MasterBarModel): MasterBarModel {
  // One or the other says how the bar's line looks.
  const { isDoubleBar, barLineRight } = bar.isDoubleBar || bar.barLineRight ? bar : gone;
  return compact<MasterBarModel>({
    ...bar,
    repeatEnd: bar.repeatEnd ?? (gone.repeatStart ? undefined : gone.repeatEnd),
    isDoubleBar,
    barLineRight,
    directions: bothDirections(bar, gone, (direction) => !isOpening(direction)),
  });
}

/** The signs that jumps lead to stand where music begins. Fine ends it, as the jumps do. */
const isOpening = (direction: Direction): boolean =>
  direction !== "fine" && DIRECTION_TARGETS.some((target) => target === direction);

function bothDirections(
  { directions = [] }: MasterBarModel,
  gone: MasterBarModel,
  isHandedOn: (direction: Direction) => boolean,
): readonly Direction[] | undefined {
  const all = [...directions, ...(gone.directions ?? []).filter(isHandedOn)];
  return all.length > 0 ? DIRECTIONS.filter((direction) => all.includes(direction)) : undefined;
}

/**
 * The bars, of which one is to go, with endings that still say when each is played. What is left of the bar's own
 * ending goes on. Behind a whole one the others move up; one that is left alone behind its repeat needs no number.
 */
function withoutEnding(masterBars: readonly MasterBarModel[], barIndex: number): readonly MasterBarModel[] {
  const { alternateEndings: endings, ...gone } = masterBars[barIndex]!;
  if (!endings || isSameList(endings, masterBars[barIndex - 1]?.alternateEndings)) return masterBars;
  const behind = masterBars.slice(barIndex + 1);
  const nextMark = behind.find((bar) => bar.alternateEndings || bar.repeatStart || bar.repeatEnd);
  const goesOn = nextMark?.alternateEndings
    ? isSameList(endings, nextMark.alternateEndings)
    : nextMark?.repeatEnd !== undefined && !nextMark.repeatStart;
  if (!gone.repeatEnd && goesOn)
    return masterBars.with(barIndex + 1, withField(behind[0]!, "alternateEndings", endings));

  const passageEnd = behind.findIndex((bar) => bar.repeatStart);
  const others = passageEnd < 0 ? behind : behind.slice(0, passageEnd);
  const isRepeatedLater = others.some((bar) => bar.repeatEnd);
  const isLeftAlone = endings.includes(1) && !isRepeatedLater;
  const movedUp = (bar: MasterBarModel): MasterBarModel => {
    const left = isLeftAlone ? [] : bar.alternateEndings?.filter((ending) => !endings.includes(ending));
    const moved = left?.map((ending) => ending - endings.filter((other) => other < ending).length);
    return withField(bar, "alternateEndings", moved?.length ? moved : null);
  };
  return [
    ...masterBars.slice(0, barIndex),
    isRepeatedLater ? withField(gone, "repeatEnd", null) : gone,
    ...others.map(movedUp),
    ...behind.slice(others.length),
  ];
}

/** The tempo changes of the bar behind one that goes. It begins in the tempo that was reached there. */
function tempoBehind(
  { masterBars, tempoBpm }: SongModel,
  barIndex: number,
): readonly TempoChange[] | undefined {
  const { tempoChanges: own = [] } = masterBars[barIndex + 1] ?? {};
  const reached = masterBars[barIndex]!.tempoChanges?.at(-1);
  const before = masterBars
    .slice(0, barIndex)
    .findLast((bar) => bar.tempoChanges)
    ?.tempoChanges?.at(-1);
  const isKept = reached?.bpm === (before?.bpm ?? tempoBpm) && reached.isLinear === before?.isLinear;
  const all = !reached || isKept || own[0]?.position === 0 ? own : [{ ...reached, position: 0 }, ...own];
  return all.length > 0 ? all : undefined;
}

/*
 * What a track has of its own at a bar that goes.
 */

/** The bars behind it keep the key, the pedal and the sound that they had from it. */
function withoutBar(track: TrackModel, barIndex: number): TrackModel {
  const gone = track.bars[barIndex]!;
  const written = withoutSimilesAcross(withoutSimilesAcross(track.bars, barIndex + 1), barIndex);
  const bars = removeBarKeepingPedals(written, barIndex);
  const next = bars[barIndex];
  if (!next) return { ...track, bars };
  const keySignature = next.keySignature ?? gone.keySignature;
  const soundChanges = soundBehind(track, barIndex);
  const handedOn = compact<BarModel>({ ...next, keySignature, soundChanges });
  return { ...track, bars: bars.with(barIndex, sameOr(next, handedOn)) };
}

/** At the very start the track's own sound counts: it becomes that of the bar which is the first one now. */
const withFirstSounds = (song: SongModel): SongModel =>
  staffGroups(song).reduce((changed, [head]) => {
    const { bars, isPercussion } = song.tracks[head!]!;
    const first = bars[0]!.soundChanges?.findLast(({ position }) => position === 0);
    if (!first || isPercussion) return changed;
    const { midiProgram, midiBank } = first;
    return updateTrackGroup(changed, head!, (track) =>
      withField(withField(track, "midiProgram", midiProgram), "midiBank", midiBank),
    );
  }, song);

/** The changes of sound of the bar behind one that goes. It begins with the sound that was reached there. */
function soundBehind(track: TrackModel, barIndex: number): readonly SoundChange[] | undefined {
  const { soundChanges: own } = track.bars[barIndex + 1]!;
  const reached = soundAfter(track, barIndex + 1);
  const before = soundAfter(track, barIndex);
  const isKept =
    reached.midiProgram === before.midiProgram && (reached.midiBank ?? 0) === (before.midiBank ?? 0);
  if (!("position" in reached) || isKept || own?.[0]?.position === 0) return own;
  return [{ ...reached, position: 0 }, ...(own ?? [])];
}

/** With which sound the track goes on behind so many bars. */
function soundAfter({ bars, ...track }: TrackModel, barCount: number): SoundChange | TrackSound {
  const changes = bars
    .slice(0, barCount)
    .flatMap(({ soundChanges = [] }, index) =>
      soundChanges.filter(({ position }) => index > 0 || position > 0),
    );
  return changes.at(-1) ?? track;
}

type TrackSound = Pick<TrackModel, "midiProgram" | "midiBank">;

/** The bars without one of them. The pedal stays as it was for the music that follows. */
function removeBarKeepingPedals(bars: readonly BarModel[], barIndex: number): readonly BarModel[] {
  const remaining = removeAt(bars, barIndex);
  const before = pedalStateAfter(bars.slice(0, barIndex));
  const type = pedalStateAfter(bars.slice(0, barIndex + 1));
  if (type === before) return remaining;

  const next = remaining[barIndex];
  if (next) {
    const sustainPedals = [{ position: 0, type }, ...(next.sustainPedals ?? [])];
    return replaceAt(remaining, barIndex, { ...next, sustainPedals });
  }
  const last = remaining.at(-1);
  if (!last || type === "down") return remaining;
  const sustainPedals = [...(last.sustainPedals ?? []), { position: 1, type }];
  return replaceAt(remaining, remaining.length - 1, { ...last, sustainPedals });
}
