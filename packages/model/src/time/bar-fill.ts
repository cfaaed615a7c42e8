import type { CursorPosition, VoiceAddress } from "../addresses.ts";
import type { BarModel, VoiceModel } from "../records/bar.ts";
import type { MasterBarModel, TimeSignature } from "../records/master-bar.ts";
import type { SongModel } from "../records/song.ts";
import { remember } from "../values.ts";
import { barCapacityTicks, type Dots, singleDuration, voiceTotalTicks } from "./durations.ts";
import { resolveTimeSignatures, timeSignatureAt } from "./signatures.ts";
import { type NoteValue, TICK_TOLERANCE, TICKS_PER_QUARTER, TICKS_PER_WHOLE } from "./ticks.ts";

/*
 * How far voices fill their bars.
 */

/** `computeBarFill`, done once for each song: the same song always gives the same list. */
export const scanBarFill = remember(computeBarFill);

/** The voices with beats that do not fill their bar, in the order of tracks, bars and voices. */
function computeBarFill(song: SongModel): readonly BarFillEntry[] {
  const capacities = barCapacities(song);
  const entries: BarFillEntry[] = [];
  song.tracks.forEach((track, trackIndex) => {
    track.bars.forEach((bar, barIndex) => {
      const capacityTicks = capacities[barIndex];
      if (capacityTicks === undefined) return;
      bar.voices.forEach((voice, voiceIndex) => {
        if (voice.beats.length === 0) return;
        const totalTicks = voiceTotalTicks(voice);
        const status = fillStatus(totalTicks, capacityTicks);
        if (!status) return;
        const deltaTicks = totalTicks - capacityTicks;
        entries.push({ trackIndex, barIndex, voiceIndex, status, totalTicks, capacityTicks, deltaTicks });
      });
    });
  });
  return entries;
}

/** A voice that is shorter or longer than its bar. */
export interface BarFillEntry extends VoiceAddress {
  readonly status: "short" | "over";
  readonly totalTicks: number;
  readonly capacityTicks: number;
  /** Negative when short. */
  readonly deltaTicks: number;
}

/** Null when the voice fills the bar. */
export function fillStatus(totalTicks: number, capacityTicks: number): "short" | "over" | null {
  if (Math.abs(totalTicks - capacityTicks) <= TICK_TOLERANCE) return null;
  return totalTicks < capacityTicks ? "short" : "over";
}

/** The length of every bar in ticks; undefined where a bar need not be filled. */
export function barCapacities(song: SongModel): readonly (number | undefined)[] {
  return resolveTimeSignatures(song.masterBars).map((signature, barIndex) =>
    isExemptBar(song.masterBars[barIndex]) ? undefined : barCapacityTicks(signature),
  );
}

/** How long a bar in that time signature lasts: one that need not fill it, as long as what it holds. */
export const barLengthTicks = (song: SongModel, barIndex: number, signature: TimeSignature): number =>
  (isExemptBar(song.masterBars[barIndex]) && contentTicks(song, barIndex)) || barCapacityTicks(signature);

/** Pickups and bars in free time need not fill their time signature. */
export const isExemptBar = (masterBar: MasterBarModel | undefined): boolean =>
  masterBar?.isAnacrusis === true || masterBar?.isFreeTime === true;

/** Bars in free time hold whatever comes; a pickup ends with its last note. */
export const isPickup = (masterBar: MasterBarModel | undefined): boolean =>
  masterBar?.isAnacrusis === true && !masterBar.isFreeTime;

/**
 * How long a bar is that need not fill its time signature: as long as the longest of the voices that play in it, in whole
 * ticks. Where all are silent, their rests count. A whole rest alone says nothing; undefined when no voice says more.
 */
export function contentTicks({ tracks }: SongModel, barIndex: number): number | undefined {
  const voices = tracks.flatMap(({ bars }) => bars[barIndex]?.voices ?? []);
  const played = voices.filter((voice) => !isSilent(voice));
  const counted = played.length > 0 ? played : voices.filter((voice) => !isWholeRest(voice));
  return Math.round(Math.max(0, ...counted.map(voiceTotalTicks))) || undefined;
}

/** Whether no track plays anything in the bar. */
export const isSilentBar = ({ tracks }: SongModel, barIndex: number): boolean =>
  tracks.every(({ bars }) => bars[barIndex]?.voices.every(isSilent) ?? true);

/** Whether nothing sounds in a voice. */
export const isSilent = ({ beats }: VoiceModel): boolean =>
  beats.every(({ isRest, deadSlapped, grace }) => isRest && !deadSlapped && !grace);

/** Whether a voice is silent for its bar, however long that is. */
export const isWholeRest = ({ beats }: VoiceModel): boolean =>
  beats.length === 1 && beats[0]!.isRest === true && beats[0]!.duration === "whole";

/**
 * Whether a bar is drawn as one rest, however many it holds: all of its voices rest from its start to its end. One whole rest
 * says so, whatever the metre.
 */
