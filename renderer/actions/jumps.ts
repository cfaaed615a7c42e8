import {
  type BeatAddress,
  clampPosition,
  collapseTo,
  type SongModel,
  scanBarFill,
  type VoiceAddress,
} from "@quavrelle/model";
import { scoreStore } from "../editing/index.ts";
import { windowStore } from "../state/index.ts";

/** Puts the cursor on the beat, or the nearest one there is, and brings it into view. */
export function jumpToAddress({ trackIndex, barIndex, voiceIndex, beatIndex }: BeatAddress): void {
  const { model, selection } = scoreStore.getState();
  const { string } = selection.focus;
  const position = clampPosition(model, { trackIndex, barIndex, voiceIndex, beatIndex, string });
  scoreStore.setSelection(collapseTo(position));
  windowStore.getState().scoreView?.scrollToAddress(position);
}

export const jumpToBar = (voice: VoiceAddress): void => jumpToAddress(startOf(voice));

/** Goes to what one of the two functions below finds from the cursor. */
export function jumpToIssue(find: typeof nextBarFillIssue): void {
  const { model, selection } = scoreStore.getState();
  const address = find(model, selection.focus);
  if (address) jumpToAddress(address);
}

/** The next voice that is shorter or longer than its bar, from the start again after the last; null without any. */
export function nextBarFillIssue(song: SongModel, focus: VoiceAddress): BeatAddress | null {
  const issues = scanBarFill(song);
  const next = issues.find((issue) => order(issue, focus) > 0) ?? issues[0];
  return next ? startOf(next) : null;
}

/** The one before, from the end again before the first. */
export function prevBarFillIssue(song: SongModel, focus: VoiceAddress): BeatAddress | null {
  const issues = scanBarFill(song);
  const previous = issues.findLast((issue) => order(issue, focus) < 0) ?? issues.at(-1);
  return previous ? startOf(previous) : null;
}

const order = (a: VoiceAddress, b: VoiceAddress): number =>
  a.trackIndex - b.trackIndex || a.barIndex - b.barIndex || a.voiceIndex - b.voiceIndex;

const startOf = ({ trackIndex, barIndex, voiceIndex }: VoiceAddress): BeatAddress => ({
  trackIndex,
  barIndex,
  voiceIndex,
  beatIndex: 0,
});
