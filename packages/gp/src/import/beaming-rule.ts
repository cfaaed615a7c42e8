import type { BeamingRule, BeatAddress, TimeSignature, WarningCollector } from "@quavrelle/model";
import { xPropertiesOf } from "../gpif/index.ts";
import { BEAMING_GROUP_BASE, MAX_BEAMING_GROUPS, NOTE_VALUE_NUMBERS, X_PROPERTIES } from "../tables/index.ts";
import { addWarning } from "../warnings.ts";
import type { XmlElement } from "../xml/index.ts";

/**
 * How a bar is beamed, when that isn't how its time signature has it anyway: most files spell the usual rule
 * for every bar, and it would stay behind when the bar gets another signature.
 */
export function readBeamingRule(
  masterBar: XmlElement,
  timeSignature: TimeSignature,
  location: BeatAddress,
  warnings: WarningCollector,
): BeamingRule | undefined {
  const properties = xPropertiesOf(masterBar);
  const groups = Array.from({ length: MAX_BEAMING_GROUPS }, (_, index) =>
    Math.max(0, properties.get(String(BEAMING_GROUP_BASE + index)) ?? 0),
  );
  const rule = groups.slice(0, groups.findLastIndex((size) => size !== 0) + 1);
  const unit = properties.get(X_PROPERTIES.beamingUnit);
  if (unit === undefined || rule.length === 0) return undefined;
  const duration = NOTE_VALUE_NUMBERS.get(unit);
  if (!duration) {
    addWarning(warnings, "beaming-unit-unknown", { denominator: unit }, location);
    return undefined;
  }
  return duration === "eighth" && isUsual(rule, timeSignature) ? undefined : { duration, groups: rule };
}

/** Whether groups of eighths are threes in compound time and pairs otherwise, as far as the bar goes. */
function isUsual(groups: readonly number[], { denominator, numerator }: TimeSignature): boolean {
  const size = denominator === 8 && numerator % 3 === 0 ? 3 : 2;
  const count = Math.ceil((8 * numerator) / denominator / size);
  return groups.slice(0, count).every((group) => group === size);
}
