/*
 * Draws the marks of the audio engine and of the program as inline SVG. The engine's mark and
 * wordmark go through the shared stroke frame and so take the colour of the text, while the
 * plectrum brings its own frame, colours, gradients and clip. The path data stand beside the
 * components as constants, each group in the coordinates of its own `viewBox`, so paths that are
 * drawn together need no offsets.
 */
import { useId } from "react";
import { classes } from "../classes.ts";
import { type IconProps, StrokeIcon, strokeIcon } from "./frames.tsx";

/** The audio engine's mark. */
export const IconThrumwellMark = strokeIcon("M1.25 8.5h2.5l1.75-5 3.5 9.5 2-6 .9 1.5h2.85");

/* Drawn on the pixels of its smallest size, 11 high, where its stems are one of them wide. */
const THRUMWELL =
  "M0 .5h5M2.5 .5V9M7.5 0v9M7.5 5.5a2 2 0 0 1 4 0V9M14.5 3v6M14.5 5.75q0-2.25 2.5-2.25M19.5 3v3.5a2 2 0 0 0 4 0M23.5 3v6M26.5 3v6M26.5 5a1.5 1.5 0 0 1 3 0v4M29.5 5a1.5 1.5 0 0 1 3 0v4M35 3l1.75 5.5 1.75-5 1.75 5L42 3M44.5 5.5h4a2 2 0 0 0-4 0v1a2 2 0 0 0 3.6 1.2M51.5 0v9M54.5 0v9";
/**
 * Continues in the coordinates of `THRUMWELL`: the last stem there is at x 54.5, and this word
 * begins at 59.5. Its letters stand on y 9 as well, but one hook goes down to about 10.5, for
 * which the box of 11 leaves room.
 */
const ENGINE =
  "M64 .5h-4.5v8H64M59.5 4.5h4M66.5 3v6M66.5 5.5a2 2 0 0 1 4 0V9M77.5 3v5.5a2 2 0 0 1-3.7 1.2M77.5 5.5a2 2 0 0 0-4 0v1a2 2 0 0 0 4 0M80.5 3v6M80.5 .25v1.25M83.5 3v6M83.5 5.5a2 2 0 0 1 4 0V9M90.5 5.5h4a2 2 0 0 0-4 0v1a2 2 0 0 0 3.6 1.2";

/** The audio engine's name in its own lettering; `height` in pixels, the width follows. */
export function IconThrumwellWordmark({
  height = 16,
  ...props
}: Omit<IconProps, "size"> & { height?: number }) {
  // The caller's properties come first, so that the measures below win over them. `width` and
  // `height` replace the square that `StrokeIcon` would make from its `size`: a height of 22 gives
  // 22 * 95 / 11 = 190 pixels of width. The stroke of 1.1 grows in the same proportion.
  return (
    <StrokeIcon
      {...props}
      width={(height * 95) / 11}
      height={height}
      viewBox="0 0 95 11"
      strokeWidth={1.1}
      strokeLinecap="butt"
    >
      <path d={THRUMWELL} />
      <path d={ENGINE} opacity={0.82} />
    </StrokeIcon>
  );
}

/**
 * Used twice, as the clip of the background and as the visible edge, so both change together. It
 * mirrors about x 93: a point at x 137 has its partner at 186 - 137 = 49. A change on one side
 * needs the same on the other.
 */
const PICK =
  "M93 6C137 6 181 15 181 51C181 93 131 160 110 181C100 191 86 191 76 181C55 160 5 93 5 51C5 15 49 6 93 6Z";
/**
 * Centre lines of pen strokes, not outlines: the thickness comes from `strokeWidth`. Several
 * strokes start exactly where the one before ends, for instance at 50.9 78.5, and the round caps
 * hide the joint. Moving such a point means moving it in both places.
 */
