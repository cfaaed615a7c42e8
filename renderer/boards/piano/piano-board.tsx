import type { TrackModel } from "@quavrelle/model";
import { useMemo } from "react";
import { useStore } from "zustand";
import { playbackStore } from "../../editing/index.ts";
import { midiOfPitched, toggleKey, useBeatNotes } from "../note-entry.ts";
import { pitchesOf } from "../track-content.ts";
import { PianoKeys } from "./piano-keys.tsx";
import { pianoRange } from "./piano-range.ts";

/**
 * Four octaves around middle C, in sight whatever the track holds: the first notes written with the keys must not
 * move them from under the pointer, nor put lower ones out of reach.
 */
const HOME_OCTAVES = [36, 83];

/** The keyboard of a pitched track, at work on the open song. */
export function PianoBoard({ track }: { track: TrackModel }) {
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const written = useBeatNotes(midiOfPitched);
  const range = useMemo(() => pianoRange([...HOME_OCTAVES, ...pitchesOf(track)]), [track]);
  return <PianoKeys range={range} setKeys={written} isPlaying={isPlaying} onKeyClick={toggleKey} />;
}
