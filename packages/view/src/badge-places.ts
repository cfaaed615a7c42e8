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
/** At both ends of the text together, with some air for signs that a typeface makes wide. */
const PADDING = 13;

/** Where a badge may stand: beside the frame, and not beyond the space that belongs to its staves. */
interface Frame {
  readonly rect: Rect;
  readonly top: number;
  readonly bottom: number;
}

/** The badges of a document, each at the same place for as long as the document stands. */
export const badgePlacesOf = remember((document: EngravedDocument) => new BadgePlaces(document));

/** Finds room for badges at the frames of bars, so that they cover neither notes nor one another. */
class BadgePlaces {
  readonly #document: EngravedDocument;
  readonly #places = new Map<string, Rect | null>();

  constructor(document: EngravedDocument) {
    this.#document = document;
  }

  /**
   * Above the frame, as far to the right as possible, or else below it. Where there is no room it stands in the frame:
   * between the staves, or on lines where nothing else is. Null in a bar that is full of notes.
   */
  place(systemIndex: number, frame: Frame, text: string): Rect | null {
    const { rect, top, bottom } = frame;
    const key = `${systemIndex} ${rect.x} ${rect.y} ${text}`;
    const known = this.#places.get(key);
    if (known !== undefined) return known;
    const width = Math.min(rect.width, textWidth(text, TEXT_SIZE, TEXT_ADVANCES) + PADDING);
    const xs = steps(rect.x + rect.width - width, rect.x, -STEP);
    const above = steps(rect.y - DISTANCE - HEIGHT, top, -STEP);
    const below = steps(rect.y + rect.height + DISTANCE, bottom - HEIGHT, STEP);
    const inside = steps(rect.y + 1, rect.y + rect.height - HEIGHT - 1, STEP);
    const { lines, others } = this.#obstacles(systemIndex, rect);
    const find = (ys: readonly number[], obstacles: readonly Bounds[]): Rect | undefined => {
      for (const y of ys) {
        const level = obstacles.filter((other) => other.top < y + HEIGHT && other.bottom > y);
        const x = xs.find((left) => !level.some((other) => other.left < left + width && other.right > left));
        if (x !== undefined) return { x, y, width, height: HEIGHT };
      }
      return undefined;
    };
    const found =
      find([...above, ...below, ...inside], [...lines, ...others]) ?? find(inside, others) ?? null;
    this.#places.set(key, found);
    return found;
  }

  /** What stands over, in and under a frame, in document pixels; the lines of the staves by themselves. */
  #obstacles(
    systemIndex: number,
    { x, width }: Rect,
  ): { lines: readonly Bounds[]; others: readonly Bounds[] } {
    const system = this.#document.systems[systemIndex]!;
    const isNear = ({ left, right }: Pick<Bounds, "left" | "right">) => left < x + width && right > x;
    const lines: Bounds[] = [];
    const others: Bounds[] = [];
    for (const place of this.#places.values()) {
      if (!place) continue;
      const { x: left, y: top } = place;
      others.push({ left, right: left + place.width, top, bottom: top + place.height });
    }
    visitPrimitives(system, isNear, ({ left, right, top, bottom }, { role }) => {
      const bounds = { left, right, top: top + system.originY, bottom: bottom + system.originY };
      (role === "staffLine" ? lines : others).push(bounds);
    });
    return { lines, others };
  }
}

/** The numbers from one to the other, which may not lie before it. */
function steps(from: number, to: number, step: number): readonly number[] {
  const count = Math.floor((to - from) / step) + 1;
  return Array.from({ length: Math.max(0, count) }, (_, index) => from + index * step);
}
