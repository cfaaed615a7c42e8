/*
 * Draws instruments and the tools for input and tuning as line icons on the 16 x 16 grid. The
 * string instruments share one transform that tilts them; the others stand straight. Where an icon
 * has an accent, one part alone takes it through `brandTint`, and the rest keeps the colour of the
 * text.
 */
import { brandTint, Dot, NoteHead, strokeIcon } from "./frames.tsx";

/** String instruments are drawn upright and lean to the right, as they hang on a wall of thumbnails. */
const leaning = { strokeWidth: 1.6, transform: "rotate(45 8 8) translate(.56 .1) scale(.93)" };

/**
 * Reaches from y -0.4 to 17.3, beyond the grid; `leaning` lays it along the longer diagonal. Its
 * steps work from right to left: the foot at (8, 17.3) is scaled to (7.44, 16.09), shifted to (8,
 * 16.19) and turned to about (2.2, 13.8), inside the box.
 */
export const IconGuitar = strokeIcon(
  <g {...leaning}>
    <path d="M8 6.3C9.7 6.3 10.5 7 10.5 8.2C10.5 9.5 9.9 9.7 10.6 10.9C11.3 12.1 11.9 12.7 11.9 14C11.9 16.1 10.2 17.3 8 17.3C5.8 17.3 4.1 16.1 4.1 14C4.1 12.7 4.7 12.1 5.4 10.9C6.1 9.7 5.5 9.5 5.5 8.2C5.5 7 6.3 6.3 8 6.3zM8 6.3V.4M6.9 -.4H9.1" />
    <circle cx="8" cy="11.4" r="1.1" />
  </g>,
);
export const IconElectricGuitar = strokeIcon(
  <path
    {...leaning}
    d="M9.2 8.1C9.9 6.9 10.9 5.9 11.5 6.7C12.2 7.7 10.7 8.8 10.7 10C10.7 11.2 11.9 12.2 11.9 13.9C11.9 16 10.3 17.2 8 17.2C5.7 17.2 4.1 16 4.1 13.9C4.1 12.2 5.2 11.3 5.1 9.9C5 8.3 3.6 7 4.2 5.3C4.7 4 6.1 5.9 6.8 8.1zM8 8V0L9.25 -1.25M6.75 11H9.25M6.75 13.5H9.25"
  />,
);
export const IconBass = strokeIcon(
  <path
    {...leaning}
    d="M8 9C10 9 10.3 10.2 10.6 11.3C10.9 12.4 11.4 12.9 11.4 14.1C11.4 16.1 10 17.2 8 17.2C6 17.2 4.6 16.1 4.6 14.1C4.6 12.9 5.1 12.4 5.4 11.3C5.7 10.2 6 9 8 9zM8 9V-1M6.25 -.75H9.75M6.25 1.75H9.75"
  />,
);
/**
 * The wide strokes are the black keys, with flat ends so that they stop exactly at y 8.5. The thin
 * lines go on from there as the gaps between the white keys.
 */
export const IconKeyboard = strokeIcon(
  <>
    <rect x="1.75" y="3.25" width="12.5" height="9.5" rx="1.25" />
    <path d="M5.75 3.5v5M10.25 3.5v5" strokeWidth="2.25" strokeLinecap="butt" />
    <path d="M5.75 8.5v4M10.25 8.5v4" strokeWidth="1" />
  </>,
);
export const IconDrums = strokeIcon(
  <>
    <ellipse cx="8" cy="8.25" rx="5.75" ry="2" />
    <path d="M2.25 8.25v3.5c0 1.1 2.57 2 5.75 2s5.75-.9 5.75-2v-3.5M2.75 1.75 7 6M13.25 1.75 9 6" />
  </>,
);
export const IconPedal = strokeIcon(
  <>
    <rect x="3.75" y="1.75" width="8.5" height="12.5" rx="1.5" />
    <circle cx="8" cy="5" r="1" />
    <Dot cx={8} cy={10.75} r={1.7} />
  </>,
);

export const IconAudioNoteInput = strokeIcon(
  <>
    <path d="M1.5 7v2.5M3.75 4.5v7.5M6 7v2.5M12.25 11.5V2.75c.3 1.7 2.5 2 2.25 4.25" />
    <NoteHead cx={10.3} cy={12} r={2.3} fill={brandTint("teal")} />
  </>,
);
export const IconTuner = strokeIcon(
  <>
    <path d="M1.75 11.5a6.25 6.25 0 0 1 12.5 0M8 11.5l2.25-3.25" />
    <Dot cx={8} cy={11.75} r={1.75} fill={brandTint("teal")} />
  </>,
);
/**
 * The dot comes after the lines, so that it covers the upper one where it crosses.
 */
export const IconStringCalibration = strokeIcon(
  <>
    <path d="M1.75 5h12.5M1.75 13.25h12.5M2.5 13v-3M5.25 13v-1.5M8 13v-3M10.75 13v-1.5M13.5 13v-3" />
    <Dot cx={8} cy={5} r={2} fill={brandTint("amber")} />
  </>,
);
export const IconRealtimeRecord = strokeIcon(
  <>
    <circle cx="8" cy="8" r="6" />
    <Dot cx={8} cy={8} r={3} fill={brandTint("crimson")} />
  </>,
);
