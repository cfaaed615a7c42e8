import { type EngravedDocument, textWidth } from "@quavrelle/engrave";
import { remember } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import { type Bounds, visitPrimitives } from "./primitive-bounds.ts";

const HEIGHT = 15;
/** Between the badge and what it says something about. */
const DISTANCE = 4;
const STEP = 4;
const TEXT_SIZE = 10;
/** Wide enough for any typeface. */
const TEXT_ADVANCES = { latin: 0.72, digit: 0.64, cjk: 1.05 };
/** At both ends of the text together. */
const PADDING = 10;

/** Where a badge may stand: beside the frame, and not beyond the space that belongs to its staves. */
interface Frame {
  readonly rect: Rect;
  readonly top: number;
  readonly bottom: number;
}

/** The badges of a document, each at the same place for as long as the document stands. */
export const badgePlacesOf = remember((document: EngravedDocument) => new BadgePlaces(document));

/** Finds room for badges beside the frames of bars, so that they cover neither music nor one another. */
class BadgePlaces {
  readonly #document: EngravedDocument;
  readonly #places = new Map<string, Rect | null>();

  constructor(document: EngravedDocument) {
    this.#document = document;
  }

  /** At the frame's right end, above it or else below; null where there is no room. */
  place(systemIndex: number, { rect, top, bottom }: Frame, text: string): Rect | null {
    const key = `${systemIndex} ${rect.x} ${rect.y} ${text}`;
    const known = this.#places.get(key);
    if (known !== undefined) return known;
    const width = Math.min(rect.width, textWidth(text, TEXT_SIZE, TEXT_ADVANCES) + PADDING);
    const x = rect.x + rect.width - width;
    const obstacles = this.#obstacles(systemIndex, x, x + width);
    const isFree = (y: number) => !obstacles.some((other) => other.top < y + HEIGHT && other.bottom > y);
    const above = steps(rect.y - DISTANCE - HEIGHT, top, -STEP);
    const below = steps(rect.y + rect.height + DISTANCE, bottom - HEIGHT, STEP);
    const y = [...above, ...below].find(isFree);
    const found = y === undefined ? null : { x, y, width, height: HEIGHT };
    this.#places.set(key, found);
    return found;
  }

  /** What stands between two verticals of the system, in document pixels. */
  #obstacles(systemIndex: number, left: number, right: number): readonly Pick<Bounds, "top" | "bottom">[] {
    const system = this.#document.systems[systemIndex]!;
    const shift = system.originY;
    const found: Pick<Bounds, "top" | "bottom">[] = [];
    for (const place of this.#places.values()) {
      if (place && place.x < right && place.x + place.width > left)
        found.push({ top: place.y, bottom: place.y + place.height });
    }
    visitPrimitives(
      system,
      (bounds) => bounds.left < right && bounds.right > left,
      ({ top, bottom }) => found.push({ top: top + shift, bottom: bottom + shift }),
    );
    return found;
  }
}

/** The heights from one to the other. */
function steps(from: number, to: number, step: number): readonly number[] {
  const count = Math.floor((to - from) / step) + 1;
  return Array.from({ length: Math.max(0, count) }, (_, index) => from + index * step);
}
