import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type BeatSplice,
  beatDurationTicks,
  type CursorPosition,
  collapseTo,
  copyOf,
  createFollowingBar,
  createRestBar,
  type EditCommand,
  groupVoiceTuplets,
  isExemptBar,
  isPlainRest,
  isSameValue,
  isWholeRest,
  MAX_VOICES,
  type MasterBarModel,
  type SongModel,
  simileSourceBarIndex,
  TICK_TOLERANCE,
  type TimeSignature,
  tupletAt,
  updateTrack,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { lengthenSong } from "./bar-list.ts";
import {
  type BeatClipboardPayload,
  type CopiedBar,
  copiedSelection,
  firstSelected,
  restsInTime,
} from "./clipboard-payload.ts";
import { copyForTrack } from "./copied-notes.ts";
import { withoutStrayLinks } from "./finish/links.ts";
import { fitBeats } from "./fit-beats.ts";
import {
  isTupletOpen,
  restsBehind,
  restsLasting,
  restsLike,
  restsToFollow,
  withoutRestsBehind,
} from "./rests.ts";
import {
  createCapacityResolver,
  createSignatureResolver,
  spliceAt,
  startOfSelection,
  withVoiceBeats,
} from "./steps.ts";

/**
 * Writes copied beats, as `parsePayload` gives them, from the first selected beat on and goes to the last of them. At a bar's
 * beginning copied bars stay bars, whatever the metre there. Whole bars bring all their voices; from a further voice, the
 * others only where they are silent. Adds bars to the song where it ends too early. Null when the track under the cursor
 * cannot hold them.
 */
export const pasteBeats =
  (payload: BeatClipboardPayload): EditCommand =>
  ({ model, selection }) => {
    const cursor = startOfSelection(copiedSelection(model, selection)).focus;
    const track = model.tracks[cursor.trackIndex];
    const copied = track && copyForTrack(payload, track);
    const voicesOf = (bars: readonly CopiedBar[]) =>
      copiedVoices(bars, cursor.voiceIndex, track?.isPercussion === true);
    const asCopied = copied && voicesOf(copied)?.get(cursor.voiceIndex);
    if (!track || !copied || !asCopied) return null;

    const { start, ahead, replaced } = startFor(inTime(asCopied), payload.restsAhead, model, cursor);
    const keepsBars = start.beatIndex === 0 && copied.some(isWhole);
    const voices = voicesOf(keepsBars ? dividedFrom(start.barIndex, model, copied) : copied)!;
    const own = voices.get(cursor.voiceIndex)!;
    const partsOf = (parts: readonly CopiedPart[], before: Beats): readonly CopiedPart[] =>
      keepsBars ? parts : [{ beats: [...before, ...inTime(parts)] }];
    const { last, ...written } = writeParts(model, track.bars, start, partsOf(own, ahead), { replaced });
    const splices = [...written.splices];
    let { bars } = written;
    const time = sumOf(voiceAt(model, start)?.beats.slice(0, start.beatIndex) ?? []);
    const replacedBars = written.splices.map(
      ({ barIndex }) => track.bars[simileSourceBarIndex(track.bars, barIndex)],
    );
    for (const [voiceIndex, parts] of voices) {
      const isPlayed = replacedBars.some((bar) =>
        bar?.voices[voiceIndex]?.beats.some(({ isRest }) => !isRest),
      );
      const isLeftAlone = start.voiceIndex > 0 && isPlayed;
      if (voiceIndex === start.voiceIndex || isLeftAlone) continue;
      const { at, ahead } = cutAt(voiceAt(model, { ...start, voiceIndex })?.beats ?? [], time);
      const place = { ...start, voiceIndex, beatIndex: at };
      const beside = writeParts(model, bars, place, partsOf(parts, ahead), { isBeside: true });
      ({ bars } = beside);
      splices.push(...beside.splices);
    }
    const changed = updateTrack(model, start.trackIndex, (old) => ({ ...old, bars }));
    const end = collapseTo({ ...start, ...last });
    return {
      model: lengthenSong(changed, bars.length),
      selection: end,
      label: "command.paste",
      deed: { at: firstSelected(selection), does: { writes: payload }, leaves: end },
      change: { beats: splices },
      ...(keepsBars && { keepsBars }),
    };
  };

/** What one voice gets from a copied bar. */
type CopiedPart = Omit<CopiedBar, "voices"> & {
  readonly beats: Beats;
  /** That of the longest voice in the bar; missing for the beats of the last one. */
  readonly length?: number | undefined;
};

type Beats = readonly BeatModel[];

const sumOf = (beats: Beats): number => voiceTotalTicks({ beats });

