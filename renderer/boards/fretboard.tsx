/*
 * Chooses the board for the track under the cursor: the focused index selects the track in the
 * score store, and the track's kind selects the neck, pads or keys. The rail is drawn beside each
 * of them. The tremolo ref is created here because both the neck and the rail receive it.
 */
import { trackKind } from "@quavrelle/model";
import { useRef } from "react";
import { useStore } from "zustand";
import type { SequencePort } from "../contracts/index.ts";
import { scoreStore } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import { BoardRail } from "./board-rail.tsx";
import { DrumBoard } from "./drums/drum-board.tsx";
import { StringBoard } from "./neck/string-board.tsx";
import { PianoBoard } from "./piano/piano-board.tsx";

interface FretboardProps {
  readonly sequencePort: SequencePort | null;
}

/** The instrument of the track under the cursor: its neck, pads or keys, and the track's own controls. */
export function Fretboard({ sequencePort }: FretboardProps) {
  const { t } = useT();
  const trackIndex = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  const track = useStore(scoreStore, (state) => state.model.tracks[trackIndex]);
  const tremolo = useRef<SVGGElement>(null);
  // Has to follow the hooks, which React needs in the same order on each render. Everything below
  // relies on a track.
  if (!track) return <p className="board-empty">{t("fretboard.empty.noTrack")}</p>;
  const kind = trackKind(track);
  return (
    <div className="board">
      {kind === "strings" && <StringBoard track={track} sequencePort={sequencePort} tremoloRef={tremolo} />}
      {kind === "percussion" && <DrumBoard track={track} />}
      {kind === "pitched" && <PianoBoard track={track} />}
      <BoardRail track={track} trackIndex={trackIndex} tremoloRef={tremolo} />
    </div>
  );
}
