/*
 * Translates an engraving style sheet between its bytes and a list of typed entries. Both decoders
 * share one reading loop: the lenient one folds the entries into a map, the strict one keeps order
 * and repeated keys and refuses values that would change when written again. The encoder walks the
 * list and checks each value against its type before writing it. Reader and writer use the same
 * two tables, so the order of the type names and the list lengths are part of the file format.
 */
import { GpError } from "../errors.ts";
import { ByteReader, ByteWriter } from "./bytes.ts";

/**
 * Ties a type name to the shape of its value, so that a `switch` on `type` in the writer also
 * narrows `value`.
 */
interface EntryOf<Type extends (typeof TYPES)[number], Value> {
  readonly key: string;
  readonly type: Type;
  readonly value: Value;
}

/** One engraving setting. */
export type StylesheetEntry =
  | EntryOf<"bool", boolean>
  | EntryOf<"int32" | "float32", number>
  | EntryOf<"string", string>
  | EntryOf<keyof typeof LIST_LENGTHS, readonly number[]>;

/** The types of values, each at the number that stands for it in the file. */
const TYPES = ["bool", "int32", "float32", "string", "point", "size", "rect", "color"] as const;

/** How many numbers the values that are lists have. */
const LIST_LENGTHS = { point: 2, size: 2, rect: 4, color: 4 } as const;

export type StylesheetValue = StylesheetEntry["value"];

/** The settings by key. Where the file repeats a key, the last one holds. */
export type Stylesheet = ReadonlyMap<string, StylesheetValue>;

/** Fails with a `BinaryStylesheetError`, or with the text decoder's own error. */
export const decodeBinaryStylesheet = (bytes: Uint8Array): Stylesheet =>
  new Map(readEntries(bytes, false).map(({ key, value }) => [key, value]));

/**
 * The settings in the order of the file. Refuses what `encodeBinaryStylesheetEntries` couldn't give back
 * byte for byte.
 */
export const decodeBinaryStylesheetEntries = (bytes: Uint8Array): readonly StylesheetEntry[] =>
  readEntries(bytes, true);

/**
 * Reads the count and then that many entries of key length, key, type number and value. Strictness
 * affects only bools and floats.
 */
function readEntries(bytes: Uint8Array, isStrict: boolean): StylesheetEntry[] {
  const reader = new ByteReader(bytes, BinaryStylesheetError);
  // A byte order mark at the start of a text is part of it.
  const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });
  const text = (length: number, label: string): string => {
    const bytes = reader.bytes(length, label);
    try {
      return decoder.decode(bytes);
    } catch {
      // Replaces the decoder's error by one that says which key or value was malformed.
      return reader.fail(`${label} is no text`);
    }
  };

  const readValue = (type: (typeof TYPES)[number], label: string): StylesheetValue => {
    switch (type) {
      case "bool": {
        const byte = reader.byte(label);
        // A 2 would be read as false and written back as 0, so the strict reading stops here. The
        // lenient one takes everything but 1 as false.
        if (isStrict && byte > 1) reader.fail(`${label} is neither true nor false: ${byte}`);
        return byte === 1;
      }
      case "int32":
        return reader.int32(label);
      case "float32": {
        const value = reader.float32(label);
        // Many bit patterns are NaN and the number doesn't tell which one was stored, so it
        // couldn't be given back to the byte.
        if (isStrict && Number.isNaN(value)) reader.fail(`${label} is no number`);
        return value;
      }
      case "string": {
        // Taken before the length is read, so that the message points at the length itself and not
        // behind it.
        const { offset } = reader;
        const length = reader.int16(label);
        if (length < 0) reader.fail(`${label} has a length below 0: ${length} (offset ${offset})`);
        return text(length, label);
      }
      case "color":
        // Colours have one byte for each part, unlike the other lists, whose parts are int32: a
        // color takes 4 bytes, a rect 16.
        return [...reader.bytes(LIST_LENGTHS.color, label)];
      default:
        return Array.from({ length: LIST_LENGTHS[type] }, () => reader.int32(label));
    }
  };

  const entries: StylesheetEntry[] = [];
  const entryCount = reader.int32("entryCount");
  if (entryCount < 0) reader.fail(`entryCount is below 0: ${entryCount}`);
  for (let index = 0; index < entryCount; index += 1) {
    // The inner call runs first and moves the reader past the length byte, so the key's bytes are
    // next.
    const key = text(reader.byte(`entry[${index}].keyLength`), `entry[${index}].key`);
    const typeNumber = reader.byte(`entry[${index}].type`);
    const label = `entry[${index}](${key})`;
    // The type number is an index into `TYPES`, which ends at 7, so 8 gives undefined and fails.
    const type = TYPES[typeNumber] ?? reader.fail(`${label} has the unknown type ${typeNumber}`);
    // The compiler can't see that the value read fits the type name, hence the cast: `readValue`
    // has to keep the two in step.
    entries.push({ key, type, value: readValue(type, label) } as StylesheetEntry);
  }
  reader.end(`the last of ${entryCount} entries`);
  return entries;
}

