import type { WrittenTrack } from "@quavrelle/model";
import {
  type MouseEvent,
  memo,
  type PointerEvent,
  type RefObject,
  useCallback,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
} from "react";
import {
  type BeatWindow,
  type FretSpacingMode,
  type SequencePort,
  type SoundingBarre,
  type SoundingNote,
  type SoundingWhammyPoint,
  useT,
} from "../../state/index.ts";
import {
  type Box,
  cellBand,
  clampScroll,
  type FretboardGeometry,
  type FretPosition,
  fretboardGeometry,
  fretCenterX,
  markRadius,
  openMarkRadius,
  rowGap,
  scrollToShow,
  stringsOf,
  stringY,
} from "./neck-geometry.ts";
import {
  FlashMark,
  Mark,
  type MarkKind,
  positionLabel,
  SoundingMarker,
  SoundingNoteOnNeck,
} from "./neck-marks.tsx";
import { useNeckMotion } from "./neck-motion.ts";
import { Fittings, Grain, Wood } from "./neck-wood.tsx";

export interface FretboardSvgProps {
  readonly dims: Box;
  readonly pitchSource: WrittenTrack;
  /** Whether black keys are named as flats. */
  readonly hasFlats?: boolean;
  readonly stringCount: number;
  readonly visibleFrets: number;
  readonly totalFrets: number;
  readonly spacingMode: FretSpacingMode;
  /** The cursor's string; 0 when there is none. */
  readonly focusString: number;
  /** What is written at the cursor. */
  readonly editNotes: readonly FretPosition[];
  /** The other notes of the bars that sound. */
  readonly barGhostNotes: readonly FretPosition[];
  readonly soundingNotes: readonly SoundingNote[];
  readonly barres: readonly SoundingBarre[];
  readonly whammy: readonly SoundingWhammyPoint[];
  readonly beatWindow: BeatWindow | null;
  readonly hover: FretPosition | null;
  /** Whether the neck can be clicked and dragged. */
  readonly interactive: boolean;
  readonly isPlaying: boolean;
  readonly stringVibration: boolean;
  readonly sequencePort: SequencePort | null;
  /** The part of a `TremoloDevice` that tilts with the whammy bar. */
  readonly tremoloRef?: RefObject<SVGGElement | null>;
  /** Keep these two the same from one drawing to the next: there is a cell for every fret of every string. */
  readonly onCellClick: (string: number, fret: number) => void;
  readonly onHover: (position: FretPosition | null) => void;
  /** A place to light up once; a new serial lights it up again. */
  readonly flash?: (FretPosition & { readonly serial: number }) | null;
}

/** The neck of a string instrument: to write on, and to watch while the music plays. */
export function FretboardSvg(props: FretboardSvgProps) {
  const { dims, pitchSource, hasFlats, stringCount, visibleFrets, totalFrets, spacingMode } = props;
  const { editNotes, soundingNotes, focusString, interactive, isPlaying, hover, flash = null } = props;
  const { width, height } = dims;
  const { t } = useT();
  const id = useId();
  const geometry = useMemo(
    () => fretboardGeometry({ width, height }, stringCount, visibleFrets, totalFrets, spacingMode),
    [width, height, stringCount, visibleFrets, totalFrets, spacingMode],
  );
  const { board, layer, canDrag, boardProps, ...scroll } = useNeckScroll({
    geometry,
    isPlaying,
    interactive,
    targetFret: targetFretOf(props),
  });
  const movers = useNeckMotion(
    { ...props, tremoloRef: props.tremoloRef, geometry, scroll },
    props.sequencePort,
    isPlaying,
  );

  const { clipLeft, clipRight } = geometry;
  const radius = markRadius(geometry);
  const mark = (kind: MarkKind, { string, fret }: FretPosition) => (
    <Mark
      key={`${string} ${fret}`}
      kind={kind}
      x={fretCenterX(geometry, fret)}
      y={stringY(geometry, string)}
      radius={radius}
      label={positionLabel(pitchSource, { string, fret }, hasFlats)}
    />
  );
  const isOnEditNote = editNotes.some(({ string, fret }) => string === hover?.string && fret === hover.fret);
  const flashMark = flash && (
    <FlashMark
      key={flash.serial}
      x={flash.fret > 0 ? fretCenterX(geometry, flash.fret) : geometry.nameStripCenterX}
      y={stringY(geometry, flash.string)}
      radius={flash.fret > 0 ? radius : openMarkRadius(geometry)}
      label={positionLabel(pitchSource, flash, hasFlats)}
    />
  );

  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing has no fieldset
    <svg
      ref={board}
      className={canDrag ? "neck is-draggable" : "neck"}
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      role="group"
      aria-label={t("fretboard.a11y.board")}
      {...boardProps}
    >
      <Wood id={id} geometry={geometry} />
      {interactive && focusString > 0 && <FocusRow geometry={geometry} string={focusString} />}
      <clipPath id={`${id}window`}>
        <rect x={clipLeft} y={0} width={clipRight - clipLeft} height={height} />
      </clipPath>
      <g clipPath={`url(#${id}window)`}>
        <g ref={layer}>
          <Grain geometry={geometry} />
          <Fittings id={id} geometry={geometry} tuning={pitchSource.tuning ?? NO_STRINGS} />
          {props.barres.map((barre, index) => (
            <Barre key={index} barre={barre} geometry={geometry} />
          ))}
          {distinct(props.barGhostNotes.filter(isFretted)).map((note) => mark("ghost", note))}
          {editNotes
            .filter(isFretted)
            .map((note) => mark(note.string === focusString ? "focus" : "edit", note))}
          {interactive && hover && isFretted(hover) && !isOnEditNote && (
            <circle
              className="hover-ring"
              cx={fretCenterX(geometry, hover.fret)}
              cy={stringY(geometry, hover.string)}
              r={radius}
            />
          )}
          {flash && isFretted(flash) && flashMark}
          {soundingNotes.filter(isFretted).map((note, index) => (
            <SoundingNoteOnNeck
              key={index}
              note={note}
              label={positionLabel(pitchSource, note, hasFlats)}
              geometry={geometry}
              hasVibration={props.stringVibration}
              movers={movers}
            />
          ))}
          {interactive && <Cells geometry={geometry} onClick={props.onCellClick} onHover={props.onHover} />}
        </g>
      </g>
      <OpenStrings {...props} geometry={geometry} />
      {flash && !isFretted(flash) && flashMark}
      {interactive && <OpenCells geometry={geometry} onClick={props.onCellClick} onHover={props.onHover} />}
    </svg>
  );
}

