import {
  type EngravedSystem,
  type LinePrimitive,
  movePrimitive,
  type Primitive,
  type PrimitiveSegment,
  type StaffLines,
} from "@quavrelle/paint";

/** Device pixels that a length takes up. What exceeds a whole number by a rounding error takes no further one. */
export const devicePixels = (length: number, ratio: number): number =>
  Math.max(1, Math.ceil(length * ratio - 1e-6));

/**
 * Places the primitives of a system so that its lines lie on whole device pixels. Elsewhere some would be drawn sharp
 * and others spread over two rows, and staff lines and stems would look uneven. A staff moves as a whole, so that its
 * notes keep their places on the lines.
 */
export function onWholePixels(
  system: EngravedSystem,
  ratio: number,
): (primitive: Primitive, segment: PrimitiveSegment) => Primitive {
  const staves = sharpStaves(system, ratio);
  return (primitive, { x, y }) => {
    const staff = staffAt(staves, y);
    const placed = movePrimitive(primitive, x, y + (staff?.shift ?? 0));
    if (placed.kind !== "line") return placed;
    if (placed.x === placed.x2) return uprightLine(placed, ratio);
    if (placed.y !== placed.y2) return placed;
    const isOfStaff = staff && primitive.kind === "line" && primitive.role === "staffLine";
    return levelLine(placed, placed.y + (isOfStaff ? staff.moveOf(primitive.y) : 0), system, ratio);
  };
}

/** How the staves of a system come to stand on whole device pixels. */
export const sharpStaves = (system: EngravedSystem, ratio: number): readonly SharpStaff[] =>
  system.staves.map((staff) => sharpStaff(staff, system, ratio));

/** The staff with which moves what stands at a height: its own, or what joins it with those below. */
export const staffAt = (staves: readonly SharpStaff[], y: number): SharpStaff | undefined =>
  staves.findLast(({ top }) => top <= y);

interface SharpStaff {
  readonly top: number;
  /** Where its uppermost line begins, in device pixels from the system's top. */
  readonly row: number;
  /** How far all of it moves: half a pixel at most. */
  readonly shift: number;
  /** How far a line moves besides, by its distance from the uppermost. */
  readonly moveOf: (y: number) => number;
}

/** The lines of a staff are equally far apart where none of them moves by more than half a pixel for it. */
function sharpStaff(staff: StaffLines, system: EngravedSystem, ratio: number): SharpStaff {
  const { top, lineGap, lineCount, lineThickness } = staff;
  const reach = (lineCount - 1) / 2;
  const stretch = Math.round(lineGap * ratio) / ratio - lineGap;
  const isEven = Math.abs(stretch) * reach * ratio <= 0.5 + TOLERANCE;
  const moveOf = (y: number) => {
    const index = y / lineGap;
    const isLine = index > -TOLERANCE && index < lineCount - 1 + TOLERANCE;
    return isEven && isLine ? (index - reach) * stretch : 0;
  };
  const first = top + moveOf(0);
  const { row, y } = sharpLevel(first, lineThickness, system, ratio);
  return { top, row, shift: y - first, moveOf };
}

const TOLERANCE = 1e-6;

function uprightLine(line: LinePrimitive, ratio: number): LinePrimitive {
  const pixels = strengthOf(line.thickness, ratio);
  const thickness = pixels / ratio;
  const x = Math.round(line.x * ratio - pixels / 2) / ratio + thickness / 2;
  return { ...line, x, x2: x, thickness };
}

function levelLine(line: LinePrimitive, place: number, system: EngravedSystem, ratio: number): LinePrimitive {
  const { y, thickness } = sharpLevel(place, line.thickness, system, ratio);
  return { ...line, y, y2: y, thickness };
}

/** The whole rows nearest to a level line. */
function sharpLevel(
  y: number,
  thickness: number,
  system: EngravedSystem,
  ratio: number,
): { readonly row: number; readonly y: number; readonly thickness: number } {
  const pixels = strengthOf(thickness, ratio);
  const top = system.y - system.originY;
  const rows = devicePixels(system.height, ratio);
  let row = Math.round((y - top) * ratio - pixels / 2);
  // A line on the system's very edge would lose the half that stands outside.
  if (row < 0 && row + pixels >= 0) row = 0;
  if (row <= rows && row + pixels > rows) row = rows - pixels;
  return { row, y: top + (row + pixels / 2) / ratio, thickness: pixels / ratio };
}

const strengthOf = (thickness: number, ratio: number): number => Math.max(1, Math.round(thickness * ratio));
