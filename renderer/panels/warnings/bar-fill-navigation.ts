import { type BeatAddress, type SongModel, scanBarFill, type VoiceAddress } from "@quavrelle/model";

const order = (a: VoiceAddress, b: VoiceAddress): number =>
  a.trackIndex - b.trackIndex || a.barIndex - b.barIndex || a.voiceIndex - b.voiceIndex;

const startOf = (voice: VoiceAddress | undefined): BeatAddress | null =>
  voice
    ? { trackIndex: voice.trackIndex, barIndex: voice.barIndex, voiceIndex: voice.voiceIndex, beatIndex: 0 }
    : null;

/** The next voice that is shorter or longer than its bar, from the start again after the last; null without any. */
export function nextBarFillIssue(song: SongModel, focus: VoiceAddress): BeatAddress | null {
  const issues = scanBarFill(song);
  return startOf(issues.find((issue) => order(issue, focus) > 0) ?? issues[0]);
}

/** The one before, from the end again before the first. */
export function prevBarFillIssue(song: SongModel, focus: VoiceAddress): BeatAddress | null {
  const issues = scanBarFill(song);
  return startOf(issues.findLast((issue) => order(issue, focus) < 0) ?? issues.at(-1));
}
