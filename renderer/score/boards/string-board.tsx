import type { TrackModel, WrittenTrack } from "@quavrelle/model";
import { type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { trailingScore } from "../../editing/index.ts";
import {
  type FretSpacingMode,
  fretboardSoundingStore,
  playbackStore,
  type SequencePort,
  uiSettingsStore,
} from "../../state/index.ts";
import { FretboardSvg, type FretboardSvgProps } from "./neck.tsx";
import {
  type Box,
  type FretboardGeometry,
  type FretPosition,
  fretboardGeometry,
  totalFretsFor,
} from "./neck-geometry.ts";
import { highestFretOf, notesAtCursor, toggleFret, useHasFlats } from "./note-entry.ts";

interface StringBoardProps {
  readonly track: TrackModel;
  readonly sequencePort: SequencePort | null;
  readonly tremoloRef: RefObject<SVGGElement | null>;
}

/** The neck of a string track, at work on the open song. */
export function StringBoard({ track, sequencePort, tremoloRef }: StringBoardProps) {
  const { ref, size } = useSize<HTMLDivElement>();
  const [hover, setHover] = useState<FretPosition | null>(null);
  const visibleFrets = useStore(uiSettingsStore, (state) => state.visibleFrets);
  const spacingMode = useStore(uiSettingsStore, (state) => state.fretSpacingMode);
  const stringVibration = useStore(uiSettingsStore, (state) => state.stringVibration);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const focusString = useStore(trailingScore, (state) => state.selection.focus.string);
  const notes = useStore(trailingScore, ({ model, selection }) => notesAtCursor(model, selection.focus));
  const editNotes = useMemo(
    () => notes.flatMap(({ string, fret }) => (string === undefined ? [] : { string, fret })),
    [notes],
  );
  const sounding = useStore(fretboardSoundingStore, (state) => (isPlaying ? state : SILENCE));
  const hasFlats = useHasFlats();
  const stringCount = track.tuning?.length ?? 0;
  return (
    <div className="board-area" ref={ref}>
      {size.width > 0 && stringCount > 0 && (
        <FretboardSvg
          dims={size}
          pitchSource={track}
          hasFlats={hasFlats}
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

interface StillNeckProps {
  readonly pitchSource: WrittenTrack;
  readonly visibleFrets: number;
  readonly totalFrets: number;
  readonly spacingMode?: FretSpacingMode;
  readonly flash?: FretboardSvgProps["flash"];
  /** Draws over the neck, in its own coordinates. */
  readonly children?: (geometry: FretboardGeometry) => ReactNode;
}

/** A neck only to look at: it shows no notes and takes no clicks. It fills the element that it stands in. */
export function StillNeck({
  pitchSource,
  visibleFrets,
  totalFrets,
  spacingMode = "equal",
  flash = null,
  children,
}: StillNeckProps) {
  const { ref, size } = useSize<HTMLDivElement>();
  const stringCount = pitchSource.tuning?.length ?? 0;
  return (
    <div className="still-neck" ref={ref}>
      {size.width > 0 && stringCount > 0 && (
        <>
          <FretboardSvg
            {...SILENCE}
            dims={size}
            pitchSource={pitchSource}
            stringCount={stringCount}
            visibleFrets={visibleFrets}
            totalFrets={totalFrets}
            spacingMode={spacingMode}
            focusString={flash?.string ?? 0}
            editNotes={NO_FRETS}
            barGhostNotes={NO_FRETS}
            hover={null}
            interactive={false}
            isPlaying={false}
            stringVibration={false}
            sequencePort={null}
            onCellClick={ignore}
            onHover={ignore}
            flash={flash}
          />
          {children && (
            <svg viewBox={`0 0 ${size.width} ${size.height}`} aria-hidden="true">
              {children(fretboardGeometry(size, stringCount, visibleFrets, totalFrets, spacingMode))}
            </svg>
          )}
        </>
      )}
    </div>
  );
}

const ignore = () => {};

const SILENCE = fretboardSoundingStore.getInitialState();
const NO_FRETS: readonly FretPosition[] = [];

/** The inner size of the element that gets the ref, in whole pixels; 0 before it is in the page. */
function useSize<Element extends HTMLElement>() {
  const ref = useRef<Element>(null);
  const [size, setSize] = useState(NO_SIZE);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element;
      setSize((last) => (last.width === width && last.height === height ? last : { width, height }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { ref, size };
}

const NO_SIZE: Box = { width: 0, height: 0 };