export const isBarRest = ({ voices }: BarModel, barTicks: number): boolean =>
  voices.every((voice) => {
    const { beats } = voice;
    if (!beats.every((beat) => beat.isRest && !beat.deadSlapped)) return false;
    return beats.length === 0 || isWholeRest(voice) || !fillStatus(voiceTotalTicks(voice), barTicks);
  });

/** The same for a bar of a song. */
export function isShownAsRest(song: SongModel, { trackIndex, barIndex }: VoiceAddress): boolean {
  const bar = song.tracks[trackIndex]?.bars[barIndex];
  const signature = timeSignatureAt(song.masterBars, barIndex);
  return bar !== undefined && signature !== null && isBarRest(bar, barCapacityTicks(signature));
}

/**
 * How long a pickup is: as long as the longest voice that plays in it, and at least a beat, which is a quarter or less.
 * Undefined while it holds nothing but whole rests.
 */
export function pickupTicks(song: SongModel, barIndex: number): number | undefined {
  const content = contentTicks(song, barIndex);
  return content && Math.max(content, beatTicksAt(song, barIndex));
}

const beatTicksAt = ({ masterBars }: SongModel, barIndex: number): number =>
  Math.min(TICKS_PER_QUARTER, TICKS_PER_WHOLE / (timeSignatureAt(masterBars, barIndex)?.denominator ?? 4));

/** How much time a voice lacks behind its last beat: what its bar or pickup has left. Free time lacks nothing. */
export function lackingTicks(song: SongModel, address: VoiceAddress): number {
  const { trackIndex, barIndex, voiceIndex } = address;
  const masterBar = song.masterBars[barIndex];
  const signature = timeSignatureAt(song.masterBars, barIndex);
  const voice = song.tracks[trackIndex]?.bars[barIndex]?.voices[voiceIndex] ?? { beats: [] };
  if (!signature || masterBar?.isFreeTime || isWholeRest(voice)) return 0;
  const length = masterBar?.isAnacrusis
    ? (pickupTicks(song, barIndex) ?? beatTicksAt(song, barIndex))
    : barCapacityTicks(signature);
  return Math.max(0, length - voiceTotalTicks(voice));
}

/** Measures voices without beats, too, also those that the bar lacks. Null when the bar does not exist. */
export function barFillMeter(song: SongModel, position: CursorPosition): BarFillMeter | null {
  const bar = song.tracks[position.trackIndex]?.bars[position.barIndex];
  const signature = timeSignatureAt(song.masterBars, position.barIndex);
  if (!bar || !signature) return null;
  const totalTicks = voiceTotalTicks(bar.voices[position.voiceIndex] ?? { beats: [] });
  const capacityTicks = barCapacityTicks(signature);
  const exempt = isExemptBar(song.masterBars[position.barIndex]);
  return {
    current: totalTicks / (TICKS_PER_WHOLE / signature.denominator),
    capacity: signature.numerator,
    status: exempt ? "ok" : (fillStatus(totalTicks, capacityTicks) ?? "ok"),
    exempt,
    deltaTicks: totalTicks - capacityTicks,
  };
}

/** How far the voice at the cursor fills its bar. */
export interface BarFillMeter {
  /** The voice's length in units of the time signature's denominator. */
  readonly current: number;
  /** The time signature's numerator. */
  readonly capacity: number;
  readonly status: "ok" | "short" | "over";
  /** The bar need not be filled, so the status is "ok". */
  readonly exempt: boolean;
  readonly deltaTicks: number;
}

/** "3.5 / 4.0". A voice that is off by less than two decimals show never reads as if it were full. */
export function formatBarFillMeter(meter: BarFillMeter): string {
  const capacity = formatUnits(meter.capacity, 1);
  const current = formatUnits(meter.current, 2);
  if (meter.status === "ok" || current !== capacity) return `${current} / ${capacity}`;
  const precise = formatUnits(meter.current, 3);
  return `${precise === capacity ? "≈" : ""}${precise} / ${capacity}`;
}

/** At most so many decimals, at least one: "4.0", "3.25". */
function formatUnits(units: number, decimals: number): string {
  const text = units.toFixed(decimals);
  return text.includes(".") ? text.replace(/0+$/, "").replace(/\.$/, ".0") : `${text}.0`;
}

export function barFillDelta(deltaTicks: number): BarFillDelta {
  const sign = deltaTicks < 0 ? -1 : 1;
  const ticks = Math.abs(deltaTicks);
  const written = singleDuration(ticks);
  return written ? { kind: "duration", ...written, sign } : { kind: "ticks", ticks: roundTicks(ticks), sign };
}

/** A difference in length, told as a note value where one fits. */
type BarFillDelta =
  | { readonly kind: "duration"; readonly duration: NoteValue; readonly dots: Dots; readonly sign: -1 | 1 }
  | { readonly kind: "ticks"; readonly ticks: number; readonly sign: -1 | 1 };

export const roundTicks = (ticks: number): number => Math.round(ticks * 1000) / 1000;
