/*
 * Works out at each playback step what the focused track sounds and passes it to the stores of
 * neck, drum pads and piano keys. The feed keeps a TrackSounds per track for the current document,
 * as building one goes through all its events.
 */
import { isSameValue, type SongModel } from "@quavrelle/model";
import type { SequenceDocument } from "@quavrelle/sequence";
import { drumHitStore, fretboardSoundingStore, pianoKeyStore } from "../../boards/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { TrackSounds } from "./sounding-beats.ts";
import { type SoundingState, soundingStateOf } from "./sounding-state.ts";

/** Shows on the boards what the track under the cursor sounds. To be called at every step of the playback. */
export function createSequenceSoundingFeed(): (
  document: SequenceDocument,
  song: SongModel,
  seconds: number,
) => void {
  let heard: SequenceDocument | null = null;
  let tracks = new Map<number, TrackSounds>();

  return (document, song, seconds) => {
    // Documents are compared by identity. The kept sounds hold the times of the old document and
    // would be wrong for a new one.
    if (document !== heard) tracks = new Map();
    heard = document;
    const beatsOf = (trackIndex: number) => {
      // Made on first request, so tracks that nobody looks at cost nothing.
      const track = tracks.get(trackIndex) ?? new TrackSounds(document, trackIndex);
      tracks.set(trackIndex, track);
      return track.beatsAt(seconds);
    };
    // The focus is read anew at each call, so moving the cursor to another track shows at the next
    // step.
    show(soundingStateOf(song, scoreStore.getState().selection.focus.trackIndex, beatsOf));
  };
}

/** A board hears of it only when something changes there. */
function show({ hits, keys, ...neck }: SoundingState): void {
  const { soundingNotes, barres, whammy, barNotes, beatWindow } = neck;
  if (!isSameValue(neck, fretboardSoundingStore.getState()))
    fretboardSoundingStore.setSounding(soundingNotes, barres, whammy, barNotes, beatWindow);
  if (!isSameValue(hits, drumHitStore.getState().hits)) drumHitStore.setHits(hits);
  if (!isSameValue(keys, pianoKeyStore.getState().keys)) pianoKeyStore.setKeys(keys);
}
