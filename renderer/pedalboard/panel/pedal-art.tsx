/**
 * Paints a small line picture for a pedal, looked up in a fixed table by its category and model. A
 * drawing may have a path, circles or both, in the units of the 48 x 16 viewBox, and the svg
 * scales them together. The component keeps no state, and a pair without an entry in the table
 * yields no picture.
 */
interface Drawing {
  /**
   * SVG path data, put into the `d` attribute unchanged; left out where circles alone make the
   * picture, as for the phaser.
   */
  readonly path?: string;
  /** Centre and radius. */
  readonly circles?: readonly (readonly [cx: number, cy: number, r: number])[];
}

/** What is painted on each model, on a field of 48 x 16. */
const PEDAL_ART: Readonly<Record<string, Drawing>> = {
  "compressor/standard": { path: "M8 3v10l10-5zM40 3v10l-10-5zM24 5v6" },
  "overdrive/standard": { path: "M3 13c4-14 10-14 14 0M17 13c4-14 10-14 14 0M31 13c4-14 10-14 14 0" },
  "overdrive/transparent": { path: "M4 13c10-14 30-14 40 0" },
  "distortion/standard": { path: "M4 12l6-8 6 8 6-8 6 8 6-8 6 8 4-5" },
  "distortion/yellow": { path: "M8 8h11M19 3v10l10-5zM29 3v10M29 8h11" },
  "distortion/fuzz": { path: "M4 9l2-5 3 9 2-7 3 4 2-8 3 11 3-9 2 5 3-7 2 10 3-8 2 6 3-9 2 8 3-5 2 3" },
  "eq3/standard": {
    path: "M12 2v12M24 2v12M36 2v12",
    circles: [
      [12, 10, 2],
      [24, 5, 2],
      [36, 8, 2],
    ],
  },
  "chorus/standard": { path: "M5 6q5-6 10 0t10 0 10 0 8 0M5 12q5-6 10 0t10 0 10 0 8 0" },
  "modulation/phaser": {
    circles: [
      [20, 8, 6],
      [28, 8, 6],
    ],
  },
  "modulation/flanger": { path: "M5 13C18 13 28 3 43 3M5 3c13 0 23 10 38 10" },
  "modulation/tremolo": { path: "M9 10V6M15 14V2M21 10V6M27 14V2M33 10V6M39 14V2" },
  "delay/standard": { path: "M10 14V2M20 14V5M30 14V8M40 14v-3" },
  "reverb/hall": { path: "M8 14c0-16 32-16 32 0M14 14c0-10 20-10 20 0M20 14c0-5 8-5 8 0" },
  "reverb/plate": {
    path: "M5 3h38v10H5z",
    circles: [
      [11, 8, 0.8],
      [37, 8, 0.8],
    ],
  },
  "reverb/spring": {
    path: "M3 8h9q2-9 4 0t-1 3q1-12 5-3t-1 3q1-12 5-3t-1 3q1-12 5-3t-1 3q1-12 5-3t-1 3q1-12 5-3h9",
  },
  "reverb/ambient": { path: "M6 14c8-7 28-7 36 0", circles: [[24, 4, 2]] },
  "reverb/shimmer": { path: "M10 14c0-12 20-12 20 0M15 14c0-6 10-6 10 0M37 2v5M34.5 4.5h5M41 9v4M39 11h4" },
  "ampsim/standard": { path: "M19 11V6a5 5 0 0 1 10 0v5zM22 11v4M26 11v4" },
  "ampsim/brit": { path: "M13 13 11 3l7 5 6-6 6 6 7-5-2 10z" },
  "ampsim/us": { path: "M24 1.5l1.9 4.4 4.8.4-3.6 3.2 1.1 4.7-4.2-2.5-4.2 2.5 1.1-4.7-3.6-3.2 4.8-.4z" },
  "ampsim/higain": { path: "M26 1l-7 8h5l-2 6 7-8h-5z" },
  "ampsim/bass": { path: "M6 6q4.5-7 9 0t9 0 9 0 9 0M6 13h36" },
  "cabinet/standard": {
    circles: [
      [24, 8, 6.5],
      [24, 8, 2.5],
    ],
  },
};

interface PedalArtProps {
  readonly category: string;
  readonly model: string;
}

/** The picture on a pedal. */
export function PedalArt({ category, model }: PedalArtProps) {
  // The key must match an entry exactly: category "eq3" with model "standard" finds
  // "eq3/standard", three upright lines at x 12, 24 and 36 with a circle on each.
  const drawing = PEDAL_ART[`${category}/${model}`];
  // The table's type promises a drawing for any string, yet a model that is not listed gives
  // undefined here, so the pedal is then shown without art. Circles are keyed below by cx and r,
  // so two in one drawing have to differ in one of these: the cabinet's share a centre and differ
  // by radius, 6.5 and 2.5.
  if (!drawing) return null;
  return (
    <svg className="pedal-art" viewBox="0 0 48 16" aria-hidden="true">
      {drawing.path && <path d={drawing.path} />}
      {drawing.circles?.map(([cx, cy, r]) => (
        <circle key={`${cx} ${r}`} cx={cx} cy={cy} r={r} />
      ))}
    </svg>
  );
}