/** Whether it can take the place of a bar, and not just as much time as its beats last. */
const isWhole = ({ ticks }: Pick<CopiedBar, "ticks">): boolean => ticks !== undefined;

/** One bar after the other: where a voice is too long, the others wait for it. */
const inTime = (parts: readonly CopiedPart[]): Beats =>
  parts.flatMap(({ beats, ticks, length = 0 }) => {
    const played = restsInTime(beats, ticks);
    const missing = length - sumOf(played);
    return missing > TICK_TOLERANCE ? [...played, ...restsToFollow(played, missing)] : played;
  });

/**
 * What goes into which voice. Without one like the cursor's own, the one in which the beats were copied goes there alone. Hands
 * and feet play one groove: whole bars for drums silence the voices that they lack. Null when there are none.
 */
function copiedVoices(
  bars: readonly CopiedBar[],
  cursorVoice: number,
  isForDrums: boolean,
): ReadonlyMap<number, readonly CopiedPart[]> | null {
  const all = Array.from({ length: MAX_VOICES }, (_, voice) => voice);
  const copied = all.filter((voice) => bars.some(({ voices }) => voices[voice]?.length));
  const partsOf = (voice: number) =>
    bars.map(({ voices, ...bar }, index): CopiedPart => {
      const length = Math.max(...voices.map((beats) => sumOf(restsInTime(beats, bar.ticks))));
      const beats = voices[voice] ?? [];
      const isSilent = beats.length === 0 && isWhole(bar);
      return { ...bar, beats, length: isSilent || index < bars.length - 1 ? length : undefined };
    });
  const [first] = copied;
  if (first === undefined) return null;
  if (!copied.includes(cursorVoice)) return new Map([[cursorVoice, partsOf(first)]]);
  const isGroove = isForDrums && cursorVoice === 0 && bars.some(isWhole);
  return new Map((isGroove ? all : copied).map((voice) => [voice, partsOf(voice)]));
}

/*
 * Where the beats go.
 */

/**
 * Where beats begin that are pasted at the cursor: within a tuplet only if they go on with it, else where that begins, and all
 * of it makes way. Rests that lead to the first of them are then needed, as on a beat.
 */
function startFor(
  written: Beats,
  restsAhead: Beats = [],
  song: SongModel,
  cursor: CursorPosition,
): { readonly start: CursorPosition; readonly ahead: Beats; readonly replaced: number } {
  const { barIndex, beatIndex } = cursor;
  const { beats } = voiceAt(song, cursor) ?? { beats: [] };
  const place = { start: cursor, ahead: restsAhead, replaced: 0 };
  const length = lengthOf(beats, createCapacityResolver(song)(barIndex), song.masterBars[barIndex]);
  if (beatIndex > 0 && beatIndex >= beats.length && length - sumOf(beats) <= TICK_TOLERANCE)
    return { ...place, start: { ...cursor, barIndex: barIndex + 1, beatIndex: 0 } };
  const tuplet = tupletAt({ beats }, beatIndex);
  if (!tuplet.includes(beatIndex - 1)) return place;
  if (goesOn(beats.slice(0, beatIndex), written)) return { ...place, ahead: [] };
  const replaced = sumOf(tuplet.map((index) => beats[index]!));
  return { ...place, start: { ...cursor, beatIndex: tuplet[0]! }, replaced };
}

/** Whether beats make a whole tuplet of one that has begun, or belong to it altogether. */
function goesOn(begun: Beats, written: Beats): boolean {
  const end = written.findIndex(({ tuplet }) => !isSameValue(tuplet, begun.at(-1)!.tuplet));
  return end < 0 || (end > 0 && !isTupletOpen([...begun, ...written.slice(0, end)]));
}

/**
 * The copied bars as they land from a bar on: one that is exactly as long as several there fills these, if none of its tuplets
 * crosses a bar line.
 */
function dividedFrom(barIndex: number, song: SongModel, copied: readonly CopiedBar[]): readonly CopiedBar[] {
  const capacityOf = createCapacityResolver(song);
  const landed: CopiedBar[] = [];
  for (const bar of copied) {
    const lengths: number[] = [];
    for (let left = bar.ticks ?? 0; left > TICK_TOLERANCE; left -= lengths.at(-1)!) {
      const at = barIndex + landed.length + lengths.length;
      lengths.push(isExemptBar(song.masterBars[at]) ? Number.POSITIVE_INFINITY : capacityOf(at));
    }
    landed.push(...((lengths.length > 1 && divided(bar, lengths)) || [bar]));
  }
  return landed;
}

