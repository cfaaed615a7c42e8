import { clamp } from "@quavrelle/model";
import type { FretSpacingMode } from "../../state/index.ts";

export interface Box {
  readonly width: number;
  readonly height: number;
}

/** A place on the neck. String 1 is the highest, fret 0 the open string. */
export interface FretPosition {
  readonly string: number;
  readonly fret: number;
}

/** Where everything on a neck stands, in pixels of its drawing. x runs along the neck as it lies unscrolled. */
export interface FretboardGeometry extends Box {
  readonly stringCount: number;
  /** How many frets fill the window between the nut and the right edge. */
  readonly visibleFrets: number;
  readonly totalFrets: number;
  /** The fingerboard. */
  readonly fbLeft: number;
  readonly fbTop: number;
  readonly fbRight: number;
  readonly fbBottom: number;
  readonly nutX: number;
  /** The middle of the open zone, between the fingerboard's edge and the nut. */
  readonly openX: number;
  /** The wire of the last fret. */
  readonly contentRight: number;
  readonly maxScrollX: number;
  /** The window through which the scrolled neck is seen. */
  readonly clipLeft: number;
  readonly clipRight: number;
  /** The names of the open strings stand in a column left of the fingerboard. */
  readonly nameStripCenterX: number;
  /** So far right that the strings reach the edge also when the neck is scrolled to its end. */
  readonly stringRightX: number;
  readonly fretSpacing: number;
  readonly spacingMode: FretSpacingMode;
  readonly scaleFactor: number;
  readonly stringsTop: number;
  readonly stringsBottom: number;
  /** The baseline of the fret numbers. */
  readonly numberY: number;
}

const OUTER_MARGIN = 10;
const NAME_STRIP = 34;
const NUMBER_BAND = 12;
const OPEN_ZONE = 18;
const STRING_INSET = 15;
const STRING_OVERHANG = 8;

/** The share of the scale length between the nut and a fret: each fret raises the pitch by a semitone. */
const shareOfScale = (fret: number): number => 1 - 2 ** (-fret / 12);

/**
 * Lays a neck out in a box. Its frets are equally spaced, or closer and closer as on a real scale; either way
 * the visible ones fill the window from the nut to the right edge.
 */
export function fretboardGeometry(
  { width, height }: Box,
  stringCount: number,
  visibleFrets: number,
  totalFrets: number,
  spacingMode: FretSpacingMode = "equal",
): FretboardGeometry {
  const visible = Math.max(1, visibleFrets);
  const total = Math.max(visible, Math.floor(totalFrets));
  const fbLeft = OUTER_MARGIN + NAME_STRIP;
  const fbTop = OUTER_MARGIN + NUMBER_BAND;
  const fbRight = Math.max(fbLeft + 1, width - OUTER_MARGIN);
  const fbBottom = Math.max(fbTop + 1, height - OUTER_MARGIN);
  const nutX = fbLeft + OPEN_ZONE;
  const span = Math.max(1, fbRight - nutX);
  const spacing = {
    nutX,
    spacingMode,
    fretSpacing: span / visible,
    scaleFactor: span / shareOfScale(visible),
  };
  const contentRight = fretWireX(spacing, total);
  const stringsTop = fbTop + STRING_INSET;
  return {
    width,
    height,
    stringCount,
    visibleFrets: visible,
    totalFrets: total,
    fbLeft,
    fbTop,
    fbRight,
    fbBottom,
    openX: fbLeft + OPEN_ZONE / 2,
    contentRight,
    maxScrollX: Math.max(0, contentRight - fbRight),
    clipLeft: fbLeft,
    clipRight: fbRight,
    nameStripCenterX: OUTER_MARGIN + NAME_STRIP / 2,
    stringRightX: contentRight + (fbRight - fbLeft) + STRING_OVERHANG,
    ...spacing,
    stringsTop,
    stringsBottom: Math.max(stringsTop + 1, fbBottom - STRING_INSET),
    numberY: OUTER_MARGIN + NUMBER_BAND - 4,
  };
}

/** What a guitar has; necks are never drawn shorter. */
const FULL_NECK = 24;

/** How many frets a neck is drawn with, so that all of these can be reached by scrolling. */
export const totalFretsFor = (highestFret: number, visibleFrets: number): number =>
  Math.max(FULL_NECK, highestFret, visibleFrets);

