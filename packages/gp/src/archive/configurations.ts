import { GpError } from "../errors.ts";

/** The error class of the entry that is being read or written. */
type Failure = new (message: string) => GpError;

/** Fifty times the largest entries. What they say takes many times their size in memory. */
const MAX_ENTRY_SIZE = 1024 * 1024;

/** Reads the big-endian fields of a side entry, one after another. The labels name them in error messages. */
export class FieldReader {
  readonly #bytes: Uint8Array;
  readonly #view: DataView;
  readonly #Failure: Failure;
  #offset = 0;

  constructor(bytes: Uint8Array, Failure: Failure) {
    this.#bytes = bytes;
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    this.#Failure = Failure;
    if (bytes.length > MAX_ENTRY_SIZE) this.fail(`the entry is larger than ${MAX_ENTRY_SIZE} bytes`);
  }

  /** Where the next field begins. */
  get offset(): number {
    return this.#offset;
  }

  byte(label: string): number {
    return this.#view.getUint8(this.#take(1, label));
  }

  int16(label: string): number {
    return this.#view.getInt16(this.#take(2, label));
  }

  int32(label: string): number {
    return this.#view.getInt32(this.#take(4, label));
  }

  float32(label: string): number {
    return this.#view.getFloat32(this.#take(4, label));
  }

  bytes(count: number, label: string): Uint8Array {
    const start = this.#take(count, label);
    return this.#bytes.subarray(start, start + count);
  }

  /** Fails when something is left, with a word on what that means. */
  end(meaning: string): void {
    const left = this.#bytes.length - this.#offset;
    if (left > 0) this.fail(`${left} bytes are left after ${meaning}`);
  }

  fail(message: string): never {
    throw new this.#Failure(message);
  }

  #take(count: number, label: string): number {
    const start = this.#offset;
    if (start + count > this.#bytes.length) this.fail(`${label} lies past the end (offset ${start})`);
    this.#offset += count;
    return start;
  }
}

/** Joins big-endian fields to the bytes of a side entry. Values must fit: the encoders check them. */
export class FieldWriter {
  readonly #bytes: number[] = [];
  readonly #field = new DataView(new ArrayBuffer(4));

  byte(value: number): void {
    this.#bytes.push(value & 0xff);
  }

  int16(value: number): void {
    this.#field.setInt16(0, value);
    this.#push(2);
  }

  int32(value: number): void {
    this.#field.setInt32(0, value);
    this.#push(4);
  }

  float32(value: number): void {
    this.#field.setFloat32(0, value);
    this.#push(4);
  }

  bytes(values: Iterable<number>): void {
    for (const value of values) this.byte(value);
  }

  finish(): Uint8Array {
    return Uint8Array.from(this.#bytes);
  }

  #push(count: number): void {
    for (let index = 0; index < count; index += 1) this.#bytes.push(this.#field.getUint8(index));
  }
}

class PartConfigurationError extends GpError {}

/** Which notations a view shows of one track. */
export interface TrackFlags {
  /** The stored byte, with bits beyond the known ones. It alone is written back. */
  readonly raw: number;
  readonly showStandardNotation: boolean;
  readonly showTablature: boolean;
  readonly showSlash: boolean;
  readonly showNumbered: boolean;
}

/** One view of the score. */
interface ScoreView {
  /** Bars of rest are drawn as one. */
  readonly isMultiRest: boolean;
  /** One for each track of the file. */
  readonly trackFlags: readonly TrackFlags[];
}

/** What the views of the score show: the first all tracks, each later one a single track, in their order. */
export interface PartConfiguration {
  readonly scoreViews: readonly ScoreView[];
  readonly trailingValue: number;
}

/** The bit of each notation in a track's flag byte. */
export const TRACK_FLAG_BITS = {
  showStandardNotation: 1,
  showTablature: 2,
  showSlash: 4,
  showNumbered: 8,
} as const satisfies Partial<Record<keyof TrackFlags, number>>;

export const decodeFlags = (raw: number): TrackFlags => ({
  raw,
  showStandardNotation: (raw & TRACK_FLAG_BITS.showStandardNotation) !== 0,
  showTablature: (raw & TRACK_FLAG_BITS.showTablature) !== 0,
  showSlash: (raw & TRACK_FLAG_BITS.showSlash) !== 0,
  showNumbered: (raw & TRACK_FLAG_BITS.showNumbered) !== 0,
});

