import {
  type BeatModel,
  barCapacityTicks,
  beatDurationTicks,
  beatStarts,
  type CommandResult,
  type CursorPosition,
  clampIndex,
  clampPosition,
  collapseTo,
  compact,
  type EditCommand,
  type EditState,
  getBeat,
  isCollapsed,
  isExemptBar,
  isPickup,
  isSilentBar,
  lackingTicks,
  lacksBeat,
  leadingCount,
  type SongModel,
  timeSignatureAt,
  toMainBeat,
  type VoiceAddress,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { endPickupWith, restsBehind, restsToComplete } from "./rests.ts";
import { createCapacityResolver, spliceBeats } from "./steps.ts";

/*
 * The cursor can stand within a rest, where another voice or track has a beat. What is entered there begins at that moment.
 */

/**
 * The moment in another voice at which the beat at the position begins, or so many ticks before: the beat that sounds there
 * then. Where no rests lead to it within a rest, as under the second note of a triplet, it is the moment of the beat before.
 */
export function atSameTime(
  song: SongModel,
  position: CursorPosition,
  { trackIndex, barIndex, voiceIndex }: VoiceAddress,
  early = 0,
): CursorPosition {
  const startsIn = (address: VoiceAddress) => beatStarts(voiceAt(song, address) ?? { beats: [] });
  const time = (startsIn(position)[position.beatIndex] ?? 0) + (position.offset ?? 0) - early;
  const place = { ...toMainBeat(position), trackIndex, barIndex, voiceIndex };
  const starts = startsIn(place);
  // The last one is where the voice ends, and a place only for a cursor that can write there.
  const placeCount = early === 0 && lacksBeat(song, place) ? starts.length : starts.length - 1;
  const beatIndex = clampIndex(leadingCount(starts, (start) => start <= time) - 1, placeCount);
  const moment = clampPosition(song, { ...place, beatIndex, offset: time - starts[beatIndex]! });
  if (!moment.offset || withDividedRest({ model: song, selection: collapseTo(moment) })) return moment;
  if (position.beatIndex === 0 || early > 0) return toMainBeat(moment);
  const beatBefore = { ...toMainBeat(position), beatIndex: position.beatIndex - 1 };
  const before = atSameTime(song, beatBefore, { trackIndex, barIndex, voiceIndex });
  return before.beatIndex === beatIndex ? before : toMainBeat(moment);
}

/** Counted from 1: the beat at the cursor, or the one that will begin there with what is entered. */
export function beatNumberAt(song: SongModel, cursor: CursorPosition): number {
  const divided = cursor.offset && withDividedRest({ model: song, selection: collapseTo(cursor) });
  return (divided ? divided.selection.focus : cursor).beatIndex + 1;
}

/**
 * The command for what is entered at the cursor: a rest in which that stands is divided there. Where there is no beat, one as
 * long as what the bar lacks takes it, but for what is inserted, which takes no time from rests. A silent pickup or bar in free
 * time has no length yet, and a pickup that has notes ends with what is entered behind them.
 */
export const atMoment =
  (command: EditCommand, isInserted = false): EditCommand =>
  (state) => {
    const divided = withDividedRest(state, isInserted);
    const result = command({ ...state, ...divided });
    if (!divided || !result) return result;
    const { focus } = result.selection;
    const isBehind = !getBeat(state.model, state.selection.focus) && focus.beatIndex > 0;
    const entered = withChangesOf(divided, result);
    return isBehind ? endPickupWith(entered, focus) : entered;
  };

/** With the cursor at the start of a rest. Null where it is at that of a beat, and where no rests can tell the moment. */
function withDividedRest({ model, selection }: EditState, isInserted = false): CommandResult | null {
  const { focus } = selection;
  const { offset = 0, barIndex, beatIndex } = focus;
  const signature = timeSignatureAt(model.masterBars, barIndex);
  const { beats = [] } = voiceAt(model, focus) ?? {};
  const rest = beats[beatIndex];
  const isEndless = isExemptBar(model.masterBars[barIndex]) && isSilentBar(model, barIndex);
  const isReady = offset === 0 && (rest || isInserted || (beats.length === 0 && isEndless));
  if (isReady || !isCollapsed(selection) || !signature) return null;
  const length = rest ? beatDurationTicks(rest) : ticksBehind(model, focus);
  const before = beats.slice(0, beatIndex);
  const ahead = restsBehind(before, offset, signature);
  const [next, ...behind] = restsBehind([...before, ...ahead], length - offset, signature);
  if (!next) return null;
  // The note that is entered there gets as loud as in the whole rest.
  const { dynamics, chosenDynamics } = rest ?? {};
  const rests = [...ahead, compact<BeatModel>({ ...next, dynamics, chosenDynamics }), ...behind];
  if (Math.round(voiceTotalTicks({ beats: rests })) !== Math.round(length)) return null;
  const place = toMainBeat(focus);
  const moment = { ...place, beatIndex: beatIndex + ahead.length };
  const result = { model, selection: collapseTo(moment), label: "command.insertRest" } as const;
  return rest
    ? spliceBeats(result, place, 1, rests)
    : spliceBeats(result, place, 0, isInserted ? ahead : rests);
}

/** How long it is silent where the voice has no beat. There is always room in a pickup for more, behind a whole tuplet. */
function ticksBehind(model: SongModel, place: CursorPosition): number {
  const { barIndex, beatIndex } = place;
  if (beatIndex === 0) return createCapacityResolver(model)(barIndex);
  if (!isPickup(model.masterBars[barIndex])) return lackingTicks(model, place);
  const toComplete = voiceTotalTicks({ beats: restsToComplete(voiceAt(model, place)!.beats) });
  return toComplete + barCapacityTicks(timeSignatureAt(model.masterBars, barIndex)!);
}

/** What an edit made of the result of another, with what both moved; that itself where it did nothing. */
export function withChangesOf(before: CommandResult, result: CommandResult | null): CommandResult {
  if (!result) return before;
  const beats = [...(before.change?.beats ?? []), ...(result.change?.beats ?? [])];
  return { ...result, change: { ...result.change, beats } };
}
