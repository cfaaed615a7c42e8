import { graceIndexOf } from "../edit/grace-steps.ts";
import type { SongModel } from "../records/song.ts";
import { type BeatAddress, type CursorPosition, clampPosition, sameAddress, voiceAt } from "./position.ts";

/** What edits act on: the focus, where the cursor is drawn, and the other end of the range. */
export interface Selection {
  readonly anchor: CursorPosition;
  readonly focus: CursorPosition;
}

/** The beats of a selection, both ends included; always within one track and voice. */
export interface SelectionRange {
  readonly trackIndex: number;
  readonly voiceIndex: number;
  readonly startBarIndex: number;
  readonly startBeatIndex: number;
  readonly endBarIndex: number;
  readonly endBeatIndex: number;
}

type BeatOfTrack = Pick<BeatAddress, "barIndex" | "beatIndex">;

/** The selection of one place. */
export const collapseTo = (position: CursorPosition): Selection => ({ anchor: position, focus: position });

/** Whether the selection is one place: the same beat, string and grace step at both ends. */
export const isCollapsed = ({ anchor, focus }: Selection): boolean =>
  sameAddress(anchor, focus) &&
  anchor.string === focus.string &&
  (anchor.isGrace ?? false) === (focus.isGrace ?? false) &&
  graceIndexOf(anchor) === graceIndexOf(focus);

/** Whether a stands before b in their track, or at the same beat. */
export const isBefore = (a: BeatOfTrack, b: BeatOfTrack): boolean =>
  a.barIndex < b.barIndex || (a.barIndex === b.barIndex && a.beatIndex <= b.beatIndex);

/** The selection's beats in order. With its ends in different tracks or voices, the focus beat alone. */
export function normalizeRange({ anchor, focus }: Selection): SelectionRange {
  const isOneVoice = anchor.trackIndex === focus.trackIndex && anchor.voiceIndex === focus.voiceIndex;
  const other = isOneVoice ? anchor : focus;
  const [start, end] = isBefore(other, focus) ? [other, focus] : [focus, other];
  return {
    trackIndex: focus.trackIndex,
    voiceIndex: focus.voiceIndex,
    startBarIndex: start.barIndex,
    startBeatIndex: start.beatIndex,
    endBarIndex: end.barIndex,
    endBeatIndex: end.beatIndex,
  };
}

/** Whether the position lies in the selected range; never in a collapsed selection. */
export function selectionContainsPosition(selection: Selection, position: CursorPosition): boolean {
  if (isCollapsed(selection)) return false;
  const range = normalizeRange(selection);
  return (
    position.trackIndex === range.trackIndex &&
    position.voiceIndex === range.voiceIndex &&
    isBefore({ barIndex: range.startBarIndex, beatIndex: range.startBeatIndex }, position) &&
    isBefore(position, { barIndex: range.endBarIndex, beatIndex: range.endBeatIndex })
  );
}

/** The addresses of all beats that exist in the selected range, in order. */
export function beatsInRange(song: SongModel, selection: Selection): readonly BeatAddress[] {
  const range = normalizeRange(selection);
  const { trackIndex, voiceIndex } = range;
  const addresses: BeatAddress[] = [];
  for (let barIndex = range.startBarIndex; barIndex <= range.endBarIndex; barIndex += 1) {
    const last = (voiceAt(song, { trackIndex, barIndex, voiceIndex })?.beats.length ?? 0) - 1;
    const end = barIndex === range.endBarIndex ? Math.min(range.endBeatIndex, last) : last;
    const start = barIndex === range.startBarIndex ? range.startBeatIndex : 0;
    for (let beatIndex = start; beatIndex <= end; beatIndex += 1) {
      addresses.push({ trackIndex, barIndex, voiceIndex, beatIndex });
    }
  }
  return addresses;
}

/** The selection moved to the nearest places that the song has. */
export const clampSelection = (song: SongModel, selection: Selection): Selection => ({
  anchor: clampPosition(song, selection.anchor),
  focus: clampPosition(song, selection.focus),
});

/** Where the cursor stands in a song just opened. */
export const initialSelection = (song: SongModel): Selection =>
  collapseTo(clampPosition(song, { trackIndex: 0, barIndex: 0, voiceIndex: 0, beatIndex: 0, string: 1 }));
