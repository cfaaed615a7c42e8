import { clamp } from "@quavrelle/model";
import { childInnerText, childText, GpifFormatError, parseFloatSafe, parseIntSafe } from "../gpif/index.ts";
import { childElements, type XmlElement } from "../xml/index.ts";

/** Something that changes at a place in the song. */
export interface Automation {
  readonly barIndex: number;
  /** 0 to 1 of the bar. */
  readonly position: number;
  readonly element: XmlElement;
}

/** The automations of one type on a track or the master track, in the order of the file. */
export function automationsOf(owner: XmlElement, type: string): readonly Automation[] {
  return childElements(owner, "Automations")
    .flatMap((list) => childElements(list, "Automation"))
    .filter((element) => childInnerText(element, "Type") === type)
    .map((element) => {
      const bar = childText(element, "Bar");
      return {
        barIndex: bar === null ? -1 : parseIntSafe(bar, 0),
        position: clamp(parseFloatSafe(childText(element, "Position"), 0), 0, 1),
        element,
      };
    });
}

/** Far more than a bar has. Each may be drawn in the way of all others. */
const MAX_CHANGES = 1000;

/**
 * The values by bar, sorted by their place in it. Bars that the song lacks are left out. Fails with a `GpifFormatError`
 * when a bar has too many.
 */
export function groupByBar<Value extends { readonly position: number }>(
  values: readonly (readonly [barIndex: number, value: Value])[],
  barCount: number,
): Map<number, readonly Value[]> {
  const byBar = new Map<number, Value[]>();
  for (const [barIndex, value] of values) {
    if (barIndex < 0 || barIndex >= barCount) continue;
    const group = byBar.get(barIndex);
    if (group) group.push(value);
    else byBar.set(barIndex, [value]);
  }
  for (const group of byBar.values()) {
    if (group.length > MAX_CHANGES)
      throw new GpifFormatError(`a bar has more than ${MAX_CHANGES} automations`);
    group.sort((a, b) => a.position - b.position);
  }
  return byBar;
}