/** Fails with a `PartConfigurationError`. */
export function decodePartConfiguration(bytes: Uint8Array): PartConfiguration {
  const reader = new FieldReader(bytes, PartConfigurationError);
  const count = (label: string): number => {
    const { offset } = reader;
    const value = reader.int32(label);
    if (value < 0) reader.fail(`${label} is below 0: ${value} (offset ${offset})`);
    return value;
  };

  const scoreViews: ScoreView[] = [];
  const viewCount = count("scoreViewCount");
  for (let view = 0; view < viewCount; view += 1) {
    const isMultiRest = reader.byte(`view[${view}].isMultiRest`) !== 0;
    const trackFlags: TrackFlags[] = [];
    const trackCount = count(`view[${view}].trackCount`);
    for (let track = 0; track < trackCount; track += 1) {
      trackFlags.push(decodeFlags(reader.byte(`view[${view}].trackFlags[${track}]`)));
    }
    scoreViews.push({ isMultiRest, trackFlags });
  }
  const trailingValue = reader.int32("trailingValue");
  reader.end("the last field");
  return { scoreViews, trailingValue };
}

export function encodePartConfiguration({ scoreViews, trailingValue }: PartConfiguration): Uint8Array {
  const writer = new FieldWriter();
  writer.int32(scoreViews.length);
  for (const { isMultiRest, trackFlags } of scoreViews) {
    writer.byte(isMultiRest ? 1 : 0);
    writer.int32(trackFlags.length);
    writer.bytes(trackFlags.map(({ raw }) => raw));
  }
  writer.int32(trailingValue);
  return writer.finish();
}

class LayoutConfigurationError extends GpError {}

/** How the score was last looked at. */
export interface LayoutConfiguration {
  readonly zoomLevel: number;
  readonly view: number;
  readonly isMultiVoiceCursor: boolean;
  /** For each track of the file whether the view of all tracks shows it. */
  readonly trackVisibility: readonly boolean[];
  /** A byte for each track, kept as read. */
  readonly unknownTrackFlags: readonly number[];
  readonly trailingValue: number;
}

const lengthFor = (trackCount: number): number => 10 + 2 * trackCount;

/**
 * The entry doesn't say how many tracks it is for: that is the number of track flags in the first view of
 * the part configuration. Fails with a `LayoutConfigurationError`.
 */
export function decodeLayoutConfiguration(bytes: Uint8Array, trackCount: number): LayoutConfiguration {
  const reader = new FieldReader(bytes, LayoutConfigurationError);
  if (!Number.isInteger(trackCount) || trackCount < 0) reader.fail(`trackCount can't be ${trackCount}`);
  const expected = lengthFor(trackCount);
  if (bytes.length !== expected) {
    reader.fail(`${bytes.length} bytes, where trackCount ${trackCount} asks for ${expected}`);
  }
  return {
    zoomLevel: reader.int32("zoomLevel"),
    view: reader.byte("view"),
    isMultiVoiceCursor: reader.byte("isMultiVoiceCursor") !== 0,
    trackVisibility: Array.from(reader.bytes(trackCount, "trackVisibility"), (byte) => byte !== 0),
    unknownTrackFlags: [...reader.bytes(trackCount, "unknownTrackFlags")],
    trailingValue: reader.int32("trailingValue"),
  };
}

/** Fails with a `LayoutConfigurationError` when a list is not one entry for each track. */
export function encodeLayoutConfiguration(
  configuration: LayoutConfiguration,
  trackCount: number,
): Uint8Array {
  const { trackVisibility, unknownTrackFlags } = configuration;
  if (trackVisibility.length !== trackCount || unknownTrackFlags.length !== trackCount) {
    throw new LayoutConfigurationError(
      `the lists are not one entry for each of ${trackCount} tracks: trackVisibility ${trackVisibility.length}, unknownTrackFlags ${unknownTrackFlags.length}`,
    );
  }
  const writer = new FieldWriter();
  writer.int32(configuration.zoomLevel);
  writer.byte(configuration.view);
  writer.byte(configuration.isMultiVoiceCursor ? 1 : 0);
  writer.bytes(trackVisibility.map((isVisible) => (isVisible ? 255 : 0)));
  writer.bytes(unknownTrackFlags);
  writer.int32(configuration.trailingValue);
  return writer.finish();
}
