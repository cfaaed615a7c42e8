import { childInnerText, childText, parseFloatSafe, parseIntSafe } from "../../gpif/values.ts";
import { childElement, childElements, withChildElements } from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { withChildAt, withText } from "../fields.ts";
import type { BarMap } from "./automations.ts";

/*
 * What changes in a file at some place and isn't known to the song: the mixer's settings, and the points that tie a
 * recording to the bars.
 */

/** How the bars of the file and those of the song belong together. */
interface MovedBars {
  readonly placeOf: BarMap;
  readonly nextPlaceOf: BarMap;
  /** The written bar of every bar that is played. */
  readonly played: readonly number[];
}

/** Moves such changes with their bars, wherever they stand in the element. */
export function withMovedAutomations(element: XmlElement, bars: MovedBars): XmlElement {
  if (element.name === "Automations") return withMovedList(element, bars);
  if (MUSIC.has(element.name)) return element;
  return withChildElements(
    element,
    childElements(element).map((child) => withMovedAutomations(child, bars)),
  );
}

/** The tables that only hold notes and bars. */
const MUSIC: ReadonlySet<string> = new Set(["MasterBars", "Bars", "Voices", "Beats", "Notes", "Rhythms"]);

/** These are written with the song's own fields. */
const KNOWN_TYPES: ReadonlySet<string> = new Set(["Tempo", "Sound", "SustainPedal"]);

function withMovedList(list: XmlElement, bars: MovedBars): XmlElement {
  const settings: MovedSetting[] = [];
  const elements = childElements(list).map((element): XmlElement | MovedSetting | null => {
    const type = childInnerText(element, "Type");
    if (KNOWN_TYPES.has(type)) return element;
    if (type === "SyncPoint") return movedSyncPoint(element, bars);
    const setting = movedSetting(element, type, bars);
    if (setting) settings.push(setting);
    return setting;
  });
  const holding = new Map<string, MovedSetting>();
  for (const setting of settings) {
    if (setting.claim >= (holding.get(setting.place)?.claim ?? 0)) holding.set(setting.place, setting);
  }
  return withChildElements(
    list,
    elements.flatMap((entry) => {
      if (!entry || !("claim" in entry)) return entry ?? [];
      return entry.claim === CLAIMS.own || holding.get(entry.place) === entry ? entry.element : [];
    }),
  );
}

/** A setting of the mixer at its new place. It holds on until the next one of its type. */
interface MovedSetting {
  readonly element: XmlElement;
  /** Its type, with the place where it begins. */
  readonly place: string;
  /** Of several at one place, that with the greatest claim holds, and of equal ones the last. */
  readonly claim: number;
}

const CLAIMS = { initial: 0, handedOn: 1, own: 2 } as const;

/** The first setting of the song stays at its start, and that of a bar that is gone holds from the next one on. */
function movedSetting(element: XmlElement, type: string, bars: MovedBars): MovedSetting | null {
  const barIndex = parseIntSafe(childText(element, "Bar"), 0);
  const position = parseFloatSafe(childText(element, "Position"), 0);
  const settingAt = (bar: number, at: number, claim: keyof typeof CLAIMS): MovedSetting => {
    const placed = withText(element, "Bar", bar);
    return {
      element: at === position ? placed : withText(placed, "Position", at),
      place: `${type} ${bar} ${at}`,
      claim: CLAIMS[claim],
    };
  };
  if (barIndex === 0 && position === 0) return settingAt(0, 0, "initial");
  const place = bars.placeOf(barIndex);
  if (place !== undefined) return settingAt(place, position, "own");
  const next = bars.nextPlaceOf(barIndex);
  return next === undefined ? null : settingAt(next, 0, "handedOn");
}

/**
 * A point of a recording names its bar as it is written, with the time that it is played there, and as it is played. It
 * goes with its bar.
 */
function movedSyncPoint(element: XmlElement, { placeOf, played }: MovedBars): XmlElement | null {
  const value = childElement(element, "Value");
  const written = value && childText(value, "BarIndex");
  const place = placeOf(parseIntSafe(written ?? childText(element, "Bar"), 0));
  if (place === undefined) return null;
  if (written === null) return withText(element, "Bar", place);
  const occurrence = parseIntSafe(childText(value!, "BarOccurrence"), 0);
  const times = played.flatMap((barIndex, index) => (barIndex === place ? index : []));
  const time = times[occurrence];
  if (time === undefined) return null;
  return withChildAt(withText(element, "Bar", time), "Value", (child) => withText(child, "BarIndex", place));
}
