/*
 * Repairs a track in three passes: layout fields, then beats, then sustain marks. Each pass takes
 * the track that the one before returned, and all of them write to the same log.
 */
import { compact } from "../edit/compact.ts";
import { mapBeats, mapList } from "../edit/map-records.ts";
import type { BarModel } from "../records/bar.ts";
import type { TrackModel } from "../records/track.ts";
import { isStringsTrack } from "../tracks/track-kind.ts";
import { repairBeat } from "./beat.ts";
import { repairLayoutFields } from "./layout.ts";
import type { RepairLog } from "./repair-log.ts";

export function repairTrack(track: TrackModel, barCount: number, log: RepairLog): TrackModel {
  const withLayout = repairLayoutFields(track, barCount, log);
  // Undefined for other kinds of track, which turns the string check off in repairBeat.
  const stringCount = isStringsTrack(track) ? track.tuning?.length : undefined;
  const withBeats = mapList(withLayout, "bars", (bar) =>
    mapBeats(bar, (beat) => repairBeat(beat, stringCount, log)),
  );
  return repairSustainSequence(withBeats, log);
}

/** Drops the sustain marks that press a pedal already down or lift one already up. */
function repairSustainSequence(track: TrackModel, log: RepairLog): TrackModel {
  // Kept across bars, so they must be visited in order. With "down", "down" in one bar and "up",
  // "up" in the next, the second of each pair is dropped.
  let isDown = false;
  return mapList(track, "bars", (bar) => {
    const marks = bar.sustainPedals;
    const kept = marks?.filter(({ type }) => {
      if ((type === "down") === isDown) {
        log.add("sustain-pedals");
        return false;
      }
      isDown = !isDown;
      return true;
    });
    if (!kept || kept.length === marks?.length) return bar;
    return compact<BarModel>({ ...bar, sustainPedals: kept.length > 0 ? kept : undefined });
  });
}
