import { type BeatAddress, COUNT_LIMIT, type WarningCollector } from "@quavrelle/model";
import { childText, parseFloatSafe } from "../gpif/index.ts";
import { addWarning } from "../warnings.ts";
import { attributeValue, listedElements, type XmlElement } from "../xml/index.ts";

/** The relative width of a bar or master bar, from the extended property of that id; undefined when plain. */
export function readDisplayScale(
  bar: XmlElement,
  id: string,
  location: BeatAddress,
  warnings: WarningCollector,
): number | undefined {
  const property = listedElements(bar, "XProperties", "XProperty").findLast(
    (entry) => attributeValue(entry, "id") === id,
  );
  if (!property) return undefined;
  const scale = parseFloatSafe(childText(property, "Double") ?? childText(property, "Float"), 1);
  if (scale > 0 && scale <= COUNT_LIMIT) return scale === 1 ? undefined : scale;
  addWarning(warnings, "display-scale-invalid", { value: String(scale) }, location);
  return undefined;
}
