import { attributeValue, childElement, setAttribute, type XmlElement } from "../../xml/index.ts";
import { withChild, withChildAt } from "../score/fields.ts";

/** Whether a note goes on with an earlier one, and whether a later one goes on with it. */
interface Tie {
  readonly origin: boolean;
  readonly destination: boolean;
}

/** Sets one side of a note's tie or both. */
export function withTie(note: XmlElement, sides: Partial<Tie>): XmlElement {
  const present = childElement(note, "Tie");
  const isSet = (side: keyof Tie): boolean =>
    sides[side] ?? (present && attributeValue(present, side))?.toLowerCase() === "true";
  const [origin, destination] = [isSet("origin"), isSet("destination")];
  if (!origin && !destination) return withChild(note, "Tie", null);
  return withChildAt(note, "Tie", (tie) =>
    setAttribute(setAttribute(tie, "origin", String(origin)), "destination", String(destination)),
  );
}
