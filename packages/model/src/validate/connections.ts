import type { NoteModel } from "../note.ts";
import type { BeatAddress } from "../position.ts";
import type { TrackModel } from "../track.ts";
import type { IssueList } from "./issue-list.ts";

interface StringBeat {
  readonly notes: readonly NoteModel[];
  readonly barIndex: number;
  readonly beatIndex: number;
}

/** The beats of each voice with notes on strings, its bars in one line. */
function stringBeatsByVoice(track: TrackModel): readonly StringBeat[][] {
  const byVoice: StringBeat[][] = [];
  track.bars.forEach((bar, barIndex) => {
    bar.voices.forEach((voice, voiceIndex) => {
      byVoice[voiceIndex] ??= [];
      voice.beats.forEach(({ notes }, beatIndex) => {
        if (notes.some((note) => note?.string !== undefined)) {
          byVoice[voiceIndex]!.push({ notes, barIndex, beatIndex });
        }
      });
    });
  });
  return byVoice;
}

/** Hammer-ons lead to a later note on their string and ties come from an earlier one, in the same voice. */
export function validateConnections(track: TrackModel, trackIndex: number, issues: IssueList): void {
  stringBeatsByVoice(track).forEach((beats, voiceIndex) => {
    const lastOnString = new Map<number, number>();
    beats.forEach(({ notes }, order) => {
      for (const note of notes) if (note?.string !== undefined) lastOnString.set(note.string, order);
    });
    const seen = new Set<number>();
    beats.forEach(({ notes, barIndex, beatIndex }, order) => {
      const location: BeatAddress = { trackIndex, barIndex, voiceIndex, beatIndex };
      const strung = notes.filter((note) => note?.string !== undefined);
      for (const { hammerPullToNext, string, tiedToPrevious } of strung) {
        if (hammerPullToNext && lastOnString.get(string!) === order) {
          issues.warning("dangling-hammer", undefined, location);
        }
        if (tiedToPrevious && !seen.has(string!)) issues.warning("dangling-tie", undefined, location);
      }
      for (const { string } of strung) seen.add(string!);
    });
  });
}