const LETTERING =
  "M39.5 64.3C36.8 65.4 34.3 67.1 32.1 69.1C28.8 72.2 26.3 75.9 25.0 79.9C23.9 83.3 23.6 86.8 25.3 89.3C26.4 91.1 28.4 92.1 30.8 91.8C34.2 91.3 36.9 88.4 39.0 85.3C41.3 81.7 43.1 77.8 44.2 73.8C44.8 71.4 45.2 68.9 44.2 67.0C43.3 65.3 41.6 64.3 39.5 64.3M27.6 88.0C28.5 86.8 30.0 86.3 31.3 86.6C34.4 87.5 32.9 92.6 35.7 94.0C37.3 94.8 39.5 94.0 41.4 92.7C43.9 90.9 45.9 88.5 47.6 85.9C49.0 83.6 50.2 81.1 50.9 78.5M50.9 78.5C49.6 81.2 48.6 83.9 47.7 86.6C47.2 88.5 46.9 90.6 48.4 91.3C49.9 92.1 52.0 90.9 53.5 89.3C56.7 86.2 58.9 82.5 59.9 78.5M59.9 78.5C58.7 81.4 57.6 84.3 56.7 87.3C56.1 89.1 55.9 91.1 57.4 91.7C58.7 92.2 60.2 91.1 61.5 90.0C63.2 88.4 64.7 86.6 66.0 84.6M76.2 81.2C76.2 79.5 74.9 78.2 73.1 78.2C70.7 78.2 68.6 80.3 67.1 82.6C65.7 84.7 64.6 87.1 65.0 89.3C65.2 90.8 66.2 92.0 67.8 92.0C70.3 92.0 72.3 89.3 73.6 86.6C75.0 83.9 76.4 81.2 77.8 78.5M77.8 78.5C76.3 81.4 75.1 84.3 74.2 87.3C73.6 89.1 73.4 91.1 74.9 91.7C76.1 92.1 77.5 91.1 78.6 90.0C81.0 87.4 82.1 84.2 83.9 81.2C84.5 80.3 85.1 79.4 85.9 78.5M85.9 78.5C86.0 80.9 85.7 83.5 84.9 85.9C84.1 88.5 83.5 91.3 85.6 91.8C88.1 92.4 90.0 89.1 91.0 85.9C91.8 83.3 93.0 80.7 94.7 78.2M94.7 78.2C95.0 79.3 95.8 80.1 96.9 80.4C97.9 80.7 99.2 80.5 100.3 80.0C101.7 79.4 102.8 78.4 103.6 77.2M103.6 77.2C103.2 78.3 103.7 79.4 104.8 79.7C106.1 80.1 108.0 78.9 109.2 79.7C111.5 81.4 107.4 84.4 105.5 87.3C104.3 89.1 104.5 91.2 106.2 91.6C107.4 91.9 108.8 90.9 109.9 90.0C111.6 88.6 113.2 87.3 114.8 85.9M114.8 85.9C116.9 85.7 119.0 84.4 120.3 82.6C121.4 81.0 121.5 79.1 120.2 78.5C118.6 77.9 116.8 79.8 115.7 81.9C114.5 84.4 113.5 87.0 114.0 89.3C114.3 90.8 115.3 92.0 116.9 92.0C119.3 92.0 121.2 89.7 122.6 87.3C125.1 83.1 127.1 78.7 130.7 75.2C135.0 70.9 137.4 65.8 133.9 65.1C132.8 64.9 131.6 65.5 130.6 66.4C126.6 70.0 126.6 75.2 124.9 79.9C123.5 83.8 121.0 88.2 123.6 90.7C124.4 91.5 125.8 91.7 127.1 91.3C129.5 90.6 131.1 88.2 132.3 85.9C134.4 82.2 136.3 78.3 139.4 75.2C143.7 70.9 146.1 65.8 142.6 65.1C141.5 64.9 140.3 65.5 139.3 66.4C135.4 70.0 135.3 75.2 133.7 79.9C132.3 83.8 129.8 88.2 132.3 90.7C133.2 91.5 134.5 91.8 135.9 91.3C138.4 90.5 139.6 87.6 141.8 85.9C143.5 84.6 145.7 84.2 147.2 82.6C148.6 81.1 148.8 79.1 147.4 78.5C145.8 77.9 144.0 79.8 143.0 81.9C141.8 84.4 140.7 87.0 141.3 89.3C141.8 90.8 142.9 91.9 144.5 92.0C146.8 92.2 149.2 90.4 151.3 88.6C153.2 87.0 155.1 85.5 157.0 83.9";