/** Null where the bar can't be divided into such parts. */
function divided({ voices, ticks }: CopiedBar, lengths: readonly number[]): readonly CopiedBar[] | null {
  if (lengths.reduce((sum, length) => sum + length) !== ticks) return null;
  let left = voices.map((beats) => restsInTime(beats, ticks));
  const bars: CopiedBar[] = [];
  for (const length of lengths.slice(0, -1)) {
    const fitted = left.map((beats) => fitBeats(beats, length));
    if (fitted.some(({ head, tail }) => tail.length > 0 && length - sumOf(head) > TICK_TOLERANCE))
      return null;
    bars.push({ ticks: length, voices: fitted.map(({ head }) => head) });
    left = fitted.map(({ tail }) => tail);
  }
  return [...bars, { ticks: lengths.at(-1)!, voices: left }];
}

/**
 * Writes into one voice of a track, from the given place on, bar by bar: whole bars in place of others, and all else in place of
 * as much time as it lasts, or as is to be `replaced`. A beat that is only partly covered gives way to rests, and one that
 * crosses a bar line is cut there. Past the last bar new ones are added. No voice is begun for the sake of rests, except
 * where the cursor goes.
 */
function writeParts(
  song: SongModel,
  track: readonly BarModel[],
  { trackIndex, voiceIndex, ...from }: BeatAddress,
  parts: readonly CopiedPart[],
  { isBeside = false, replaced = 0 },
): Written {
  const capacityOf = createCapacityResolver(song);
  const signatureOf = createSignatureResolver(song);
  const bars = [...track];
  const first = Math.min(from.barIndex, bars.length);
  let last = { barIndex: first, beatIndex: from.beatIndex };
  const splices: BeatSplice[] = [];
  let queue: Beats = [];
  for (let barIndex = first; barIndex < first + parts.length || queue.length > 0; barIndex += 1) {
    const part = parts[barIndex - first];
    // Copies, because the same beats may be pasted again and every place needs records of its own.
    if (part) queue = copyOf(part.beats);
    const capacity = capacityOf(barIndex);
    bars[barIndex] ??= createFollowingBar(bars.at(-1), capacity);
    const bar = bars[barIndex]!;
    const old = bar.voices[voiceIndex]?.beats ?? [];
    // A whole rest stands for shorter bars, too.
    const isSilent = old.length === 0 || (isWholeRest({ beats: old }) && sumOf(old) > capacity);
    const before = isSilent ? createRestBar(capacity).voices[0]!.beats : old;
    const start = barIndex === first ? Math.min(from.beatIndex, old.length) : 0;
    const room = lengthOf(before, capacity, song.masterBars[barIndex]) - sumOf(before.slice(0, start));
    const time = song.masterBars[barIndex]?.isFreeTime ? Math.max(capacity, sumOf(queue)) : capacity;
    const signature = signatureOf(barIndex);
    const whole = part && isWhole(part) && asBar({ ...part, beats: queue }, time, signature);
    const { written, left, removed, rests } = whole
      ? { written: whole, left: [], removed: before.length, rests: [] }
      : overwrite({ before, start, room, signature }, queue, barIndex === first ? replaced : 0);
    queue = left;
    if (written.length === 0 && (!whole || old.length === 0)) continue;
    const isOnWay = isBeside || queue.length > 0 || barIndex < first + parts.length - 1;
    if (isOnWay && old.length === 0 && written.every(isPlainRest)) continue;

    const after = before.toSpliced(start, removed, ...written, ...rests);
    bars[barIndex] = withVoiceBeats(bar, voiceIndex, after);
    const [at, gone] = isSilent ? [0, old.length] : [start, removed];
    splices.push(spliceAt({ trackIndex, barIndex, voiceIndex }, at, gone, after.length - old.length + gone));
    last = { barIndex, beatIndex: Math.max(0, start + written.length - 1) };
  }
  return { bars: withoutStrayLinks(bars, { voiceIndex, ...last }), last, splices };
}

interface Written {
  readonly bars: readonly BarModel[];
  /** Where the last beat went. */
  readonly last: BeatOfTrack;
  /** What made way for them. */
  readonly splices: readonly BeatSplice[];
}

type BeatOfTrack = Pick<BeatAddress, "barIndex" | "beatIndex">;

/** Pickups and bars in free time are as long as what they hold, others at least as long as their time signature. */
const lengthOf = (beats: Beats, capacity: number, masterBar: MasterBarModel | undefined): number =>
  isExemptBar(masterBar) ? sumOf(beats) : Math.max(capacity, sumOf(beats));

