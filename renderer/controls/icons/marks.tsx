/*
 * Draws the small signs of the interface: arrows, plus and minus, handles and notices. Each is
 * made once, when the module loads, by handing path data or elements to the makers in
 * `frames.tsx`; none holds state.
 */
import { Dot, fillIcon, strokeIcon } from "./frames.tsx";

/**
 * The 12 is only the default size in pixels; the path still uses the grid of 16. At that size the
 * line of 1.5 comes out 12 / 16 * 1.5 = 1.125 pixels wide.
 */
export const IconChevronDown = strokeIcon("M4 6.25l4 4 4-4", 12);
export const IconChevronUp = strokeIcon("M4 9.75l4-4 4 4", 12);
export const IconChevronLeft = strokeIcon("M9.75 4l-4 4 4 4", 12);
export const IconChevronRight = strokeIcon("M6.25 4l4 4-4 4", 12);
export const IconChevronUpDown = strokeIcon("M5 6l3-3 3 3M5 10l3 3 3-3", 12);
export const IconLineBreak = strokeIcon("M13 3.25v4a2 2 0 0 1-2 2H3.25M6.5 6L3.25 9.25 6.5 12.5", 12);
export const IconEllipsis = strokeIcon(
  <>
    <Dot cx={3.5} cy={8} r={1.25} />
    <Dot cx={8} cy={8} r={1.25} />
    <Dot cx={12.5} cy={8} r={1.25} />
  </>,
  12,
);
export const IconPlus = strokeIcon("M8 3.25v9.5M3.25 8h9.5");
export const IconMinus = strokeIcon("M3.5 8h9");
export const IconDash = strokeIcon("M4 8h8");
export const IconClose = strokeIcon("M4 4l8 8M12 4l-8 8", 12);
export const IconTrash = strokeIcon(
  "M2.75 4.25h10.5M5.75 4.25V3a1 1 0 0 1 1-1h2.5a1 1 0 0 1 1 1v1.25M4 4.25l.6 8.57a1 1 0 0 0 1 .93h4.8a1 1 0 0 0 1-.93l.6-8.57M6.75 7v4M9.25 7v4",
);
export const IconRetry = strokeIcon("M13.25 8a5.25 5.25 0 1 1-1.75-3.9M11.75 1.5v2.75H9");
/**
 * Each dot is two half arcs, because an arc that ends where it starts draws nothing. The icon
 * itself stays square: at 16 pixels the 10 x 14 box is scaled by 16 / 14, which leaves about 2.3
 * pixels free on either side.
 */
export const IconGrip = fillIcon(
  <path d="M1.3 2a1.2 1.2 0 1 0 2.4 0 1.2 1.2 0 1 0-2.4 0M6.3 2a1.2 1.2 0 1 0 2.4 0 1.2 1.2 0 1 0-2.4 0M1.3 7a1.2 1.2 0 1 0 2.4 0 1.2 1.2 0 1 0-2.4 0M6.3 7a1.2 1.2 0 1 0 2.4 0 1.2 1.2 0 1 0-2.4 0M1.3 12a1.2 1.2 0 1 0 2.4 0 1.2 1.2 0 1 0-2.4 0M6.3 12a1.2 1.2 0 1 0 2.4 0 1.2 1.2 0 1 0-2.4 0" />,
  "0 0 10 14",
);
/**
 * The rest needs its own `fill`, since the frame sets none and would leave an outline.
 */
export const IconRestAdvance = strokeIcon(
  <>
    <path
      d="M2.9 2.25 5.5 5.4C4.2 6.5 4.3 7.4 5.9 9.3 4.2 8.7 3.3 9.9 4.7 12.4 2 11 2 8.7 3.9 8.3L2.5 6.6C3.9 5.2 3.9 4.1 2.9 2.25z"
      fill="currentColor"
      strokeWidth=".75"
    />
    <path d="M8.25 8h6M11.75 5.25 14.5 8l-2.75 2.75" />
  </>,
);
export const IconWarning = strokeIcon(
  <>
    <path d="M7.1 2.8a1 1 0 0 1 1.8 0l5.1 9.25a1 1 0 0 1-.9 1.45H2.9a1 1 0 0 1-.9-1.45zM8 6.25v3.25" />
    <Dot cx={8} cy={11.4} r={0.95} />
  </>,
);
/**
 * With half the line of 1.5 added, the radius of 6.25 reaches 7 from the centre, which leaves 1
 * unit free all round.
 */
export const IconError = strokeIcon(
  <>
    <circle cx="8" cy="8" r="6.25" />
    <path d="M5.75 5.75l4.5 4.5M10.25 5.75l-4.5 4.5" />
  </>,
);
export const IconHelp = strokeIcon(
  <>
    <circle cx="8" cy="8" r="6.25" />
    <path d="M6 6.5a2 2 0 1 1 3 1.73c-.7.4-1 .77-1 1.27" />
    <Dot cx={8} cy={11.5} r={0.95} />
  </>,
);
export const IconInfo = strokeIcon(
  <>
    <circle cx="8" cy="8" r="6.25" />
    <path d="M8 7.5v3.75" />
    <Dot cx={8} cy={4.9} r={0.95} />
  </>,
);
