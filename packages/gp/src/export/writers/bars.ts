/*
 * Maps the fields of a bar model to changes of its element, one writer for each field, each
 * returning the element to use from then on. Absent values become a default or null.
 */
import type { BarModel } from "@quavrelle/model";
import { CLEF_WORDS, OTTAVA_WORDS, SIMILE_MARK_WORDS, X_PROPERTIES } from "../../tables/index.ts";
import { hasChildElement, type XmlElement } from "../../xml/index.ts";
import { withText, withXProperty } from "../score/fields.ts";
import type { FieldWriters } from "./write-fields.ts";

/** The relative width of a bar; the plain width is left out. */
function writeScale(bar: XmlElement, scale: number | undefined): XmlElement {
  if (scale === undefined) return withXProperty(bar, X_PROPERTIES.barScale, null);
  return withXProperty(bar, X_PROPERTIES.barScale, (property) => {
    // Keeps the number type that the property has: Float only if it stands there without a Double.
    // A new property has neither and gets a Double.
    const isSingle = hasChildElement(property, "Float") && !hasChildElement(property, "Double");
    return withText(property, isSingle ? "Float" : "Double", scale);
  });
}

/** The fields of a bar beside its voices. */
export const BAR_WRITERS: FieldWriters<BarModel> = {
  clef: (bar, clef = "g2") => withText(bar, "Clef", CLEF_WORDS.write(clef)),
  clefOttava: (bar, ottava) => withText(bar, "Ottavia", ottava ? OTTAVA_WORDS.write(ottava) : null),
  simileMark: (bar, mark) => withText(bar, "SimileMark", mark ? SIMILE_MARK_WORDS.write(mark) : null),
  displayScale: writeScale,
};
