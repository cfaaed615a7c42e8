import {
  type BeatAddress,
  barFillMeter,
  type CursorPosition,
  getBeat,
  isPlayableString,
  isStringsTrack,
  type SongModel,
  type TrackKind,
  trackKind,
} from "@quavrelle/model";
import type { TargetProblem } from "./plan.ts";

/*
 * What stands in the way of an edit at a place. The messages tell the client what is there instead, and which tool
 * helps. They name places as the arguments do: the user's bar 7 is barIndex 6.
 */

export const placeText = ({ trackIndex, barIndex, voiceIndex, beatIndex }: BeatAddress): string =>
  `trackIndex ${trackIndex}, barIndex ${barIndex}, voiceIndex ${voiceIndex}, beatIndex ${beatIndex}`;

/** The tool that writes notes on each kind of track. */
const NOTE_TOOLS: Readonly<Record<TrackKind, string>> = {
  strings: "setFret",
  pitched: "addPitchedNote",
  percussion: "addPercussionNote",
};

const problem = (cause: TargetProblem["cause"], message: string): TargetProblem => ({ cause, message });

export function trackProblem(
  { tracks }: SongModel,
  trackIndex: number,
  neededKind?: TrackKind,
): TargetProblem | null {
  const track = tracks[trackIndex];
  if (!track) {
    const text = `no track at index ${trackIndex} (the song has ${tracks.length} track(s); indexes are 0-based)`;
    return problem("no-track", text);
  }
  const kind = trackKind(track);
  if (!neededKind || kind === neededKind) return null;
  return problem(
    "wrong-track-kind",
    `trackIndex ${trackIndex} is a ${kind} track; use ${NOTE_TOOLS[kind]} for it`,
  );
}

export function barProblem(
  song: SongModel,
  { trackIndex, barIndex }: Pick<BeatAddress, "trackIndex" | "barIndex">,
): TargetProblem | null {
  const { length: count } = song.tracks[trackIndex]?.bars ?? [];
  const missingTrack = trackProblem(song, trackIndex);
  if (missingTrack || barIndex < count) return missingTrack;
  const there = `it has ${count} bar(s), 0-${count - 1}`;
  return problem(
    "no-bar",
    `trackIndex ${trackIndex} has no barIndex ${barIndex} (${there}); use insertBar to add bars`,
  );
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

type Place = BeatAddress & Partial<Pick<CursorPosition, "string">>;

/** The first thing that an edit at the place needs and doesn't find. */
export const targetProblem = (song: SongModel, place: Place, needs: Needs): TargetProblem | null =>
  barProblem(song, place) ??
  beatProblem(song, place, needs) ??
  trackProblem(song, place.trackIndex, needs.kind === "any" ? undefined : needs.kind) ??
  noteProblem(song, place, needs);

function beatProblem(
  song: SongModel,
  { trackIndex, barIndex, voiceIndex, beatIndex }: Place,
  { beginsVoice }: Needs,
): TargetProblem | null {
  const voices = song.tracks[trackIndex]?.bars[barIndex]?.voices ?? [];
  const beats = voices[voiceIndex]?.beats;
  if (!beats)
    return problem(
      "no-voice",
      `barIndex ${barIndex} has no voiceIndex ${voiceIndex} (it has ${voices.length} voice(s))`,
    );
  const { length: count } = beats;
  if (beatIndex < count || (beginsVoice && count === 0 && beatIndex === 0)) return null;
  const last = count - 1;
  const advice =
    count === 0
      ? "it has no beats. Call insertBeat with beatIndex 0 to add the first one"
      : `it has ${count} beat(s), 0-${last}. Call insertBeat with beatIndex ${last} to add a beat after the last one`;
  return problem(
    "no-beat",
    `barIndex ${barIndex} (voiceIndex ${voiceIndex}) has no beatIndex ${beatIndex}: ${advice}`,
  );
}

function noteProblem(song: SongModel, place: Place, needs: Needs): TargetProblem | null {
  const { trackIndex, barIndex, beatIndex, string = 1 } = place;
  const track = song.tracks[trackIndex];
  const notes = getBeat(song, place)?.notes ?? [];
  const beat = `beatIndex ${beatIndex} of barIndex ${barIndex}`;
  if (!track || !isStringsTrack(track))
    return needs.note && notes.length === 0
      ? problem("no-note", `${beat} has no notes; place one first`)
      : null;
  if (needs.string && !isPlayableString(track, string)) {
    const { length: count } = track.tuning ?? [];
    return problem("no-string", `trackIndex ${trackIndex} has ${count} strings; string must be 1-${count}`);
  }
  return needs.note && !notes.some((note) => note.string === string)
    ? problem("no-note", `${beat} has no note on string ${string}; place one with setFret first`)
    : null;
}

/** A full bar takes no more beats. After the song's last one there is room for another bar. */
export function barFullProblem(song: SongModel, position: CursorPosition): TargetProblem | null {
  const { trackIndex, barIndex } = position;
  const meter = barFillMeter(song, position);
  if (!meter || meter.exempt || meter.status === "short") return null;
  const next = position.beatIndex + 1;
  const isRestNext = getBeat(song, { ...position, beatIndex: next })?.isRest;
  const isLast = barIndex === (song.tracks[trackIndex]?.bars.length ?? 0) - 1;
  if (isLast && !isRestNext) return null;
  const fill = `${meter.current} of ${meter.capacity} beats`;
  const free = isRestNext ? `its rest at beatIndex ${next}` : `barIndex ${barIndex + 1}, beatIndex 0,`;
  return problem("bar-full", `barIndex ${barIndex} is already full (${fill}); write into ${free} instead`);
}
