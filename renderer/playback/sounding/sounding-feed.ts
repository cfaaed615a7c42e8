import type { SongModel } from "@quavrelle/model";
import type { SequenceDocument } from "@quavrelle/sequence";
import { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "../../boards/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { TrackSounds } from "./sounding-beats.ts";
import { type SoundingState, soundingStateOf } from "./sounding-state.ts";

/**
 * Shows on the boards what the track under the cursor sounds. To be called at every step of the playback; the
 * boards hear of it only when something has changed.
 */
export function createSequenceSoundingFeed(): (
  document: SequenceDocument,
  song: SongModel,
  seconds: number,
) => void {
  let heard: SequenceDocument | null = null;
  let tracks = new Map<number, TrackSounds>();
  let written = "";

  return (document, song, seconds) => {
    if (document !== heard) tracks = new Map();
    heard = document;
    const beatsOf = (trackIndex: number) => {
      const track = tracks.get(trackIndex) ?? new TrackSounds(document, trackIndex);
      tracks.set(trackIndex, track);
      return track.beatsAt(seconds);
    };
    const state = soundingStateOf(song, scoreStore.getState().selection.focus.trackIndex, beatsOf);
    const text = JSON.stringify(state);
    if (text === written && isShown(state)) return;
    written = text;
    show(state);
  };
}

/** Whether the boards still hold it: they are cleared whenever playback stops. */
function isShown(state: SoundingState): boolean {
  switch (state.kind) {
    case "none":
      return true;
    case "percussion":
      return state.hits.length === 0 || drumHitStore.getState().hits.length > 0;
    case "pitched":
      return state.keys.length === 0 || pianoKeyStore.getState().keys.length > 0;
    case "strings":
      return fretboardSoundingStore.getState().soundingNotes.length > 0;
  }
}

function show(state: SoundingState): void {
  const { soundingNotes, barNotes } = fretboardSoundingStore.getState();
  if (state.kind === "strings") {
    const { barres, whammy, beatWindow } = state;
    fretboardSoundingStore.setSounding(state.soundingNotes, barres, whammy, state.barNotes, beatWindow);
  } else if (soundingNotes.length + barNotes.length > 0) fretboardSoundingStore.clearSounding();

  if (state.kind === "percussion") drumHitStore.setHits(state.hits);
  else if (drumHitStore.getState().hits.length > 0) drumHitStore.clearHits();

  if (state.kind === "pitched") pianoKeyStore.setKeys(state.keys);
  else if (pianoKeyStore.getState().keys.length > 0) pianoKeyStore.clearKeys();
}
