/*
 * Makes icon components at load, passing solid figures to fillIcon and outlines to strokeIcon.
 * Where strokeIcon gets a plain string, that is path data; several shapes together come as
 * elements. All but the last drawing keep within a square of 16 units, so their coordinates can be
 * compared from icon to icon.
 */
import { Dot, fillIcon, type IconProps, NoteHead, strokeIcon } from "./frames.tsx";

export const IconSkipStart = fillIcon(
  <>
    <rect x="2.5" y="3" width="2" height="10" rx=".8" />
    <path d="M13.5 3.9v8.2c0 .7-.8 1.1-1.4.7L6.4 8.7a.9.9 0 0 1 0-1.4l5.7-4.1c.6-.4 1.4 0 1.4.7z" />
  </>,
);
export const IconPlay = fillIcon(
  <path d="M4.5 3.4v9.2c0 .8.9 1.3 1.6.8l6.9-4.6a1 1 0 0 0 0-1.6L6.1 2.6c-.7-.5-1.6 0-1.6.8z" />,
);
export const IconPause = fillIcon(
  <>
    <rect x="4" y="3" width="2.75" height="10" rx=".9" />
    <rect x="9.25" y="3" width="2.75" height="10" rx=".9" />
  </>,
);
export const IconStop = fillIcon(<rect x="3.5" y="3.5" width="9" height="9" rx="1.5" />);
export const IconPlayFromCursor = fillIcon(
  <>
    <rect x="2.5" y="2" width="1.5" height="12" rx=".75" />
    <path d="M6.5 4.2v7.6c0 .7.8 1.1 1.4.7l5.6-3.8a.9.9 0 0 0 0-1.4L7.9 3.5c-.6-.4-1.4 0-1.4.7z" />
  </>,
);
/**
 * The second arrow is the first turned half round about 8, 8: its tip at 3, 12 answers the one at
 * 13, 4. Change both together.
 */
export const IconLoop = strokeIcon(
  "M10.75 1.75 13 4l-2.25 2.25M13 4H5.25a3 3 0 0 0-3 3v.5M5.25 14.25 3 12l2.25-2.25M3 12h7.75a3 3 0 0 0 3-3v-.5",
);
export const IconMetronome = strokeIcon(
  "M6.3 2.25h3.4a1 1 0 0 1 .97.76l2.08 9.5a1 1 0 0 1-.97 1.24H4.22a1 1 0 0 1-.97-1.24l2.08-9.5a1 1 0 0 1 .97-.76zM3.9 10.25h8.2M8 10.25l4.25-6.5",
);
export const IconCountIn = strokeIcon(
  <>
    <path d="M2.25 3.25v9.5M13.75 3.25v9.5" />
    <Dot cx={5.25} cy={8} />
    <Dot cx={8} cy={8} />
    <Dot cx={10.75} cy={8} />
  </>,
);

export const IconNew = strokeIcon(
  "M9.25 1.75h-4.5a1 1 0 0 0-1 1v10.5a1 1 0 0 0 1 1h6.5a1 1 0 0 0 1-1v-8.5zM9.25 1.75v3h3",
);
export const IconOpen = strokeIcon(
  "M1.75 4a1.25 1.25 0 0 1 1.25-1.25h2.9L7.5 4.5h5.5a1.25 1.25 0 0 1 1.25 1.25V12A1.25 1.25 0 0 1 13 13.25H3A1.25 1.25 0 0 1 1.75 12z",
);
export const IconSave = strokeIcon(
  "M3.75 2.75h7.25l2.25 2.25v7.25a1 1 0 0 1-1 1h-8.5a1 1 0 0 1-1-1v-8.5a1 1 0 0 1 1-1zM5.25 13.25V9h5.5v4.25M5.25 2.75V5.5h4.25",
);
export const IconExport = strokeIcon("M8 10V2.25M5 5l3-3 3 3M2.75 9.25v3a1 1 0 0 0 1 1h8.5a1 1 0 0 0 1-1v-3");
export const IconPrint = strokeIcon(
  "M4.75 5.75v-3.5h6.5v3.5M4.75 11.25h-1.5a1 1 0 0 1-1-1v-3.5a1 1 0 0 1 1-1h9.5a1 1 0 0 1 1 1v3.5a1 1 0 0 1-1 1h-1.5M4.75 9.25h6.5v4.5h-6.5z",
);
export const IconUndo = strokeIcon("M5.75 2.75 2.5 6l3.25 3.25M2.5 6h7.25a3.5 3.5 0 0 1 0 7H6.5");
/**
 * IconUndo mirrored: each x becomes 16 - x, as 2.5 becomes 13.5, and the arc turns the other way.
 */
export const IconRedo = strokeIcon("M10.25 2.75 13.5 6l-3.25 3.25M13.5 6H6.25a3.5 3.5 0 0 0 0 7H9.5");

/**
 * React elements are immutable, so one can stand in several icons. It reaches from 1.75 to 14.25
 * across, which keeps the parts, between 3.5 and 12.5, clear of its line.
 */
const windowFrame = <rect x="1.75" y="2.75" width="12.5" height="10.5" rx="1.5" />;
/**
 * Set on the shape itself, these win over a fill or stroke inherited from around it.
 */
const windowPart = { rx: 0.5, fill: "currentColor", stroke: "none" };
export const IconInspector = strokeIcon(
  <>
    {windowFrame}
    <rect x="9.5" y="4.5" width="3" height="7" {...windowPart} />
  </>,
);
export const IconLeftPanel = strokeIcon(
  <>
    {windowFrame}
    <rect x="3.5" y="4.5" width="3" height="7" {...windowPart} />
  </>,
);
export const IconBottomPanel = strokeIcon(
  <>
    {windowFrame}
    <rect x="3.5" y="8.5" width="9" height="3" {...windowPart} />
  </>,
);

/**
 * The page reaches down to 21, so it needs the larger view box that IconFileMusic gives it.
 */
const documentIcon = strokeIcon(
  <>
    <path d="M7.2 3h9.6a1.8 1.8 0 0 1 1.8 1.8v14.4a1.8 1.8 0 0 1-1.8 1.8H7.2a1.8 1.8 0 0 1-1.8-1.8V4.8A1.8 1.8 0 0 1 7.2 3zM9 6.6h6" />
    <NoteHead cx={10.6} cy={16.6} r={2} />
    <path d="M12.4 16.2v-6l2.4 1.5" />
  </>,
  20,
);
/**
 * The view box stands before the props, so that a caller's own replaces it.
 */
export const IconFileMusic = (props: IconProps) => documentIcon({ viewBox: "0 0 24 24", ...props });
