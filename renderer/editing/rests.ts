import {
  type BeatAddress,
  type BeatModel,
  barCapacities,
  barCapacityTicks,
  beatDurationTicks,
  beatStarts,
  type CommandResult,
  clamp,
  clampIndex,
  compact,
  copyOf,
  createRestBar,
  createRestBeat,
  durationTicks,
  type EditState,
  getBeat,
  groupVoiceTuplets,
  HELD_FIELDS,
  isPickup,
  isPlainRest,
  isSameValue,
  isSilentBar,
  NOTE_VALUES,
  type NoteValue,
  normalizeRange,
  restsToFillBar,
  type SongModel,
  TICK_TOLERANCE,
  TICKS_PER_QUARTER,
  type TimeSignature,
  type Tuplet,
  timeSignatureAt,
  tupletAt,
  voiceAt,
  voiceBeatOffsetTicks,
  voiceTotalTicks,
  withField,
} from "@quavrelle/model";
import { nextSeenBeat, spliceBeats, startOfSelection } from "./steps.ts";

/*
 * Rests take the time that the beat before them leaves, and give what it needs: so all behind them stays in its place.
 */

/**
 * Lets the rests behind the beat grow by the time that is free, but no further than until the bar is full. When it is less
 * than none, they give what they can; where no notes stand behind them, what the bar lacks comes first. Pickups and bars in
 * free time are never full. Time that a tuplet had stays in it, and hairpins, octave signs and barres stay whole: `old` is what
 * stood there before.
 */
export function withRestsBehind(
  result: CommandResult,
  focus: Focus,
  free: number,
  isOfTuplet: boolean,
  old: BeatModel | undefined,
): CommandResult {
  const capacity = barCapacities(result.model)[focus.barIndex];
  const at = focus.beatIndex + 1;
  const { beats } = voiceAt(result.model, focus)!;
  const isHeldInPlace = free < 0 && !beats.slice(at).every(isPlainRest);
  const missing = capacity === undefined || isHeldInPlace ? free : capacity - voiceTotalTicks({ beats });
  const change = clamp(missing, Math.min(free, 0), Math.max(free, 0));
  if (Math.abs(change) <= TICK_TOLERANCE) return result;
  const signature = timeSignatureAt(result.model.masterBars, focus.barIndex)!;
  const { removed, added } = restsInstead(beats, at, change, groupTicks(signature), isOfTuplet);
  if (removed === 0 && added.length === 0) return result;
  const next = nextSeenBeat(result.model, { ...focus, beatIndex: at - 1 });
  const isBetween = removed === 0 && !old?.isRest;
  const behind = isBetween ? [next && getBeat(result.model, next)] : beats.slice(at, at + removed);
  const around = change > 0 ? [old, ...behind] : behind;
  const rests = added.map((rest) => heldLike(around, rest));
  return spliceBeats(result, { ...focus, beatIndex: at }, removed, rests);
}

/** The rest under what is held over all of the beats. */
const heldLike = ([first, ...others]: readonly (BeatModel | undefined)[], rest: BeatModel): BeatModel =>
  HELD_FIELDS.reduce((held, field) => {
    const isHeld = others.every((other) => isSameValue(other?.[field], first?.[field]));
    return isHeld ? withField(held, field, copyOf(first?.[field]) ?? null) : held;
  }, rest);

/** The result with a pickup that ends with the beat, or the tuplet that this is in: mere rests behind it go. */
export function endPickupWith(result: CommandResult, place: BeatAddress): CommandResult {
  const { beats } = voiceAt(result.model, place)!;
  const end = (tupletAt({ beats }, place.beatIndex).at(-1) ?? place.beatIndex) + 1;
  const behind = beats.slice(end);
  return isPickup(result.model.masterBars[place.barIndex]) && behind.length > 0 && behind.every(isPlainRest)
    ? spliceBeats(result, { ...place, beatIndex: end }, behind.length, [])
    : result;
}

