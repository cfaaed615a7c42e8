import { GpError } from "../errors.ts";
import { ByteReader, ByteWriter } from "./bytes.ts";

/** What the views of the score show: the first all tracks, each later one a single track, in their order. */
export interface PartConfiguration {
  readonly scoreViews: readonly ScoreView[];
  readonly trailingValue: number;
}

/** One view of the score. */
interface ScoreView {
  /** Bars of rest are drawn as one. */
  readonly isMultiRest: boolean;
  /** One for each track of the file. */
  readonly trackFlags: readonly TrackFlags[];
}

/** Which notations a view shows of one track. */
export interface TrackFlags {
  /** The stored byte, with bits beyond the known ones. It alone is written back. */
  readonly raw: number;
  readonly showStandardNotation: boolean;
  readonly showTablature: boolean;
  readonly showSlash: boolean;
  readonly showNumbered: boolean;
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
  const reader = new ByteReader(bytes, PartConfigurationError);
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
  const writer = new ByteWriter();
  writer.int32(scoreViews.length);
  for (const { isMultiRest, trackFlags } of scoreViews) {
    writer.byte(isMultiRest ? 1 : 0);
    writer.int32(trackFlags.length);
    writer.bytes(trackFlags.map(({ raw }) => raw));
  }
  writer.int32(trailingValue);
  return writer.finish();
}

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

/**
 * The entry doesn't say how many tracks it is for: that is the number of track flags in the first view of
 * the part configuration. Fails with a `LayoutConfigurationError`.
 */
export function decodeLayoutConfiguration(bytes: Uint8Array, trackCount: number): LayoutConfiguration {
  const reader = new ByteReader(bytes, LayoutConfigurationError);
  if (!Number.isInteger(trackCount) || trackCount < 0) reader.fail(`trackCount can't be ${trackCount}`);
  const expected = 10 + 2 * trackCount;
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
  const writer = new ByteWriter();
  writer.int32(configuration.zoomLevel);
  writer.byte(configuration.view);
  writer.byte(configuration.isMultiVoiceCursor ? 1 : 0);
  writer.bytes(trackVisibility.map((isVisible) => (isVisible ? 255 : 0)));
  writer.bytes(unknownTrackFlags);
  writer.int32(configuration.trailingValue);
  return writer.finish();
}

class PartConfigurationError extends GpError {}

class LayoutConfigurationError extends GpError {}
