import type { MasterBarModel } from "../records/master-bar.ts";
import type { SongModel } from "../records/song.ts";
import { roundTicks, scanBarFill } from "../time/bar-fill.ts";
import { isNumberInRange } from "../values.ts";
import { unsoundFields } from "./fields.ts";
import { type IssueList, issueList, shown, type ValidationIssue } from "./issues.ts";
import {
  isPedalboardsRecord,
  validateSystemBreaks,
  validateSystemsLayout,
  validateTracks,
} from "./tracks.ts";

/**
 * Whether a song means what the rest of the program takes for granted, as a list of errors and warnings
 * in a fixed order: fields, bar fill, song, master bars, tracks. Takes any value and never throws; a value
 * whose very fields are wrong gets those errors alone.
 */
export function validateSong(value: unknown): readonly ValidationIssue[] {
  const found: ValidationIssue[] = [];
  const issues = issueList(found);
  for (const field of unsoundFields(value)) issues.error("invalid-field", { field });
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

function validateMasterBars(masterBars: readonly MasterBarModel[], issues: IssueList): void {
  const endingCounts = possibleEndings(masterBars);
  masterBars.forEach((masterBar, barIndex) => {
    validateTempoChanges(masterBar, barIndex, issues);
    if (masterBar.alternateEndings?.length) {
      const last = masterBar.alternateEndings.reduce((largest, ending) => Math.max(largest, ending));
      if (last > endingCounts[barIndex]!) {
        issues.warning("alternate-endings-mismatch", undefined, { barIndex });
      }
    }
    validateFermatas(masterBar, barIndex, issues);
    validateBarLines(masterBar, barIndex, issues);
    const { directions } = masterBar;
    if (directions && new Set(directions).size < directions.length) {
      issues.error("duplicate-directions", undefined, { barIndex });
    }
  });
}

/**
 * For each bar the highest ending that it can have; 0 without a repeat. The repeat is the first to end from the bar on, or
 * the one that has just ended: the last ending stands behind its sign, and may be one more than the repeat counts.
 */
function possibleEndings(masterBars: readonly MasterBarModel[]): readonly number[] {
  let ended = 0;
  const behind = masterBars.map(({ repeatEnd, alternateEndings }) => {
    const endings = alternateEndings ? ended : 0;
    ended = repeatEnd ? repeatEnd.count + 1 : endings;
    return endings;
  });
  let next = 0;
  const ahead = masterBars
    .toReversed()
    .map(({ repeatEnd }) => {
      next = repeatEnd ? repeatEnd.count + 1 : next;
      return next;
    })
    .reverse();
  return ahead.map((endings, barIndex) => Math.max(endings, behind[barIndex]!));
}

function validateTempoChanges({ tempoChanges }: MasterBarModel, barIndex: number, issues: IssueList): void {
  for (const { bpm, position } of tempoChanges ?? []) {
    if (isNumberInRange(bpm, Number.MIN_VALUE) && isNumberInRange(position, 0, 1)) continue;
    issues.error("invalid-tempo-change", { bpm: shown(bpm), position: shown(position) }, { barIndex });
  }
}

function validateFermatas({ fermata }: MasterBarModel, barIndex: number, issues: IssueList): void {
  const seen = new Set<number>();
  for (const { offset, length = 0 } of fermata ?? []) {
    if (!isNumberInRange(offset, 0) || !isNumberInRange(length, 0)) {
      issues.error("invalid-fermata", { offset: shown(offset), length: shown(length) }, { barIndex });
    }
    if (seen.has(offset)) issues.error("duplicate-fermata", { offset: shown(offset) }, { barIndex });
    seen.add(offset);
  }
}

function validateBarLines(masterBar: MasterBarModel, barIndex: number, issues: IssueList): void {
  const { isDoubleBar, barLineRight } = masterBar;
  if (isDoubleBar && barLineRight) issues.error("barline-conflict", undefined, { barIndex });
  if (barLineRight === "lightLight") issues.error("barline-lightlight-right", undefined, { barIndex });
}
