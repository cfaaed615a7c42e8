import { type Automation, automationsOf } from "../../import/automations.ts";
import { childElements, elementOf, withChildElements, type XmlElement } from "../../xml/index.ts";
import { withChildAt, withText } from "../score/fields.ts";

/** Something that changes at a place in the song. */
export interface SongEvent {
  readonly barIndex: number;
  /** 0 to 1 of the bar. */
  readonly position: number;
  /** Writes what changes into the automation that stands for it. */
  readonly write: (automation: XmlElement) => XmlElement;
}

/** Where the bars that the file had are now; undefined for one that is gone. */
export type BarMap = (barIndex: number) => number | undefined;

/**
 * Makes the automations of one type on a track, or on the master track, say these events and nothing else.
 * Those that are there already move with their bars and keep whatever else they say.
 */
export function withEvents(
  owner: XmlElement,
  type: string,
  events: readonly SongEvent[],
  barMap: BarMap,
): XmlElement {
  const free = automationsOf(owner, type).map((entry) => ({ ...entry, barIndex: barMap(entry.barIndex) }));
  const written = new Map<XmlElement, XmlElement | null>(free.map(({ element }) => [element, null]));
  const added: XmlElement[] = [];
  for (const event of events) {
    const here = free.filter(({ barIndex }) => barIndex === event.barIndex);
    const present = here.find(({ position }) => position === event.position) ?? here[0];
    const automation = event.write(placed(event, type, present));
    if (present) {
      free.splice(free.indexOf(present), 1);
      written.set(present.element, automation);
    } else {
      added.push(automation);
    }
  }
  const update = (list: XmlElement): XmlElement =>
    withChildElements(
      list,
      childElements(list)
        .map((automation) => (written.has(automation) ? written.get(automation)! : automation))
        .filter((automation) => automation !== null),
    );
  const updated = withChildElements(
    owner,
    childElements(owner).map((child) => (child.name === "Automations" ? update(child) : child)),
  );
  if (added.length === 0) return updated;
  return withChildAt(updated, "Automations", (list) =>
    withChildElements(list, [...childElements(list), ...added]),
  );
}

function placed(
  { barIndex, position }: SongEvent,
  type: string,
  present: Pick<Automation, "element" | "position"> | undefined,
): XmlElement {
  const automation = present?.element ?? newAutomation(type);
  const moved = withText(automation, "Bar", barIndex);
  return present?.position === position ? moved : withText(moved, "Position", position);
}

const newAutomation = (type: string): XmlElement =>
  elementOf(
    `<Automation><Type>${type}</Type><Linear>false</Linear><Bar>0</Bar><Position>0</Position><Visible>true</Visible></Automation>`,
  );

/** The events that the automations say already, in bars that are still there. */
export const presentEvents = (owner: XmlElement, type: string, barMap: BarMap): readonly SongEvent[] =>
  automationsOf(owner, type).flatMap(({ barIndex, position }) => {
    const moved = barMap(barIndex);
    return moved === undefined ? [] : { barIndex: moved, position, write: (automation) => automation };
  });
