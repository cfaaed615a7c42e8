import type { TunedStrings } from "@quavrelle/model";
import { type RefObject, useId, useMemo } from "react";
import type {
  BeatWindow,
  FretSpacingMode,
  SequencePort,
  SoundingBarre,
  SoundingNote,
  SoundingWhammyPoint,
} from "../../contracts/index.ts";
import { useT } from "../../i18n/index.ts";
import { Cells, OpenCells } from "./cells.tsx";
import { Fittings } from "./fittings.tsx";
import {
  type Box,
  type FretboardGeometry,
  type FretPosition,
  fretboardGeometry,
  fretCenterX,
  markRadius,
  openMarkRadius,
  rowGap,
  stringY,
} from "./geometry.ts";
import { FlashMark, Mark, type MarkKind } from "./marks.tsx";
import { positionLabel } from "./names.ts";
import { OpenStrings } from "./open-strings.tsx";
import { SoundingNoteOnNeck } from "./sounding-note.tsx";
import { useNeckMotion } from "./use-neck-motion.ts";
import { useNeckScroll } from "./use-neck-scroll.ts";
import { Grain, Wood } from "./wood.tsx";

export interface FretboardSvgProps {
  readonly dims: Box;
  readonly pitchSource: TunedStrings;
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
  const { dims, pitchSource, stringCount, visibleFrets, totalFrets, spacingMode } = props;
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
      label={positionLabel(pitchSource, string, fret)}
    />
  );
  const isOnEditNote = editNotes.some(({ string, fret }) => string === hover?.string && fret === hover.fret);
  const flashMark = flash && (
    <FlashMark
      key={flash.serial}
      x={flash.fret > 0 ? fretCenterX(geometry, flash.fret) : geometry.nameStripCenterX}
      y={stringY(geometry, flash.string)}
      radius={flash.fret > 0 ? radius : openMarkRadius(geometry)}
      label={positionLabel(pitchSource, flash.string, flash.fret)}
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
              label={positionLabel(pitchSource, note.string, note.fret)}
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

const NO_STRINGS: readonly number[] = [];

const isFretted = ({ fret }: FretPosition): boolean => fret > 0;

/** Bars play many a place more than once. */
const distinct = (places: readonly FretPosition[]): readonly FretPosition[] => [
  ...new Map(places.map((place) => [`${place.string} ${place.fret}`, place])).values(),
];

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
