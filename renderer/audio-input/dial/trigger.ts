import type { TrackModel } from "@quavrelle/model";
import type { AudioCommandTrigger } from "../../contracts/index.ts";
import { type FretPosition, openStringPitch, positionsForPitch } from "../strings/positions.ts";

/** What stands in the way of the note that opens the dial. */
export type TriggerIssue =
  | { readonly kind: "unavailable" }
  /** It can't be told from the open string. */
  | { readonly kind: "openString"; readonly string: number }
  /** Only a warning: it can also be played lower on the neck, at these frets from the nut. */
  | { readonly kind: "sharedPitch"; readonly positions: readonly FretPosition[] };

export interface AudioCommandTriggerReport {
  /** Null where the track has no such place. */
  readonly pitch: number | null;
  readonly issues: readonly TriggerIssue[];
}

/** What sounds at a fret that is counted from the nut; null below the capo and on strings that are missing. */
export function physicalFretPitch({ string, fret }: FretPosition, track: TrackModel): number | null {
  const { capo = 0 } = track;
  const open = openStringPitch(string, track);
  return open === null || fret < capo ? null : open - capo + fret;
}

/** The string that sounds so when it is played open; of several, the highest. */
export function matchDialString(midi: number, track: TrackModel): number | null {
  const strings = track.tuning ?? [];
  const index = strings.findIndex((_, string) => openStringPitch(string + 1, track) === midi);
  return index < 0 ? null : index + 1;
}

export function audioCommandTriggerReport(
  trigger: AudioCommandTrigger,
  track: TrackModel,
): AudioCommandTriggerReport {
  const pitch = physicalFretPitch(trigger, track);
  if (pitch === null) return { pitch, issues: [{ kind: "unavailable" }] };
  const string = matchDialString(pitch, track);
  const positions = positionsForPitch(pitch, track)
    .map((place) => ({ ...place, fret: place.fret + (track.capo ?? 0) }))
    .filter(({ fret }) => fret < trigger.fret);
  const issues: TriggerIssue[] = [];
  if (string !== null) issues.push({ kind: "openString", string });
  if (positions.length > 0) issues.push({ kind: "sharedPitch", positions });
  return { pitch, issues };
}

/** Whether the note opens the dial. */
export const isAudioCommandTriggerUsable = ({ issues }: AudioCommandTriggerReport): boolean =>
  issues.every(({ kind }) => kind === "sharedPitch");
