import {
  type BeatAddress,
  barFillMeter,
  type CursorPosition,
  type SongModel,
  type TrackKind,
  trackKind,
} from "@quavrelle/model";
import type { TargetProblem } from "./plan.ts";

/*
 * What stands in the way of an edit at a place. The messages tell the client what is there instead, and which tool
 * helps.
 */

/** The tool that writes notes on each kind of track. */
const NOTE_TOOLS: Readonly<Record<TrackKind, string>> = {
  strings: "setFret",
  pitched: "addPitchedNote",
  percussion: "addPercussionNote",
};

export function trackProblem(
  { tracks }: SongModel,
  trackIndex: number,
  neededKind?: TrackKind,
): TargetProblem | null {
  const track = tracks[trackIndex];
  if (!track)
    return {
      cause: "no-track",
      message: `no track at index ${trackIndex} (the song has ${tracks.length} track(s); indexes are 0-based)`,
    };
  const kind = trackKind(track);
  if (!neededKind || kind === neededKind) return null;
  return {
    cause: "wrong-track-kind",
    message: `track ${trackIndex} is a ${kind} track; use ${NOTE_TOOLS[kind]} for it`,
  };
}

export function barProblem(
  song: SongModel,
  { trackIndex, barIndex }: Pick<BeatAddress, "trackIndex" | "barIndex">,
): TargetProblem | null {
  const { length: count } = song.tracks[trackIndex]?.bars ?? [];
  const missingTrack = trackProblem(song, trackIndex);
  if (missingTrack || barIndex < count) return missingTrack;
  return {
    cause: "no-bar",
    message: `track ${trackIndex} has no bar ${barIndex} (it has ${count} bar(s), 0-${count - 1}); use insertBar to add bars`,
  };
}

interface Needs {
  readonly kind: TrackKind | "any";
  /** On string tracks, the string of the position. */
  readonly string?: true;
  /** A note to change: the one on that string, or any of the beat on other tracks. */
  readonly note?: true;
  /** The edit can also begin a voice that has no beats. */
  readonly beginsVoice?: true;
}

/** The first thing that an edit at the position needs and doesn't find. */
export function targetProblem(
  song: SongModel,
  position: BeatAddress & Partial<Pick<CursorPosition, "string">>,
  needs: Needs,
): TargetProblem | null {
  const { trackIndex, barIndex, voiceIndex, beatIndex, string = 1 } = position;
  const missingBar = barProblem(song, position);
  if (missingBar) return missingBar;
  const track = song.tracks[trackIndex]!;
  const { voices } = track.bars[barIndex]!;
  const beats = voices[voiceIndex]?.beats;
  if (!beats)
    return {
      cause: "no-voice",
      message: `bar ${barIndex} has no voice ${voiceIndex} (it has ${voices.length} voice(s))`,
    };
  const beat = beats[beatIndex];
  const canBegin = needs.beginsVoice && beats.length === 0 && beatIndex === 0;
  if (!beat && !canBegin)
    return { cause: "no-beat", message: missingBeatText({ barIndex, voiceIndex, beatIndex }, beats.length) };

  const wrongKind = needs.kind === "any" ? null : trackProblem(song, trackIndex, needs.kind);
  if (wrongKind) return wrongKind;
  const { tuning } = track;
  const strings = trackKind(track) === "strings" ? tuning?.length : undefined;
  if (needs.string && strings !== undefined && string > strings)
    return {
      cause: "no-string",
      message: `track ${trackIndex} has ${strings} strings; string must be 1-${strings}`,
    };
  if (!needs.note) return null;
  const place = `beat ${beatIndex} of bar ${barIndex}`;
  if (strings === undefined)
    return beat?.notes.length
      ? null
      : { cause: "no-note", message: `${place} has no notes; place one first` };
  return beat?.notes.some((note) => note.string === string)
    ? null
    : { cause: "no-note", message: `${place} has no note on string ${string}; place one with setFret first` };
}

function missingBeatText(
  { barIndex, voiceIndex, beatIndex }: Omit<BeatAddress, "trackIndex">,
  count: number,
): string {
  const place = `bar ${barIndex} (voice ${voiceIndex}) has no beat ${beatIndex}`;
  if (count === 0) return `${place}: it has no beats. Call insertBeat with beatIndex 0 to add the first one`;
  const last = count - 1;
  return `${place}: it has ${count} beat(s), 0-${last}. Call insertBeat with beatIndex ${last} to add a beat after the last one`;
}

/** A full bar takes no more beats. After the song's last one there is room for another bar. */
export function barFullProblem(song: SongModel, position: CursorPosition): TargetProblem | null {
  const { trackIndex, barIndex } = position;
  const meter = barFillMeter(song, position);
  const isLast = barIndex === (song.tracks[trackIndex]?.bars.length ?? 0) - 1;
  if (!meter || meter.exempt || meter.status === "short" || isLast) return null;
  return {
    cause: "bar-full",
    message: `bar ${barIndex} is already full (${meter.current} of ${meter.capacity} beats); write into bar ${barIndex + 1} (beatIndex 0) instead`,
  };
}