/**
 * The fret that should be in view: the one that flashes, or what is written on the cursor's string, or highest.
 * Open strings are always in view, beside the neck.
 */
function targetFretOf({ flash, editNotes, focusString }: FretboardSvgProps): number | null {
  if (flash && isFretted(flash)) return flash.fret;
  const fretted = editNotes.filter(isFretted);
  const onFocus = fretted.find(({ string }) => string === focusString);
  if (onFocus) return onFocus.fret;
  return fretted.length > 0 ? Math.max(...fretted.map(({ fret }) => fret)) : null;
}

const isFretted = ({ fret }: FretPosition): boolean => fret > 0;

/** Bars play many a place more than once. */
const distinct = (places: readonly FretPosition[]): readonly FretPosition[] => [
  ...new Map(places.map((place) => [`${place.string} ${place.fret}`, place])).values(),
];

const NO_STRINGS: readonly number[] = [];

/** The wood under the cursor's string, half way to its neighbours. */
function FocusRow({ string, geometry }: { string: number; geometry: FretboardGeometry }) {
  const { fbLeft, fbRight, fbTop, fbBottom } = geometry;
  const y = stringY(geometry, string);
  const reach = rowGap(geometry) / 2;
  const top = Math.max(fbTop, y - reach);
  const height = Math.min(fbBottom, y + reach) - top;
  return <rect className="neck-focus" x={fbLeft} y={top} width={fbRight - fbLeft} height={height} />;
}

/** One finger across several strings. */
function Barre({ barre: { fret, shape }, geometry }: { barre: SoundingBarre; geometry: FretboardGeometry }) {
  const width = markRadius(geometry);
  const { stringCount } = geometry;
  const top = stringY(geometry, 1);
  const bottom = stringY(geometry, shape === "full" ? stringCount : Math.ceil(stringCount / 2));
  return (
    <rect
      className="barre"
      x={fretCenterX(geometry, fret) - width / 2}
      y={top - width / 2}
      width={width}
      height={bottom - top + width}
      rx={width / 2}
    />
  );
}

type OpenStringsProps = { readonly geometry: FretboardGeometry } & Pick<
  FretboardSvgProps,
  | "pitchSource"
  | "hasFlats"
  | "soundingNotes"
  | "editNotes"
  | "barGhostNotes"
  | "focusString"
  | "hover"
  | "interactive"
>;

/** The column left of the fingerboard: what each open string does now, or its name. */
function OpenStrings(props: OpenStringsProps) {
  const { geometry, pitchSource, hasFlats, soundingNotes, editNotes, barGhostNotes, focusString, hover } =
    props;
  return stringsOf(geometry).map((string) => {
    const isHere = (note: FretPosition) => note.string === string && note.fret === 0;
    const place = {
      x: geometry.nameStripCenterX,
      y: stringY(geometry, string),
      radius: openMarkRadius(geometry),
      label: positionLabel(pitchSource, { string, fret: 0 }, hasFlats),
    };
    const sounding = soundingNotes.find(isHere);
    if (sounding) return <SoundingMarker key={string} note={sounding} {...place} />;
    const kindOf = (): MarkKind => {
      if (editNotes.some(isHere)) return string === focusString ? "focus" : "edit";
      if (barGhostNotes.some(isHere)) return "ghost";
      return props.interactive && hover && isHere(hover) ? "open is-hovered" : "open";
    };
    return <Mark key={string} kind={kindOf()} {...place} />;
  });
}