/**
 * A copied bar as it stands in one of that length: rests complete it, and lead to the notes of a pickup. Those that it ends with
 * give way where it is longer; only notes make a bar too long.
 */
function asBar(copied: CopiedPart, capacity: number, signature: TimeSignature): Beats {
  const { ticks, isAnacrusis } = copied;
  // A voice that the copied bar lacks is none here, either.
  if (copied.beats.length === 0) return [];
  if (isWholeRest(copied)) return ticks === capacity ? copied.beats : restsLike(copied.beats[0]!, capacity);
  // In its own metre it stays as it is.
  const { head: beats, tail } = fitBeats(
    copied.beats,
    ticks === capacity ? Number.POSITIVE_INFINITY : capacity,
    signature,
  );
  if (!tail.every(isPlainRest)) return withoutRestsBehind(copied.beats);
  const missing = capacity - sumOf(beats);
  if (missing <= TICK_TOLERANCE) return beats;
  if (isAnacrusis) return [...restsBehind([], missing, signature), ...beats];
  return [...beats, ...restsBehind(beats, missing, signature)];
}

/** As many of the beats as there is room for, in place of what they cover; and what is left of them. */
function overwrite(place: WrittenPlace, beats: Beats, replaced: number): Overwriting {
  const { before, start, room, signature } = place;
  const { head, tail } = wouldTear(before.slice(0, start), beats, room)
    ? { head: [], tail: beats }
    : fitBeats(beats, room, signature, sumOf(before.slice(0, start)));
  // What doesn't even fit a whole bar is too long for any.
  const written = head.length > 0 || start > 0 ? head : beats.slice(0, 1);
  const left = written === head ? tail : beats.slice(1);
  const time = left.length > 0 ? room : Math.max(replaced, sumOf(written));
  return { written, left, ...makeWay(place, time, written) };
}

/** Whether a bar line behind that room would part a tuplet that could begin in the next bar as well. */
function wouldTear(ahead: Beats, beats: Beats, room: number): boolean {
  const tuplet = tupletAt({ beats }, 0).map((index) => beats[index]!);
  return ahead.length > 0 && !isTupletOpen(ahead) && sumOf(tuplet) > room + TICK_TOLERANCE;
}

/** The beats of a bar, and from which one on they make way, with the time from there on. */
interface WrittenPlace {
  readonly before: Beats;
  readonly start: number;
  readonly room: number;
  readonly signature: TimeSignature;
}

interface Overwriting {
  /** The beats that had room. */
  readonly written: Beats;
  /** Those that go on in the next bar. */
  readonly left: Beats;
  /** How many beats make way for them. */
  readonly removed: number;
  /** What is left of those. */
  readonly rests: Beats;
}

/**
 * How many beats make way for the written ones within a time, and the rests for what these don't need of it. Where no rests
 * last so long, those behind make way, too, and what is left of a tuplet.
 */
function makeWay(
  { before: beats, start, signature }: WrittenPlace,
  time: number,
  written: Beats,
): Pick<Overwriting, "removed" | "rests"> {
  const ahead = [...beats.slice(0, start), ...written];
  const { idAt } = groupVoiceTuplets({ beats });
  const isWithinTuplet = (index: number) => idAt[index] !== undefined && idAt[index] === idAt[index - 1];
  let covered = 0;
  for (let end = start; ; end += 1) {
    const next = beats[end];
    const left = covered - sumOf(written);
    const there = isWithinTuplet(start) || isWithinTuplet(end) ? beats[end - 1]?.tuplet : undefined;
    const silence = () => (there ? restsToFollow(ahead, left, there) : restsBehind(ahead, left, signature));
    const rests = left > TICK_TOLERANCE ? silence() : [];
    const isExact = left - sumOf(rests) <= TICK_TOLERANCE;
    const canGive = next && (isPlainRest(next) || isWithinTuplet(end));
    const isEnough = covered >= time - TICK_TOLERANCE && (isExact || !canGive);
    if (!next || isEnough) return { removed: end - start, rests };
    covered += beatDurationTicks(next);
  }
}

/**
 * The beat that a time falls on or into, and what has to be written there so that the next one begins at that time: a tuplet
 * that it falls into stays whole.
 */
function cutAt(beats: Beats, time: number): { readonly at: number; readonly ahead: Beats } {
  const { head, kept } = fitBeats(beats, time);
  const isCut = head[kept - 1] !== beats[kept - 1];
  const at = isCut ? kept - 1 : kept;
  const begun = isTupletOpen(head) ? head.at(-1)!.tuplet : undefined;
  return { at, ahead: [...head.slice(at), ...(restsLasting(time - sumOf(head), begun) ?? [])] };
}
