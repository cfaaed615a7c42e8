import { compact, type TempoChange } from "@quavrelle/model";
import {
  childInnerText,
  childText,
  type GpifDocument,
  hasCdataChild,
  innerText,
  parseFloatSafe,
  parseIntSafe,
  splitSafe,
} from "../gpif/index.ts";
import { TEMPO_UNITS } from "../tables/index.ts";
import { childElement, type XmlElement } from "../xml/index.ts";
import { flag } from "./absent.ts";
import { type Automation, automationsOf, groupByBar } from "./automations.ts";

interface SongTempo {
  readonly tempoBpm: number;
  readonly tempoLabel: string | undefined;
  readonly changesByBar: ReadonlyMap<number, readonly TempoChange[]>;
}

const DEFAULT_BPM = 120;
const MAX_BPM = 1000;

/**
 * The song's tempo is the one at its very start. When the file has none there, it is that of the next change
 * in the first bar.
 */
export function readTempo({ masterBars, masterTrack }: GpifDocument): SongTempo {
  const automations = masterTrack ? automationsOf(masterTrack, "Tempo") : [];
  const changesByBar = groupByBar(automations.flatMap(toChange), masterBars.length);
  const [first, ...rest] = changesByBar.get(0) ?? [];
  if (first?.position === 0) changesByBar.set(0, rest);
  return { tempoBpm: first?.bpm ?? DEFAULT_BPM, tempoLabel: first?.label, changesByBar };
}

/** Nothing for a tempo of nothing, which would stop the song. */
function toChange({ barIndex, element, position }: Automation): [number, TempoChange][] {
  const bpm = parseTempoValue(childElement(element, "Value"));
  if (!(bpm > 0)) return [];
  const change = compact<TempoChange>({
    position,
    bpm: Math.min(bpm, MAX_BPM),
    isLinear: flag(childInnerText(element, "Linear").toLowerCase() === "true"),
    label: childText(element, "Text") || undefined,
  });
  return [[barIndex, change]];
}

/** Quarter notes per minute. The file has a number and the unit that it counts; a lone number counts eighths. */
export function parseTempoValue(value: XmlElement | null): number {
  if (!value || hasCdataChild(value)) return 0;
  const [number = null, unit] = splitSafe(innerText(value));
  return parseFloatSafe(number, 0) * tempoMultiplier(unit === undefined ? 1 : parseIntSafe(unit, 0));
}

/** The quarter notes in a unit; an unknown one counts as a quarter. */
export const tempoMultiplier = (unit: number): number => TEMPO_UNITS.get(unit) ?? 1;