/** A pickup whose last beats, the selected ones, were deleted ends before them. The cursor stays, behind what is left. */
export function endPickupBefore(
  { model, selection }: EditState,
  result: CommandResult | null,
): CommandResult | null {
  const first = startOfSelection(selection).focus;
  const { endBarIndex, endBeatIndex } = normalizeRange(selection);
  const isWithinBar =
    endBarIndex === first.barIndex && getBeat(model, { ...first, beatIndex: endBeatIndex + 1 });
  if (!result || isWithinBar || first.beatIndex === 0) return result;
  return endPickupWith(result, { ...first, beatIndex: first.beatIndex - 1 });
}

/** Whether the last of the beats are a tuplet that isn't complete, as brackets count it. */
export function isTupletOpen(beats: readonly BeatModel[]): boolean {
  const { idAt, fullIds } = groupVoiceTuplets({ beats });
  const id = idAt.at(-1);
  return id !== undefined && !fullIds.has(id);
}

/**
 * Whether the tuplets of one ratio with which the beats end last no whole quarters. Whoever writes goes on in them then: an
 * eighth and a sixteenth only begin a triplet, though brackets count them as complete.
 */
export function endsWithinBeat(beats: readonly BeatModel[]): boolean {
  const tuplet = beats.at(-1)?.tuplet;
  const start = 1 + beats.findLastIndex((beat) => !isSameValue(beat.tuplet, tuplet));
  const ticks = voiceTotalTicks({ beats: beats.slice(start) });
  return tuplet !== undefined && Math.round(ticks) % TICKS_PER_QUARTER !== 0;
}

/** Whether there is a rest that gives others its time. Among the notes of a tuplet it does to beats of that ratio alone. */
export function givesTime(beats: readonly BeatModel[], beatIndex: number, to?: Tuplet): boolean {
  const isRest = (index: number) => isPlainRest(beats[index]!);
  const isAlike = isSameValue(beats[beatIndex]!.tuplet, to);
  return isRest(beatIndex) && (isAlike || tupletAt({ beats }, beatIndex).every(isRest));
}

/**
 * How much time a note on the rest can take without moving another: that of the rest and of those behind it, and what
 * the bar lacks. Pickups and bars in free time lack nothing, but for a pickup in which there are no notes yet.
 */
export function freeTicks(model: SongModel, address: BeatAddress): number {
  const voice = voiceAt(model, address) ?? { beats: [] };
  const { barIndex } = address;
  const isOpen = isPickup(model.masterBars[barIndex]) && isSilentBar(model, barIndex);
  const capacity = isOpen
    ? barCapacityTicks(timeSignatureAt(model.masterBars, barIndex)!)
    : barCapacities(model)[barIndex];
  const lacking = capacity === undefined ? 0 : Math.max(0, capacity - voiceTotalTicks(voice));
  const { beats } = voice;
  const { tuplet } = beats[address.beatIndex] ?? {};
  const next = beats.findIndex((_, index) => index > address.beatIndex && !givesTime(beats, index, tuplet));
  const free = beats.slice(address.beatIndex, next < 0 ? beats.length : next);
  return lacking + voiceTotalTicks({ beats: free });
}

type Focus = CommandResult["selection"]["focus"];

/**
 * Which of the rests from there on go, and what lasts as long as they and the free time. The fewest rests are left then, and the
 * next one shows the beats, too; but in a tuplet that goes on as few of them go as can.
 */
function restsInstead(
  beats: readonly BeatModel[],
  at: number,
  free: number,
  group: number,
  isOfTuplet: boolean,
  own = beats[at - 1]?.tuplet,
): Replacement {
  const start = voiceBeatOffsetTicks(beats, at);
  const ahead = beats.slice(0, at);
  const tuplet = isTupletOpen(ahead) || (isOfTuplet && endsWithinBeat(ahead)) ? own : undefined;
  let best: Replacement | undefined;
  let left = free;
  for (let removed = 0; ; removed += 1) {
    const next = beats[at + removed];
    const isOver = !next || !givesTime(beats, at + removed, own);
    const added =
      left >= -TICK_TOLERANCE &&
      ((!tuplet && restsOnBeats(start, left, group)) ||
        restsLasting(left, tuplet) ||
        restsLasting(left, own));
    const isNextClear = isOver || next.tuplet || next.dots || showsBeats(next.duration, start + left, group);
    if (added && isNextClear && (!best || added.length - removed < best.added.length - best.removed))
      best = { removed, added };
    if (tuplet && best) return best;
    if (isOver) return best ?? { removed, added: left > TICK_TOLERANCE ? restsToFollow(ahead, left) : [] };
    left += beatDurationTicks(next);
  }
}

