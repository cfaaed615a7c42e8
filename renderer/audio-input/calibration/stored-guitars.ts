/*
 * Rebuilds measured guitars from an unknown value, checking from the outside in: the list, each
 * guitar, its stiffness and its strings. A reader returns null for a part it can't use, and that
 * null drops the whole guitar but not its neighbours. Accepted guitars are new objects holding
 * just the known fields.
 */
import { isIntegerInRange, isNumberInRange, isRecord } from "@quavrelle/model";
import type { GuitarProfile } from "../../contracts/index.ts";

/*
 * Readers for measured guitars from the settings, which may hold anything. What is broken is left out.
 */

/** The usable ones. Of several with the same id, the first. */
export function sanitizeGuitarProfiles(value: unknown): readonly GuitarProfile[] {
  if (!Array.isArray(value)) return [];
  // Broken entries go before ids are compared, so a broken guitar can't displace a usable one with
  // the same id.
  const guitars = value.map(sanitizeGuitarProfile).filter((guitar) => guitar !== null);
  return guitars.filter(({ id }, index) => guitars.findIndex((other) => other.id === id) === index);
}

function sanitizeGuitarProfile(value: unknown): GuitarProfile | null {
  if (!isRecord(value)) return null;
  const { id, name, measuredAt } = value;
  // Stiffness is read first because its number of strings is the length the strings list must
  // have. Without it strings is null too, so the check below covers both.
  const stiffness = sanitizeStiffness(value.stiffness);
  const strings = stiffness && sanitizeStrings(value.strings, stiffness.openB.length);
  if (!isText(id) || !isText(name) || !isText(measuredAt) || !strings) return null;
  return Number.isNaN(Date.parse(measuredAt)) ? null : { id, name, stiffness, strings, measuredAt };
}

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

function sanitizeStiffness(value: unknown): GuitarProfile["stiffness"] | null {
  if (!isRecord(value)) return null;
  const { openB, openMidi } = value;
  if (!Array.isArray(openB) || !Array.isArray(openMidi)) return null;
  // The smallest positive number as lower bound keeps out zero and negative values. Both arrays
  // must be equally long, as they are matched by index.
  const isSound =
    openB.length > 0 &&
    openB.length === openMidi.length &&
    openB.every((b) => isNumberInRange(b, Number.MIN_VALUE)) &&
    openMidi.every((midi) => isIntegerInRange(midi, 0, 127));
  return isSound ? { openB: [...openB], openMidi: [...openMidi] } : null;
}

function sanitizeStrings(value: unknown, count: number): GuitarProfile["strings"] | null {
  if (!Array.isArray(value) || value.length !== count) return null;
  const strings = value.map((entry): GuitarProfile["strings"][number] | null => {
    if (!isRecord(entry)) return null;
    const { source, sampleCount, spread } = entry;
    // Zero is valid for both numbers: a string with a factory value has no samples and no spread.
    const isSound =
      (source === "measured" || source === "default") &&
      isIntegerInRange(sampleCount, 0) &&
      isNumberInRange(spread, 0);
    return isSound ? { source, sampleCount, spread } : null;
  });
  // One bad entry voids the list, since leaving it out would shift the others to the wrong
  // strings.
  return strings.every((entry) => entry !== null) ? strings : null;
}