/** Fails with a `BinaryStylesheetError` that names the entry whose value doesn't fit its type. */
export function encodeBinaryStylesheetEntries(entries: readonly StylesheetEntry[]): Uint8Array {
  const writer = new ByteWriter();
  writeInt32(writer, entries.length, "entryCount");
  entries.forEach((entry, index) => {
    const label = `entry[${index}](${entry.key})`;
    const key = new TextEncoder().encode(entry.key);
    // The length is stored in one byte and counts UTF-8 bytes, not characters: "é" counts as 2.
    if (key.length > 255) fail(`${label} has a key of ${key.length} bytes, which is too long`);
    writer.byte(key.length);
    writer.bytes(key);
    writer.byte(TYPES.indexOf(entry.type));
    writeValue(writer, entry, label);
  });
  return writer.finish();
}

function writeValue(writer: ByteWriter, { type, value }: StylesheetEntry, label: string): void {
  switch (type) {
    case "bool":
      writer.byte(value ? 1 : 0);
      return;
    case "int32":
      writeInt32(writer, value, label);
      return;
    case "float32":
      // NaN differs from itself and would otherwise be reported below as a rounding problem.
      if (Number.isNaN(value)) fail(`${label} is no number`);
      // 0.1 becomes 0.10000000149011612 as a float32, so it would be read back as another number.
      // 0.5 passes.
      if (Math.fround(value) !== value) fail(`${label} is not rounded to a float32: ${value}`);
      writer.float32(value);
      return;
    case "string": {
      const bytes = new TextEncoder().encode(value);
      // The length is a signed int16, and a 32768 would be read back as a negative length.
      if (bytes.length > 32767) fail(`${label} has a text of ${bytes.length} bytes, which is too long`);
      writer.int16(bytes.length);
      writer.bytes(bytes);
      return;
    }
    default: {
      const count = LIST_LENGTHS[type];
      // The file doesn't store how many numbers a list has, so a wrong count would shift
      // everything after it.
      if (value.length !== count) fail(`${label} is a ${type} of ${count} numbers and has ${value.length}`);
      for (const part of value) {
        if (type === "color") writeColorPart(writer, part, label);
        else writeInt32(writer, part, label);
      }
    }
  }
}

function writeInt32(writer: ByteWriter, value: number, label: string): void {
  // `| 0` wraps to 32 bits and cuts off fractions: 2147483648 turns into -2147483648 and 1.5 into
  // 1, so both differ and are refused.
  if ((value | 0) !== value) fail(`${label} is no int32: ${value}`);
  writer.int32(value);
}

function writeColorPart(writer: ByteWriter, value: number, label: string): void {
  // The mask changes whatever doesn't fit a byte: 256 becomes 0 and -1 becomes 255.
  if ((value & 0xff) !== value) fail(`${label} has a colour beyond 0 to 255: ${value}`);
  writer.byte(value);
}

function fail(message: string): never {
  throw new BinaryStylesheetError(message);
}

/**
 * Not exported, so other modules can only test for `GpError`. The functions above may name it
 * because they run after the module has loaded.
 */
class BinaryStylesheetError extends GpError {}
