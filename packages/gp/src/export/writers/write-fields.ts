import { isSameValue } from "@quavrelle/model";
import type { XmlElement } from "../../xml/index.ts";

/**
 * Writes one field of a record into the element that stands for it, beside everything else that is there.
 * Gives null when the file has no words for the value: what was there then stays.
 */
export type FieldWriter<Model, Value, Context> = (
  element: XmlElement,
  value: Value,
  record: Model,
  context: Context,
) => XmlElement | null;

/** The fields of a record that the file can hold. */
export type FieldWriters<Model, Context = undefined> = {
  readonly [Field in Extract<keyof Model, string>]?: FieldWriter<Model, Model[Field], Context>;
};

/** The element with the fields in which the record differs from what the element was read as. */
export function writeFields<Model extends object, Context>(
  writers: FieldWriters<Model, Context>,
  element: XmlElement,
  record: Model,
  before: Partial<NoInfer<Model>>,
  context: Context,
): XmlElement {
  let written = element;
  for (const field of Object.keys(writers) as Extract<keyof Model, string>[]) {
    const value = record[field];
    if (!isSameValue(value, before[field])) {
      written = writers[field]!(written, value, record, context) ?? written;
    }
  }
  return written;
}