interface CellsProps {
  readonly geometry: FretboardGeometry;
  readonly onClick: (string: number, fret: number) => void;
  readonly onHover: (position: FretPosition | null) => void;
}

/** What the pointer touches: one cell for each fret of each string. */
const Cells = memo(function Cells({ geometry, onClick, onHover }: CellsProps) {
  const gap = rowGap(geometry);
  return stringsOf(geometry).flatMap((string) =>
    Array.from({ length: geometry.totalFrets }, (_, index) => {
      const { x0, x1, y0, y1 } = cellBand(geometry, string, index + 1, gap);
      const box = { x: x0, y: y0, width: Math.max(0, x1 - x0), height: Math.max(0, y1 - y0) };
      const position = { string, fret: index + 1 };
      return (
        <Cell key={`${string} ${index}`} box={box} position={position} onClick={onClick} onHover={onHover} />
      );
    }),
  );
});

/** The same for the open strings, over their names. */
const OpenCells = memo(function OpenCells({ geometry, onClick, onHover }: CellsProps) {
  const { fbLeft, nameStripCenterX } = geometry;
  const left = 2 * nameStripCenterX - fbLeft;
  const height = rowGap(geometry);
  return stringsOf(geometry).map((string) => {
    const box = { x: left, y: stringY(geometry, string) - height / 2, width: fbLeft - left, height };
    const position = { string, fret: 0 };
    return <Cell key={string} box={box} position={position} onClick={onClick} onHover={onHover} />;
  });
});

function Cell({
  box,
  position,
  onClick,
  onHover,
}: Omit<CellsProps, "geometry"> & {
  box: Box & { readonly x: number; readonly y: number };
  position: FretPosition;
}) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for the pointer alone; keys write in the score
    <rect
      className="neck-cell"
      {...box}
      onClick={() => onClick(position.string, position.fret)}
      onPointerEnter={() => onHover(position)}
      onPointerLeave={() => onHover(null)}
    />
  );
}

interface NeckScrollOptions {
  readonly geometry: FretboardGeometry;
  readonly isPlaying: boolean;
  /** Whether the neck can be dragged. */
  readonly interactive: boolean;
  /** The fret to keep in view while nothing plays. */
  readonly targetFret: number | null;
}

/**
 * Which part of a long neck is seen. The user moves it by wheel and by dragging while nothing plays; playback
 * moves it through `scrollTo`. It never draws the neck anew: only the layer's transform changes.
 */
function useNeckScroll({ geometry, isPlaying, interactive, targetFret }: NeckScrollOptions) {
  const board = useRef<SVGSVGElement>(null);
  const layer = useRef<SVGGElement>(null);
  const position = useRef(0);
  const press = useRef<{ readonly x: number; readonly scroll: number; isDrag: boolean } | null>(null);
  const canScroll = geometry.maxScrollX > 0.5 && !isPlaying;
  const canDrag = canScroll && interactive;

  const scrollTo = useCallback(
    (x: number) => {
      position.current = clampScroll(geometry, x);
      layer.current?.setAttribute("transform", `translate(${(-position.current).toFixed(2)} 0)`);
    },
    [geometry],
  );

  useLayoutEffect(() => {
    if (isPlaying) return;
    const current = position.current;
    scrollTo(targetFret === null ? current : scrollToShow(geometry, current, targetFret, targetFret));
  }, [geometry, isPlaying, targetFret, scrollTo]);

  // Listeners that React adds for the wheel cannot keep the panel from scrolling too.
  useEffect(() => {
    const element = board.current;
    if (!element || !canScroll) return;
    const roll = (event: WheelEvent) => {
      event.preventDefault();
      scrollTo(position.current + (event.deltaX || event.deltaY));
    };
    element.addEventListener("wheel", roll, { passive: false });
    return () => element.removeEventListener("wheel", roll);
  }, [canScroll, scrollTo]);

  const startPress = (event: PointerEvent) => {
    press.current =
      canDrag && event.button === 0 ? { x: event.clientX, scroll: position.current, isDrag: false } : null;
  };
  const drag = (event: PointerEvent<Element>) => {
    const from = press.current;
    if (!from || !(event.buttons & 1)) return;
    const distance = event.clientX - from.x;
    if (!from.isDrag) {
      if (Math.abs(distance) <= DRAG_THRESHOLD) return;
      from.isDrag = true;
      event.currentTarget.setPointerCapture(event.pointerId);
    }
    scrollTo(from.scroll - distance);
  };
  const swallowClickOfDrag = (event: MouseEvent) => {
    if (press.current?.isDrag) event.stopPropagation();
    press.current = null;
  };

  return {
    board,
    layer,
    position,
    scrollTo,
    canDrag,
    boardProps: { onPointerDown: startPress, onPointerMove: drag, onClickCapture: swallowClickOfDrag },
  };
}

/** A press that moves further than this scrolls the neck instead of clicking on it. */
const DRAG_THRESHOLD = 4;
