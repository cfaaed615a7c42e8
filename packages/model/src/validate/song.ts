import type { ValidationIssue } from "../issue.ts";
import type { SongModel } from "../records/song.ts";
import { roundTicks, scanBarFill } from "../time/bar-fill.ts";
import { type IssueList, issueList } from "./issue-list.ts";
import { validateSystemBreaks, validateSystemsLayout } from "./layout.ts";
import { validateMasterBars } from "./master-bars.ts";
import { isPedalboardsRecord } from "./pedalboard-checks.ts";
import { shapeIssues } from "./shape.ts";
import { detailIssues } from "./shape-details.ts";
import { validateTracks } from "./tracks.ts";

/**
 * Whether a song means what the rest of the program takes for granted, as a list of errors and warnings
 * in a fixed order: shape, bar fill, song, master bars, tracks. Takes any value and never throws; a value
 * whose very fields are wrong gets those errors alone.
 */
export function validateSong(value: unknown): readonly ValidationIssue[] {
  const found: ValidationIssue[] = [];
  const issues = issueList(found);
  for (const { code, params } of shapeIssues(value)) issues.error(code, params);
  if (found.length === 0) for (const field of detailIssues(value)) issues.error("invalid-field", { field });
  if (found.length > 0) return found;
  const song = value as SongModel;

  for (const { totalTicks, capacityTicks, trackIndex, barIndex, voiceIndex } of scanBarFill(song)) {
    const ticks = { total: roundTicks(totalTicks), capacity: roundTicks(capacityTicks) };
    issues.warning("bar-not-full", ticks, { trackIndex, barIndex, voiceIndex });
  }
  validateStructure(song, issues);
  validateMasterBars(song.masterBars, issues);
  validateTracks(song, issues);
  return found;
}

function validateStructure(song: SongModel, issues: IssueList): void {
  const { masterBars, tempoBpm, tracks } = song;
  if (tracks.length === 0) issues.error("no-tracks");
  if (masterBars.length === 0) issues.error("no-master-bars");
  if (!(tempoBpm > 0 && tempoBpm <= 1000)) issues.error("invalid-tempo", { tempo: tempoBpm });
  validateSystemsLayout(song, {}, issues);
  validateSystemBreaks(song, masterBars.length, {}, issues);
  if (song.pedalboards !== undefined && !isPedalboardsRecord(song.pedalboards)) {
    issues.error("invalid-pedalboard", undefined, {});
  }
  tracks.forEach(({ bars, name }, trackIndex) => {
    if (bars.length === masterBars.length) return;
    const counts = { track: name, bars: bars.length, masterBars: masterBars.length };
    issues.error("bar-count-mismatch", counts, { trackIndex });
  });
}