/** The distance between two strings; the whole span when there is one. */
export const rowGap = ({ stringsTop, stringsBottom, stringCount }: FretboardGeometry): number =>
  (stringsBottom - stringsTop) / Math.max(1, stringCount - 1);

/** The numbers of the strings, from the top. */
export const stringsOf = ({ stringCount }: FretboardGeometry): readonly number[] => countTo(stringCount);

/** String 1 is on top. */
export const stringY = (geometry: FretboardGeometry, string: number): number =>
  geometry.stringsTop + (string - 1) * rowGap(geometry);

type FretSpacing = Pick<FretboardGeometry, "nutX" | "spacingMode" | "fretSpacing" | "scaleFactor">;

/** Wire 0 is the nut. */
export const fretWireX = (
  { nutX, spacingMode, fretSpacing, scaleFactor }: FretSpacing,
  fret: number,
): number => nutX + (spacingMode === "scale" ? scaleFactor * shareOfScale(fret) : fret * fretSpacing);

/** The middle between the fret's wire and the one before it; for frets from 1. */
export const fretCenterX = (geometry: FretboardGeometry, fret: number): number =>
  (fretWireX(geometry, fret - 1) + fretWireX(geometry, fret)) / 2;

/** Where a note sounds, also between two frets, as a sliding note does. Fret 0 is the open zone. */
export function noteX(geometry: FretboardGeometry, fret: number): number {
  const below = Math.floor(fret);
  const at = (whole: number) => (whole < 1 ? geometry.openX : fretCenterX(geometry, whole));
  return at(below) + (at(below + 1) - at(below)) * (fret - below);
}

export const clampScroll = ({ maxScrollX }: FretboardGeometry, x: number): number => clamp(x, 0, maxScrollX);

/** The frets on either side that the hand reaches next. */
const REACH = 2;

/**
 * The current scroll while the frets are in view, else one that shows them with room for the hand; the low ones when
 * not all fit.
 */
export function scrollToShow(
  geometry: FretboardGeometry,
  current: number,
  lowFret: number,
  highFret: number,
): number {
  if (nearestScroll(geometry, current, lowFret, highFret) === current) return current;
  const roomy = nearestScroll(geometry, current, lowFret - REACH, highFret + REACH);
  return nearestScroll(geometry, roomy, lowFret, highFret);
}

/** The shortest way from the current scroll to one at which the frets are in view. */
function nearestScroll(
  geometry: FretboardGeometry,
  current: number,
  lowFret: number,
  highFret: number,
): number {
  const latest = fretWireX(geometry, Math.max(0, lowFret - 1)) - OPEN_ZONE - geometry.clipLeft;
  const earliest = fretWireX(geometry, highFret) - geometry.clipRight;
  return clampScroll(geometry, Math.min(latest, Math.max(earliest, current)));
}

const INLAYS_OF_AN_OCTAVE = new Set([3, 5, 7, 9, 12]);
const countTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1);

export const inlayFrets = (totalFrets: number): readonly number[] =>
  countTo(totalFrets).filter((fret) => INLAYS_OF_AN_OCTAVE.has(fret % 12 || 12));

/** The first fret, and those with an inlay. */
export const numberedFrets = (totalFrets: number): readonly number[] =>
  countTo(totalFrets).filter((fret) => fret === 1 || INLAYS_OF_AN_OCTAVE.has(fret % 12 || 12));

/** The radius of a note on the neck. */
export const markRadius = (geometry: FretboardGeometry): number =>
  clamp(0.4 * Math.min(geometry.fretSpacing, rowGap(geometry)), 6, 14);

/** The radius of the marks in the column of open strings. */
export const openMarkRadius = (geometry: FretboardGeometry): number =>
  Math.max(
    6,
    Math.min(markRadius(geometry), 0.42 * rowGap(geometry), geometry.fbLeft - geometry.nameStripCenterX - 1),
  );

/** A band of that height along the string across one fret; fret 0 is the wood before the nut. */
export function cellBand(geometry: FretboardGeometry, string: number, fret: number, height: number) {
  const y = stringY(geometry, string);
  return {
    x0: fret < 1 ? geometry.fbLeft : fretWireX(geometry, fret - 1),
    x1: fret < 1 ? geometry.nutX : fretWireX(geometry, fret),
    y0: y - height / 2,
    y1: y + height / 2,
  };
}
