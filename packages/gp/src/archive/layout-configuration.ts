import { GpError } from "../errors.ts";
import { FieldReader, FieldWriter } from "./fields.ts";

export class LayoutConfigurationError extends GpError {}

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
  if (!Number.isInteger(trackCount) || trackCount < 0) reader.fail(`trackCount が不正 ${trackCount}`);
  const expected = lengthFor(trackCount);
  if (bytes.length !== expected) {
    reader.fail(
      `長さ ${bytes.length} バイトが実測レイアウトと合わない(trackCount ${trackCount} なら ${expected} バイトのはず)`,
    );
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
      `trackCount ${trackCount} と配列長が合わない(trackVisibility ${trackVisibility.length} / unknownTrackFlags ${unknownTrackFlags.length})`,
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
