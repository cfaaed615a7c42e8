/*
 * Lays rectangles over the neck that turn clicks and hovers into a string and a fret. Fretted and
 * open strings differ only in how their boxes are worked out; both end in the same cell. The two
 * grids are memoized, so callers should pass handlers that keep their identity, or each render
 * redraws every cell.
 */
import { memo } from "react";
import {
  type Box,
  cellBand,
  type FretboardGeometry,
  type FretPosition,
  rowGap,
  stringsOf,
  stringY,
} from "./geometry.ts";

interface CellsProps {
  readonly geometry: FretboardGeometry;
  readonly onClick: (string: number, fret: number) => void;
  readonly onHover: (position: FretPosition | null) => void;
}

/** What the pointer touches: one cell for each fret of each string. */
export const Cells = memo(function Cells({ geometry, onClick, onHover }: CellsProps) {
  const gap = rowGap(geometry);
  return stringsOf(geometry).flatMap((string) =>
    Array.from({ length: geometry.totalFrets }, (_, index) => {
      // Fret 0 is the open string, so index 0 stands for fret 1.
      const { x0, x1, y0, y1 } = cellBand(geometry, string, index + 1, gap);
      const box = { x: x0, y: y0, width: Math.max(0, x1 - x0), height: Math.max(0, y1 - y0) };
      const position = { string, fret: index + 1 };
      return <Cell key={`${string} ${index}`} {...{ box, position, onClick, onHover }} />;
    }),
  );
});

/** The same for the open strings, over their names. */
export const OpenCells = memo(function OpenCells({ geometry, onClick, onHover }: CellsProps) {
  const { fbLeft, nameStripCenterX } = geometry;
  // Mirrors the fretboard's left edge about the centre of the names: an edge at 40 and a centre at
  // 25 give cells from 10 to 40.
  const left = 2 * nameStripCenterX - fbLeft;
  const height = rowGap(geometry);
  return stringsOf(geometry).map((string) => {
    const box = { x: left, y: stringY(geometry, string) - height / 2, width: fbLeft - left, height };
    return <Cell key={string} position={{ string, fret: 0 }} {...{ box, onClick, onHover }} />;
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
