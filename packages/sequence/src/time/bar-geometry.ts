import { resolveTimeSignatures, type SongModel, type TimeSignature, type VoiceModel } from "@quavrelle/model";
import { beatTicks, graceGroupTicksOf, timeSignatureTicks } from "./lengths.ts";

/** Where the bars lie when the song is played as it is written; one entry for each master bar. */
export interface BarGeometry {
  readonly startTicks: readonly number[];
  readonly durationTicks: readonly number[];
  readonly timeSignatures: readonly TimeSignature[];
}

/**
 * Bars last as long as their time signature, pickups as long as their longest voice. Beats that overfill a bar
 * reach into the next one. Throws when a track has more or fewer bars than the song.
 */
export function songBarGeometry(song: SongModel): BarGeometry {
  const { masterBars, tracks } = song;
  for (const { bars } of tracks) {
    if (bars.length === masterBars.length) continue;
    throw new Error(
      `tracks[].bars.length (${bars.length}) が masterBars.length (${masterBars.length}) と一致しない`,
    );
  }
  const timeSignatures = resolveTimeSignatures(masterBars);
  const durationTicks = timeSignatures.map((timeSignature, barIndex) => {
    const ticks = timeSignatureTicks(timeSignature);
    return masterBars[barIndex]?.isAnacrusis ? anacrusisContentTicks(song, barIndex, ticks) : ticks;
  });
  let next = 0;
  const startTicks = durationTicks.map((ticks) => {
    const start = next;
    next += ticks;
    return start;
  });
  return { startTicks, durationTicks, timeSignatures };
}

/** The length of a pickup's longest voice; the fallback when nothing is written there. */
function anacrusisContentTicks(song: SongModel, barIndex: number, fallbackTicks: number): number {
  const voices = song.tracks.flatMap(({ bars }) => bars[barIndex]?.voices ?? []);
  const lengths = voices.filter((voice) => !isFullBarRestVoice(voice)).map(voiceContentTicks);
  const longest = lengths.reduce((a, b) => Math.max(a, b), 0);
  return longest > 0 ? longest : fallbackTicks;
}

function isFullBarRestVoice({ beats }: VoiceModel): boolean {
  const [first] = beats;
  return beats.length === 1 && first?.isRest === true && first.duration === "whole";
}

function voiceContentTicks({ beats }: VoiceModel): number {
  const grace = beats[0]?.grace;
  const lead = grace?.type === "beforeBeat" ? graceGroupTicksOf(grace).total : 0;
  return beats.reduce((ticks, beat) => ticks + beatTicks(beat), lead);
}
