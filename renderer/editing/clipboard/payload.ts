import {
  type BeatModel,
  beatsInRange,
  getBeat,
  resolveTimeSignatures,
  type Selection,
  type SongModel,
  type TimeSignature,
  trackKind,
} from "@quavrelle/model";

/** Copied beats as they travel, as JSON text, on the system's clipboard. */
export interface BeatClipboardPayload {
  readonly kind: "quavrelle-beats";
  readonly formatVersion: 1;
  /** That of the first copied bar. */
  readonly sourceTimeSignature: TimeSignature;
  /** The drum kit that the notes of copied drum beats index. */
  readonly sourceArticulations?: readonly SourceArticulation[];
  readonly beats: readonly BeatModel[];
}

export interface SourceArticulation {
  readonly id: number;
  readonly outputMidiNumber: number;
}

/** What copying the selection puts on the clipboard; null when it covers no beat. */
export function extractBeats(model: SongModel, selection: Selection): BeatClipboardPayload | null {
  const addresses = beatsInRange(model, selection);
  const [first] = addresses;
  const track = first && model.tracks[first.trackIndex];
  const sourceTimeSignature = first && resolveTimeSignatures(model.masterBars)[first.barIndex];
  if (!track || !sourceTimeSignature) return null;
  const kit = trackKind(track) === "percussion" ? track.percussionArticulations : undefined;
  return {
    kind: "quavrelle-beats",
    formatVersion: 1,
    sourceTimeSignature,
    ...(kit && { sourceArticulations: kit.map(({ id, outputMidiNumber }) => ({ id, outputMidiNumber })) }),
    beats: addresses.map((address) => getBeat(model, address)!),
  };
}