/** Rests that go, and others in their place. */
interface Replacement {
  readonly removed: number;
  readonly added: readonly BeatModel[];
}

/**
 * What makes the silence before the beats so much longer, or shorter from its start on. Where no plain rests last so long,
 * those of the tuplet do. Null when a rest would be left that none can write.
 */
export function restsInFront(
  beats: readonly BeatModel[],
  ticks: number,
  signature: TimeSignature,
  tuplet?: Tuplet,
): Replacement | null {
  if (ticks < 0) {
    const removed = beatStarts({ beats }).findIndex((start) => start >= Math.floor(-ticks));
    const added = restsLasting(voiceTotalTicks({ beats: beats.slice(0, removed) }) + ticks);
    return added && { removed, added };
  }
  const own = restsLasting(ticks) ? undefined : tuplet;
  return own && !beats[0]?.tuplet
    ? { removed: 0, added: restsLasting(ticks, own)! }
    : restsInstead(beats, 0, ticks, groupTicks(signature), false, own);
}

/** Rests that last so long behind the beats: first what completes a tuplet, then those that show the beats of the bar. */
export function restsBehind(
  beats: readonly BeatModel[],
  ticks: number,
  signature: TimeSignature,
): readonly BeatModel[] {
  const lacking = isTupletOpen(beats) ? restsToComplete(beats) : [];
  const start = voiceTotalTicks({ beats: [...beats, ...lacking] });
  const left = ticks - voiceTotalTicks({ beats: lacking });
  const plain = left < -TICK_TOLERANCE ? null : restsOnBeats(start, left, groupTicks(signature));
  return plain ? [...lacking, ...plain] : restsToFollow(beats, ticks);
}

/** The time as rests that show the beats of the bar. Null where none do, as behind tuplets. */
function restsOnBeats(start: number, ticks: number, group: number): readonly BeatModel[] | null {
  const end = start + ticks;
  const rests: BeatModel[] = [];
  for (let at = start; at < end - TICK_TOLERANCE; ) {
    const value = NOTE_VALUES.find(
      (candidate) =>
        at + durationTicks(candidate) <= end + TICK_TOLERANCE && showsBeats(candidate, at, group),
    );
    if (!value) return null;
    rests.push(createRestBeat(value));
    at += durationTicks(value);
  }
  return rests;
}

/** Whether a rest there stands where its own length counts, and within its group of notes. */
function showsBeats(value: NoteValue, at: number, group: number): boolean {
  const length = durationTicks(value);
  const place = at % group;
  return place % length === 0 && place + length <= group;
}

/** How long the groups are that rests keep to: the dotted beats of 6/8 and its like, else the whole bar. */
export function groupTicks({ numerator, denominator }: TimeSignature): number {
  const isCompound = numerator > 3 && numerator % 3 === 0;
  return barCapacityTicks({ numerator: isCompound ? 3 : numerator, denominator });
}

/**
 * Rests that last exactly so long, longest first: in the tuplet, if it can write that, else plain ones. Null when none
 * do, as for fractions of other tuplets.
 */
export function restsLasting(ticks: number, tuplet?: Tuplet): readonly BeatModel[] | null {
  const plain = tuplet ? (ticks * tuplet.numerator) / tuplet.denominator : ticks;
  const rests = restsToFillBar(-plain).map(createRestBeat);
  if (Math.abs(voiceTotalTicks({ beats: rests }) - plain) > TICK_TOLERANCE)
    return tuplet ? restsLasting(ticks) : null;
  return tuplet ? rests.map((rest) => ({ ...rest, tuplet: { ...tuplet } })) : rests;
}

