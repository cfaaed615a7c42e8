/** The bands above a staff, nearest first. */
export const ABOVE_BANDS = [
  "notes",
  "barNumber",
  "whammyDip",
  "whammyRise",
  "golpe",
  "pickStroke",
  "fade",
  "tap",
  "wah",
  "rasgueado",
  "ornament",
  "leftHandTap",
  "stringNumber",
  "palmMute",
  "letRing",
  "harmonicLabel",
  "vibrato",
  "trill",
  "ottava",
  "whammy",
  "barre",
  "fermata",
  "chord",
  "timer",
  "beatText",
  "soundChange",
  "lyrics",
  "direction",
  "section",
  "tempo",
  "volta",
] as const;
export type AboveBandName = (typeof ABOVE_BANDS)[number];

/** The bands below a staff, nearest first. */
export const BELOW_BANDS = [
  "notes",
  "golpeThumb",
  "crescendo",
  "dynamics",
  "ottava",
  "sustainPedal",
] as const;
export type BelowBandName = (typeof BELOW_BANDS)[number];

const indexed = <Name extends string>(names: readonly Name[]) =>
  Object.fromEntries(names.map((name, index) => [name, index])) as Readonly<Record<Name, number>>;

/** Index of each band in every list of band values: `AboveBand.tempo`. */
export const AboveBand = indexed(ABOVE_BANDS);
export const BelowBand = indexed(BELOW_BANDS);

/** One height per band of one side, in staff spaces; 0: the band is not used. */
export type BandHeights = readonly number[];

/** What one staff bar needs around its staff. */
export interface VerticalExtent {
  readonly above: BandHeights;
  readonly below: BandHeights;
}

/** For each band a set of bars: bit (j mod 32) of word (j div 32) stands for the j-th bar. */
export type BandUsage = readonly Uint32Array[];

/** The bands of one staff over several bars. */
export interface StaffBandExtent extends VerticalExtent {
  readonly aboveUsage: BandUsage;
  readonly belowUsage: BandUsage;
}

/** Stacked bands: how far each one's inner edge stands off the staff, and the height of the stack. */
export interface PackedBands {
  readonly offsets: readonly number[];
  readonly total: number;
}
