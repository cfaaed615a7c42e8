/*
 * Joins the stores to the neck drawing for one track. Settings, cursor, playback and sounding
 * state are read here and handed down as plain props; clicks go to the note entry and hovering
 * stays in local state. Playback switches between two faces: while it runs, the sounding notes
 * show and the written notes, hover and clicks are off; while it is stopped, the reverse holds.
 */
import type { TrackModel } from "@quavrelle/model";
import { type RefObject, useMemo, useState } from "react";
import { useStore } from "zustand";
import type { SequencePort } from "../../contracts/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { notesAtCursor, toggleFret } from "../note-entry.ts";
import { fretboardSoundingStore } from "../sounding-stores.ts";
import { highestFretOf } from "../track-content.ts";
import { useSize } from "../use-size.ts";
import { FretboardSvg } from "./fretboard-svg.tsx";
import { type FretPosition, totalFretsFor } from "./geometry.ts";

interface StringBoardProps {
  readonly track: TrackModel;
  readonly sequencePort: SequencePort | null;
  readonly tremoloRef: RefObject<SVGGElement | null>;
}

/**
 * One fixed object, so that choosing it again counts as no change for the store hook.
 */
const SILENCE = fretboardSoundingStore.getInitialState();
const NO_FRETS: readonly FretPosition[] = [];

/** The neck of a string track, at work on the open song. */
export function StringBoard({ track, sequencePort, tremoloRef }: StringBoardProps) {
  const { ref, size } = useSize<HTMLDivElement>();
  // The last hover is kept during playback but not passed on. The setter keeps its identity
  // between drawings, as the neck asks of its hover callback.
  const [hover, setHover] = useState<FretPosition | null>(null);
  const visibleFrets = useStore(uiSettingsStore, (state) => state.visibleFrets);
  const spacingMode = useStore(uiSettingsStore, (state) => state.fretSpacingMode);
  const stringVibration = useStore(uiSettingsStore, (state) => state.stringVibration);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const focusString = useStore(scoreStore, (state) => state.selection.focus.string);
  const notes = useStore(scoreStore, ({ model, selection }) => notesAtCursor(model, selection.focus));
  // Notes without a string have no place on the neck and drop out; an empty array vanishes in
  // flatMap. The result stays the same array until the notes change.
  const editNotes = useMemo(
    () => notes.flatMap(({ string, fret }) => (string === undefined ? [] : { string, fret })),
    [notes],
  );
  // While stopped this always selects the same object, so changes in the sounding store cause no
  // new drawing.
  const sounding = useStore(fretboardSoundingStore, (state) => (isPlaying ? state : SILENCE));
  const stringCount = track.tuning?.length ?? 0;
  return (
    <div className="board-area" ref={ref}>
      {size.width > 0 && stringCount > 0 && (
        <FretboardSvg
          dims={size}
          pitchSource={track}
          stringCount={stringCount}
          visibleFrets={visibleFrets}
          totalFrets={totalFretsFor(highestFretOf(track), visibleFrets)}
          spacingMode={spacingMode}
          focusString={focusString}
          editNotes={isPlaying ? NO_FRETS : editNotes}
          barGhostNotes={sounding.barNotes}
          soundingNotes={sounding.soundingNotes}
          barres={sounding.barres}
          whammy={sounding.whammy}
          beatWindow={sounding.beatWindow}
          hover={isPlaying ? null : hover}
          interactive={!isPlaying}
          isPlaying={isPlaying}
          stringVibration={stringVibration}
          sequencePort={sequencePort}
          tremoloRef={tremoloRef}
          onCellClick={toggleFret}
          onHover={setHover}
        />
      )}
    </div>
  );
}
