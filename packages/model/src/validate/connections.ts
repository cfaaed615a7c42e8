import type { NoteModel } from "../records/note.ts";
import type { TrackModel } from "../records/track.ts";
import type { IssueList } from "./issue-list.ts";

/** A note on a string, with its beat and that beat's order in the voice. */
interface Strung {
  readonly note: NoteModel;
  readonly barIndex: number;
  readonly beatIndex: number;
  readonly order: number;
}

/** For each voice, all its bars in one line: the notes on strings that a hammer-on or tie connects. */
interface VoiceStrings {
  readonly connected: Strung[];
  /** Where each string sounds first and last. */
  readonly first: Map<number, number>;
  readonly last: Map<number, number>;
  beatCount: number;
}

function stringsByVoice(track: TrackModel): readonly VoiceStrings[] {
  const byVoice: VoiceStrings[] = [];
  track.bars.forEach((bar, barIndex) => {
    bar.voices.forEach(({ beats }, voiceIndex) => {
      byVoice[voiceIndex] ??= { connected: [], first: new Map(), last: new Map(), beatCount: 0 };
      const voice = byVoice[voiceIndex]!;
      beats.forEach(({ notes }, beatIndex) => {
        const order = voice.beatCount;
        voice.beatCount += 1;
        for (const note of notes) {
          if (note?.string === undefined) continue;
          if (!voice.first.has(note.string)) voice.first.set(note.string, order);
          voice.last.set(note.string, order);
          if (note.hammerPullToNext || note.tiedToPrevious) {
            voice.connected.push({ note, barIndex, beatIndex, order });
          }
        }
      });
    });
  });
  return byVoice;
}

/** Hammer-ons lead to a later note on their string and ties come from an earlier one, in the same voice. */
export function validateConnections(track: TrackModel, trackIndex: number, issues: IssueList): void {
  for (const [voiceIndex, { connected, first, last }] of stringsByVoice(track).entries()) {
    for (const { note, barIndex, beatIndex, order } of connected) {
      const location = { trackIndex, barIndex, voiceIndex, beatIndex };
      if (note.hammerPullToNext && last.get(note.string!) === order) {
        issues.warning("dangling-hammer", undefined, location);
      }
      if (note.tiedToPrevious && first.get(note.string!) === order) {
        issues.warning("dangling-tie", undefined, location);
      }
    }
  }
}
