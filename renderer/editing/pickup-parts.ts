import {
  type BeatAddress,
  type BeatModel,
  type CommandResult,
  clampSelection,
  groupVoiceTuplets,
  isCollapsed,
  isPickup,
  isPlainRest,
  isSameValue,
  isSameVoice,
  isSilent,
  placeAfter,
  type Selection,
  type SongChange,
  type SongModel,
  TICK_TOLERANCE,
  timeSignatureAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { type SongWithHistory, stepsTo } from "./history.ts";
import { restsInFront, restsLasting } from "./rests.ts";
import { keyOfPlace, spliceAt, spliceBeats } from "./steps.ts";

/*
 * The parts of a pickup, all voices that play in it, lead to one bar line. Where one gets longer or shorter, rests in front
 * keep the notes together that were so before. Silence with which all would then begin goes again.
 */

/**
 * For every edit: where a part makes the pickup longer, the others begin later by that. Where a rest is put before a note that
 * has one already, which the others need no more, the song stays as it was, and the cursor goes to that rest.
 */
export function alignPickups(state: SongWithHistory, result: CommandResult): CommandResult {
  const { model: before, selection } = state;
  const kept = withOthersDelayed(state, result);
  if (kept === result || !isSameValue(kept.model, before)) return kept;
  const { focus } = kept.selection;
  const isRestBefore = isSameValue(selection.focus, { ...focus, beatIndex: focus.beatIndex + 1 });
  return isRestBefore
    ? { ...kept, model: before }
    : withOthersDelayed(state, result, Number.POSITIVE_INFINITY);
}

/** A rest under the cursor stays: it is there to be written on. */
const withOthersDelayed = (state: SongWithHistory, result: CommandResult, silence?: number): CommandResult =>
  result.model.masterBars.reduce((led, masterBar, barIndex) => {
    if (!isPickup(masterBar) || !isPickup(state.model.masterBars[barIndex])) return led;
    const now = partsOf(state.model, barIndex);
    const edited = partsOf(led.model, barIndex);
    const others = edited.filter(({ beats }) => now.some((part) => part.beats === beats));
    if (others.length === Math.max(now.length, edited.length)) return led;
    const old = partsBeforeRow(state, barIndex, others);
    const kept = others.reduce((song, part) => withRestsOf(song, part, old), led);
    const parts = partsOf(kept.model, barIndex);
    const gained = longest(parts) - longest(old);
    if (old.length === 0 || gained <= TICK_TOLERANCE) return kept;
    const { focus } = result.selection;
    const delayed = parts.map((part) => {
      const delay = others.some((other) => isSameVoice(other, part)) ? gained : 0;
      const isAtCursor = isCollapsed(result.selection) && isSameVoice(focus, part);
      return { part, delay, silence: silenceOf(part, isAtCursor ? focus.beatIndex : undefined) + delay };
    });
    return withDelays(kept, delayed, silence ?? commonSilence(now));
  }, result);

/**
 * What the pickup held before several edits of one part in a row, as far as the others did nothing but wait since then. So these
 * edits are as if made at once, and nobody waits for a length that is gone.
 */
function partsBeforeRow(state: SongWithHistory, barIndex: number, others: readonly Part[]): readonly Part[] {
  const isOther = (place: BeatAddress) => others.some((part) => isSameVoice(part, place));
  const steps = stepsTo(state);
  const last = steps.findLastIndex(
    ({ isByClient, end }) => isByClient || isOther(end.anchor) || isOther(end.focus),
  );
  const haveWaitedSince = (song: SongModel) => {
    const first = partsOf(song, barIndex);
    return others.every((part) =>
      first.some(
        (old) =>
          isSameVoice(old, part) &&
          restTicks(old) <= restTicks(part) &&
          isSameValue(musicOf(old), musicOf(part)),
      ),
    );
  };
  const { model } = steps.slice(last + 1).find((step) => haveWaitedSince(step.model)) ?? state;
  return partsOf(model, barIndex);
}

/** The result with the rests in front of a part that it had among the old ones. */
function withRestsOf(result: CommandResult, part: Part, parts: readonly Part[]): CommandResult {
  const old = parts.find((other) => isSameVoice(other, part))!;
  return isSameValue(old.beats, part.beats)
    ? result
    : spliceBeats(result, part, restCount(part), old.beats.slice(0, restCount(old)));
}

/**
 * For beats that went from the place on, with their time: a rest in front of their part has those behind them begin when they
 * did. For the last notes there is none, but where all others are silent for it, too: then the pickup gets shorter. So it does by
 * as much of a mere rest in front as all share; where they share none, that part alone begins earlier.
 */
export function closePickup(before: SongModel, result: CommandResult, place: BeatAddress): CommandResult {
  const { barIndex, beatIndex } = place;
  const isOwn = (part: Part) => isSameVoice(part, place);
  const old = partsOf(before, barIndex);
  const parts = partsOf(result.model, barIndex);
  const [own, formerly] = [parts.find(isOwn), old.find(isOwn)];
  if (!isPickup(before.masterBars[barIndex]) || !own || !formerly || parts.length === 1) return result;
  const gone = voiceTotalTicks(formerly) - voiceTotalTicks(own);
  const isMereRest = restTicks(own) + gone <= restTicks(formerly) + TICK_TOLERANCE;
  const silence = isMereRest ? Math.max(0, commonSilence(old) - gone) : commonSilence([own, ...old]);
  const isBefore = !isMereRest && !own.beats.slice(beatIndex).every(isPlainRest);
  const delayed = parts.map((part) => {
    const delay = part === own ? gone : 0;
    return { part, delay, silence: silenceOf(part) + delay };
  });
  const kept = withDelays(result, delayed, silence);
  const saved = longest(old) - longest(partsOf(kept.model, barIndex));
  return isBefore || saved > (isMereRest ? TICK_TOLERANCE : gone - TICK_TOLERANCE) ? kept : result;
}

/** For notes that no longer take time of their own: the silence goes with which all parts of a pickup would begin instead. */
export function withoutNewSilence(
  before: SongModel,
  result: CommandResult,
  { barIndex }: BeatAddress,
): CommandResult {
  const parts = partsOf(result.model, barIndex);
  if (!isPickup(before.masterBars[barIndex]) || parts.length === 0) return result;
  const delayed = parts.map((part) => ({ part, delay: 0, silence: silenceOf(part) }));
  return withDelays(result, delayed, commonSilence(partsOf(before, barIndex)));
}

/** A voice that plays in the bar, from its first beat on. */
interface Part extends BeatAddress {
  readonly beats: readonly BeatModel[];
}

const partsOf = ({ tracks }: SongModel, barIndex: number): readonly Part[] =>
  tracks.flatMap(({ bars }, trackIndex) =>
    (bars[barIndex]?.voices ?? []).flatMap((voice, voiceIndex) =>
      isSilent(voice) ? [] : { trackIndex, barIndex, voiceIndex, beatIndex: 0, beats: voice.beats },
    ),
  );

const longest = (parts: readonly Part[]): number => Math.max(0, ...parts.map(voiceTotalTicks));

/** How many rests the part begins with. */
const restCount = ({ beats }: Part): number => beats.findIndex((beat) => !isPlainRest(beat));

const musicOf = (part: Part) => part.beats.slice(restCount(part));

const restTicks = (part: Part): number => voiceTotalTicks({ beats: part.beats.slice(0, restCount(part)) });

/** The same up to a beat, and without rests that a tuplet needs. */
function silenceOf(part: Part, end = part.beats.length): number {
  const { beats } = part;
  let count = Math.min(end, restCount(part));
  while (count > 0 && openTuplets(beats.slice(count)) > openTuplets(beats)) count -= 1;
  return voiceTotalTicks({ beats: beats.slice(0, count) });
}

function openTuplets(beats: readonly BeatModel[]): number {
  const { idAt, fullIds } = groupVoiceTuplets({ beats });
  return new Set(idAt.filter((id) => id !== undefined && !fullIds.has(id))).size;
}

const commonSilence = (parts: readonly Part[]): number => Math.min(...parts.map((part) => silenceOf(part)));

interface DelayedPart {
  readonly part: Part;
  readonly delay: number;
  /** How long it is silent at first then, as far as that may go. */
  readonly silence: number;
}

/**
 * The result with the parts delayed, but for what makes the silence longer with which all of them begin. That stays where rests
 * would get odd lengths without it.
 */
function withDelays(
  result: CommandResult,
  delayed: readonly DelayedPart[],
  silenceBefore: number,
): CommandResult {
  const tuplets = delayed.flatMap(({ part }) => part.beats.flatMap(({ tuplet }) => tuplet ?? []));
  const signature = timeSignatureAt(result.model.masterBars, delayed[0]!.part.barIndex)!;
  const restsFor = ({ beats }: Part, ticks: number) => {
    const tuplet = tuplets.find((other) => restsLasting(ticks, other));
    return restsInFront(beats, ticks, signature, tuplet);
  };
  const added = Math.min(...delayed.map(({ silence }) => silence)) - silenceBefore;
  const isSpare = delayed.every(({ part, delay }) =>
    delay < added ? restsFor(part, delay - added) : restsLasting(delay - added) || !restsLasting(delay),
  );
  const spare = isSpare ? Math.max(0, added) : 0;
  return delayed.reduce((led, { part, delay }) => {
    const rests = Math.abs(delay - spare) > TICK_TOLERANCE && restsFor(part, delay - spare);
    if (!rests) return led;
    const change = { beats: [spliceAt(part, 0, rests.removed, rests.added.length)] };
    const moved = spliceBeats(led, part, rests.removed, rests.added);
    return withPlaces(moved, change);
  }, result);
}

/** The result with all places that it names where they are now. */
function withPlaces(result: CommandResult, change: SongChange): CommandResult {
  const { model, selection, opposite, deed, coalesceKey } = result;
  const follow = ({ anchor, focus }: Selection) =>
    clampSelection(model, { anchor: placeAfter(change, anchor), focus: placeAfter(change, focus) });
  const [place, now] = [selection, follow(selection)].map(({ focus }) => keyOfPlace(focus));
  return {
    ...result,
    selection: follow(selection),
    ...(coalesceKey && { coalesceKey: coalesceKey.replace(place!, now!) }),
    ...(opposite && { opposite: { ...opposite, at: follow(opposite.at) } }),
    ...(deed?.leaves && { deed: { ...deed, leaves: follow(deed.leaves) } }),
  };
}
