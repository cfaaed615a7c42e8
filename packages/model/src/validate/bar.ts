/*
 * Checks one bar and hands every beat of its voices to `validateBeat` with its full address.
 * Problems go to the shared issue list.
 */
import { type BarModel, MAX_VOICES } from "../records/bar.ts";
import { validateBeat } from "./beat.ts";
import type { IssueList } from "./issue-list.ts";
import type { NoteRules } from "./note.ts";
import { validateSustainMarks } from "./sustain.ts";

export function validateBar(
  bar: BarModel,
  rules: NoteRules,
  location: { trackIndex: number; barIndex: number },
  issues: IssueList,
): void {
  const { trackIndex, barIndex } = location;
  const { length: voices } = bar.voices;
  if (voices === 0) {
    issues.error("no-voices", undefined, location);
    return;
  }
  // Surplus voices don't end the check: their beats are still validated below, unlike the case
  // without voices, which returns early.
  if (voices > MAX_VOICES) issues.error("too-many-voices", { voices, max: MAX_VOICES }, location);
  validateSustainMarks(bar, location, issues);
  bar.voices.forEach((voice, voiceIndex) => {
    voice.beats.forEach((beat, beatIndex) => {
      validateBeat(beat, rules, { trackIndex, barIndex, voiceIndex, beatIndex }, issues);
    });
  });
}
