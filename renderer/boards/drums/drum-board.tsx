/*
 * Turns a percussion track's articulations and the primary drums from the settings into groups of
 * pads, passes along the articulations already written, and sends pad clicks to the shared note
 * entry.
 */
import { buildPads, type TrackModel } from "@quavrelle/model";
import { useMemo } from "react";
import { useStore } from "zustand";
import { playbackStore } from "../../editing/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { toggleDrum, useBeatNotes } from "../note-entry.ts";
import { DrumPads } from "./drum-pads.tsx";

/** The pads of a percussion track, at work on the open song. */
export function DrumBoard({ track: { percussionArticulations } }: { track: TrackModel }) {
  const primaryMidis = useStore(uiSettingsStore, (state) => state.primaryDrumMidis);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const written = useBeatNotes((note) => note.articulation);
  // Kept between renders, so that a change of playback or written notes doesn't rebuild the
  // groups.
  const groups = useMemo(
    () => buildPads(percussionArticulations ?? [], new Set(primaryMidis)),
    [percussionArticulations, primaryMidis],
  );
  return (
    <DrumPads groups={groups} setArticulations={written} isPlaying={isPlaying} onPadClick={toggleDrum} />
  );
}
