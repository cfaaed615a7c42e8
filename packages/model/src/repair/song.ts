import { mapList } from "../edit/map-records.ts";
import type { ValidationIssue } from "../issue.ts";
import { isRecord } from "../plain-values.ts";
import type { SongModel } from "../records/song.ts";
import { remember } from "../remember.ts";
import { validationErrors } from "../validate/issue-log.ts";
import { validateSong } from "../validate/song.ts";
import { repairLayoutFields } from "./layout.ts";
import { type Repair, RepairLog } from "./repair-log.ts";
import { repairTrack } from "./track.ts";

interface RepairedSong {
  readonly song: SongModel;
  readonly repairs: readonly Repair[];
}

/** What a song is worth after repair. It is sound exactly when there are no errors. */
interface CheckedSong extends RepairedSong {
  readonly issues: readonly ValidationIssue[];
  readonly errors: readonly ValidationIssue[];
}

function repairSongUnchecked(song: SongModel): RepairedSong {
  const log = new RepairLog();
  const barCount = song.masterBars.length;
  const withTracks = mapList(song, "tracks", (track) => repairTrack(track, barCount, log));
  return { song: repairLayoutFields(withTracks, barCount, log), repairs: log.toArray() };
}

/**
 * Corrects the damage that has an obvious safe correction and leaves the rest to validation. The same
 * song when there is none, or when it is too broken to walk.
 */
export function repairSong(song: SongModel): RepairedSong {
  try {
    return repairSongUnchecked(song);
  } catch {
    return { song, repairs: [] };
  }
}

function check(song: SongModel): CheckedSong {
  const repaired = repairSong(song);
  const issues = validateSong(repaired.song);
  return { ...repaired, issues, errors: validationErrors(issues) };
}

const checkOnce = remember(check);

/**
 * The one gate for songs from outside and on their way to a file. Takes any value and never throws; the
 * same song always gives the same result, without repeating the work.
 */
export const repairAndValidate = (song: SongModel): CheckedSong =>
  isRecord(song) ? checkOnce(song) : check(song);