/**
 * `S` mirrors the control point before it, so a change to one bend also shapes the next. Here 40
 * 114 mirrored at 62 99.2 gives 84 84.4 as the hidden control point.
 */
const BLUE_WAVE = "M0 101.5C20 110 40 114 62 99.2S103 76 124 85.4S165 113 186 109.9";
const TEAL_WAVE = "M0 130.9C20 127 40 117 62 110.2S103 106 124 118.9S165 133 186 130.9";
/**
 * Nine filled bars, 1 unit high and 23 apart, in a single path. For y 23 the piece is `M0
 * 23h186v1H0z`.
 */
const STAFF = [0, 23, 46, 69, 92, 115, 138, 161, 184].map((y) => `M0 ${y}h186v1H0z`).join("");
/**
 * `color` is also the React key, so no two glows may share one. `opacity` is the strength at the
 * centre, which fades to 0 at `r`. What is left of a row is spread onto the gradient, so its names
 * must be attributes of that element.
 */
const GLOWS = [
  { color: "#e83f5e", cx: 137.64, cy: 137.9, r: 64, opacity: 0.12 },
  { color: "#4a6da8", cx: 48.36, cy: 141.84, r: 64, opacity: 0.15 },
  { color: "#4ecdb4", cx: 158.1, cy: 33.49, r: 66, opacity: 0.14 },
  { color: "#e6c33f", cx: 27.9, cy: 29.55, r: 66, opacity: 0.15 },
];

interface PickGlyphProps {
  /** Height in pixels. */
  size: number;
  /**
   * Colours the lettering alone; the edge gets its look from the class `pick-edge`.
   */
  inkColor?: string;
  className?: string;
}

/** The face of the program: a plectrum that carries its name. */
export function PickGlyph({ size, inkColor = "#fffaf6", className }: PickGlyphProps) {
  // Keeps the ids of several glyphs on one page apart. With fixed ids, `url(#…)` in a later glyph
  // would find the definitions of the first.
  const id = useId();
  // The width follows from the height: a `size` of 394 gives 372. Later shapes cover earlier ones,
  // so the background goes first and the lettering last. The edge stands outside the clipped
  // group, since the clip would cut away the outer half of a line along the same path.
  return (
    <svg
      className={classes("pick", className)}
      width={(size * 186) / 197}
      height={size}
      viewBox="0 0 186 197"
      fill="none"
      aria-hidden
    >
      <defs>
        <clipPath id={`${id}outline`}>
          <path d={PICK} />
        </clipPath>
        {GLOWS.map(({ color, opacity, ...circle }, i) => (
          <radialGradient key={color} id={id + i} gradientUnits="userSpaceOnUse" {...circle}>
            <stop stopColor={color} stopOpacity={opacity} />
            <stop offset="1" stopColor={color} stopOpacity={0} />
          </radialGradient>
        ))}
      </defs>
      <g clipPath={`url(#${id}outline)`}>
        <path fill="#202023" d="M0 0H186V197H0z" />
        {GLOWS.map(({ color }, i) => (
          <path key={color} fill={`url(#${id + i})`} d="M0 0H186V197H0z" />
        ))}
        <path fill="#ececea" opacity={0.05} d={STAFF} />
        <path stroke="#4c8dfc" strokeWidth={2.4} opacity={0.2} d={BLUE_WAVE} />
        <path stroke="#4ecdb4" strokeWidth={2.2} opacity={0.18} d={TEAL_WAVE} />
      </g>
      <path className="pick-edge" d={PICK} />
      <path stroke={inkColor} strokeWidth={4.2} strokeLinecap="round" strokeLinejoin="round" d={LETTERING} />
    </svg>
  );
}