/** Rests for a whole bar in place of that one: the first has all that stands there, and the others are as loud. */
export const restsLike = (rest: BeatModel, capacity: number): readonly BeatModel[] =>
  createRestBar(capacity).voices[0]!.beats.map((own, index) =>
    index === 0
      ? compact<BeatModel>({ ...rest, ...own, dots: undefined, tuplet: undefined })
      : withField(own, "dynamics", rest.dynamics),
  );

/** The beats up to the last one that is no mere rest, or to the end of the tuplet that this is in. */
export function withoutRestsBehind(beats: readonly BeatModel[]): readonly BeatModel[] {
  const last = beats.findLastIndex((beat) => !isPlainRest(beat));
  return beats.slice(0, 1 + (tupletAt({ beats }, last).at(-1) ?? last));
}

/** A rest as long and as loud as the beat, with nothing else of it. */
export const toRestBeat = ({ duration, dots, tuplet, dynamics }: BeatModel): BeatModel =>
  compact<BeatModel>({ duration, dots, tuplet, dynamics, isRest: true, notes: [] });

/*
 * Tuplets that rests make whole.
 */

/** What the last beats lack to be a whole tuplet: rests as long as its notes, where these are equal. None for plain beats. */
export function restsToComplete(beats: readonly BeatModel[]): readonly BeatModel[] {
  const tuplet = beats.at(-1)?.tuplet;
  if (!tuplet) return [];
  const { duration, dots } = lengthToGoOn(beats);
  const rest = () => compact<BeatModel>({ ...createRestBeat(duration), dots, tuplet: { ...tuplet } });
  const rests: BeatModel[] = [];
  for (; rests.length < MOST_RESTS; rests.push(rest())) {
    const all = [...beats, ...rests];
    const { idAt, fullIds } = groupVoiceTuplets({ beats: all });
    const id = idAt.at(-1)!;
    if (!fullIds.has(id)) continue;
    const isEven = areEven(all.filter((_, index) => idAt[index] === id));
    return (!isEven && restsLasting(voiceTotalTicks({ beats: rests }), tuplet)) || rests;
  }
  return [];
}

/**
 * Rests that last so long behind the beats, in the tuplet that was there if that can write it. Behind a part of a tuplet,
 * the rest of it comes first.
 */
export function restsToFollow(
  beats: readonly BeatModel[],
  ticks: number,
  there?: Tuplet,
): readonly BeatModel[] {
  const rests = restsLasting(ticks, there);
  if (rests && !isTupletOpen(beats)) return rests;
  const { idAt, fullIds } = groupVoiceTuplets({ beats });
  const begun = beats.slice(0, 1 + idAt.findLastIndex((id) => id !== undefined && !fullIds.has(id)));
  const lacking = restsToComplete(begun);
  const left = ticks - voiceTotalTicks({ beats: lacking });
  const plain = Math.abs(left) <= TICK_TOLERANCE ? [] : restsLasting(left);
  if (plain) return [...lacking, ...plain];
  const { tuplet } = beats.findLast((beat) => beat.tuplet) ?? {};
  return restsLasting(ticks, tuplet) ?? restsToFillBar(-ticks).map(createRestBeat);
}

/** As long as the notes of the tuplet that the last beat is in, or what divides them all where they differ. */
function lengthToGoOn(beats: readonly BeatModel[]): Pick<BeatModel, "duration" | "dots"> {
  const begun = tupletAt({ beats }, beats.length - 1).map((index) => beats[index]!);
  if (areEven(begun)) return beats.at(-1)!;
  const steps = begun.map(({ duration, dots = 0 }) => NOTE_VALUES.indexOf(duration) + dots);
  return { duration: NOTE_VALUES[clampIndex(Math.max(...steps), NOTE_VALUES.length)]! };
}

export const areEven = (beats: readonly BeatModel[]): boolean =>
  beats.every((beat) => beatDurationTicks(beat) === beatDurationTicks(beats[0]!));

/** As many as a tuplet could need. */
const MOST_RESTS = 32;
