import { flip, type Middleware, type OffsetOptions, offset, shift, size } from "@floating-ui/react";

/** Lists and menus keep this far from the edges of the window. */
const EDGE = 8;

interface ListPlacement {
  distance: OffsetOptions;
  /** A list is never lower than this, however little room there is. */
  minHeight: number;
  /** Room to leave free beyond the list, apart from the edge. */
  spare?: number;
  /** As wide as what it hangs on, at least. */
  coverReference?: boolean;
}

/** Where a list or menu goes: beside its reference, on the side with room, scrolling when it is too long. */
export function listPlacement({
  distance,
  minHeight,
  spare = 0,
  coverReference = false,
}: ListPlacement): Middleware[] {
  return [
    offset(distance),
    flip({ padding: EDGE }),
    shift({ padding: EDGE }),
    size({
      padding: EDGE,
      apply({ availableHeight, rects, elements }) {
        elements.floating.style.maxHeight = `${Math.max(minHeight, availableHeight - spare)}px`;
        if (coverReference) elements.floating.style.minWidth = `${rects.reference.width}px`;
      },
    }),
  ];
}

/** Of what floats beside a control without a list in it. */
export function besidePlacement(distance: number, edge: number): Middleware[] {
  return [offset(distance), flip({ padding: edge }), shift({ padding: edge })];
}
