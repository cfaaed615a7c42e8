import type { SustainPedal } from "@quavrelle/model";
import { hasCdataChild, innerText, parseIntSafe, splitSafe } from "../gpif/index.ts";
import { childElement, type XmlElement } from "../xml/index.ts";
import { automationsOf, groupByBar } from "./automations.ts";

/** The sustain pedal's marks by bar: each presses a pedal that is up or lifts one that is down. */
export function readSustainPedals(
  track: XmlElement,
  barCount: number,
): ReadonlyMap<number, readonly SustainPedal[]> {
  const marks = groupByBar(
    automationsOf(track, "SustainPedal").map(({ barIndex, element, position }) => {
      const type = isRelease(childElement(element, "Value")) ? "up" : "down";
      return [barIndex, { position, type }] as const;
    }),
    barCount,
  );
  let isDown = false;
  return new Map(
    [...marks]
      .sort(([a], [b]) => a - b)
      .map(([barIndex, bar]) => [
        barIndex,
        bar.filter(({ type }) => {
          const changes = (type === "down") !== isDown;
          if (changes) isDown = !isDown;
          return changes;
        }),
      ]),
  );
}

const RELEASE = 3;

/** The second number of the value says what the pedal does. */
function isRelease(value: XmlElement | null): boolean {
  if (!value || hasCdataChild(value)) return false;
  return parseIntSafe(splitSafe(innerText(value))[1] ?? null, 0) === RELEASE;
}
