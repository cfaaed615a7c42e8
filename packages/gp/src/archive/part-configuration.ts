import { GpError } from "../errors.ts";
import { FieldReader, FieldWriter } from "./fields.ts";

export class PartConfigurationError extends GpError {}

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
export interface ScoreView {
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
    if (value < 0) reader.fail(`${label} が負値 ${value} (offset ${offset})`);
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
  const trailingValue = reader.int32("末尾値");
  reader.end("実測レイアウトでは余りゼロのはず");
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
