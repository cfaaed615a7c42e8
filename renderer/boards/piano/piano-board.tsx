import type { TrackModel } from "@quavrelle/model";
import { useMemo } from "react";
import { useStore } from "zustand";
import { playbackStore } from "../../editing/index.ts";
import { midiOfPitched, toggleKey, useBeatNotes } from "../note-entry.ts";
import { pitchesOf } from "../track-content.ts";
import { PianoKeys } from "./piano-keys.tsx";
import { pianoRange } from "./piano-range.ts";

/** The keyboard of a pitched track, at work on the open song. */
export function PianoBoard({ track }: { track: TrackModel }) {
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const written = useBeatNotes(midiOfPitched);
  const range = useMemo(() => pianoRange(pitchesOf(track)), [track]);
  return <PianoKeys range={range} setKeys={written} isPlaying={isPlaying} onKeyClick={toggleKey} />;
}
