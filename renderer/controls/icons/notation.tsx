/*
 * Draws the signs of musical notation as icons. Most are single rows: path data or shapes for
 * signs that are drawn, `glyphIcon` for those written as letters. Note values work differently:
 * their drawings are put together from heads, a stem and flags into a table when the module loads,
 * and `IconNoteValue` picks one from it at each render and adds the dot.
 */
import type { ReactNode } from "react";
import { Dot, fillIcon, glyphIcon, type IconProps, NoteHead, StrokeIcon, strokeIcon } from "./frames.tsx";

/**
 * The down stroke has its arrow head at the top and the up stroke at the bottom. In tablature the
 * lowest string is the bottom line, so a stroke from low to high runs up the page.
 */
export const IconStrumDown = strokeIcon("M8 13.5v-11M4.75 5.5 8 2.25l3.25 3.25");
export const IconStrumUp = strokeIcon("M8 2.5v11M4.75 10.5 8 13.75l3.25-3.25");
/**
 * Each `t` mirrors the curve before it, so the one `q` shapes the whole wave: from y 14 to 11.25,
 * 8.5 and 5.75, then straight up to 3.
 */
export const IconArpeggioDown = strokeIcon("M8 14q-2.5-1.4 0-2.75t0-2.75 0-2.75V3M5.25 5 8 2.25 10.75 5");
export const IconArpeggioUp = strokeIcon("M8 2q-2.5 1.4 0 2.75t0 2.75 0 2.75V13M5.25 11 8 13.75 10.75 11");
export const IconPickDown = strokeIcon("M3.75 12.5V4h8.5v8.5M3.75 4.75h8.5");
export const IconPickUp = strokeIcon("M4.25 3.25 8 12.75l3.75-9.5");

export const IconCrescendo = strokeIcon("M13.25 4 2.75 8l10.5 4");
export const IconDecrescendo = strokeIcon("M2.75 4l10.5 4-10.5 4");
export const IconFadeIn = strokeIcon("M2.5 12.5 13.5 4v8.5z");
export const IconFadeOut = strokeIcon("M13.5 12.5 2.5 4v8.5z");
export const IconVolumeSwell = strokeIcon("M2.25 12.5c4 0 3.25-8.5 5.75-8.5s1.75 8.5 5.75 8.5z");
export const IconWahOpen = strokeIcon(<circle cx="8" cy="8" r="4.25" />);
export const IconWahClosed = strokeIcon("M8 3.75v8.5M3.75 8h8.5");

/**
 * One element serves all three fermatas, so moving it moves the dot in each.
 */
const fermataDot = <Dot cx={8} cy={10.75} r={1.4} />;
export const IconFermataShort = strokeIcon(
  <>
    <path d="M2.5 11.5 8 3.5l5.5 8" />
    {fermataDot}
  </>,
);
export const IconFermata = strokeIcon(
  <>
    <path d="M2.5 11.25a5.5 6.5 0 0 1 11 0" />
    {fermataDot}
  </>,
);
export const IconFermataLong = strokeIcon(
  <>
    <path d="M2.75 11.5V4.5h10.5v7" />
    {fermataDot}
  </>,
);

/**
 * Flat ends keep the bars between y 3 and 13; round ones would add half the line's width, 1.25
 * units for the thick bar. `IconRepeatEnd` is the mirror image, each x being 16 minus the one
 * here.
 */
export const IconRepeatStart = strokeIcon(
  <>
    <path d="M4 3v10" strokeWidth="2.5" strokeLinecap="butt" />
    <path d="M7.5 3v10" strokeWidth="1" strokeLinecap="butt" />
    <Dot cx={11} cy={6} r={1.25} />
    <Dot cx={11} cy={10} r={1.25} />
  </>,
);
export const IconRepeatEnd = strokeIcon(
  <>
    <Dot cx={5} cy={6} r={1.25} />
    <Dot cx={5} cy={10} r={1.25} />
    <path d="M8.5 3v10" strokeWidth="1" strokeLinecap="butt" />
    <path d="M12 3v10" strokeWidth="2.5" strokeLinecap="butt" />
  </>,
);
export const IconCommonTime = strokeIcon("M11.5 5.25a4.5 4.5 0 1 0 0 5.5");
export const IconTempoRamp = strokeIcon("M1.75 11.75h3.5l5.5-7.5h3.5");

export const IconStaffStandard = strokeIcon(
  <>
    <path strokeWidth=".8" d="M1.5 3h13M1.5 5.5h13M1.5 8h13M1.5 10.5h13M1.5 13h13" />
    <NoteHead cx={8} cy={8} r={2.9} />
  </>,
);
/**
 * The last number widens the box, not the letters: at a size of 16 this icon is 20 pixels wide and
 * 16 high. A longer text needs more, as 22 for `Ped.` shows.
 */
export const IconStaffTab = glyphIcon("TAB", 8, 20);
export const IconStaffSlash = strokeIcon(
  <>
    <path strokeWidth=".8" d="M1.5 8h13" />
    <path strokeWidth="2.25" strokeLinecap="butt" d="M3.5 12l4-8M8.5 12l4-8" />
  </>,
);
export const IconStaffNumbered = glyphIcon("123", 8.5, 20);
export const IconPedalDown = glyphIcon("Ped.", 8, 22, true);
export const IconPedalUp = strokeIcon("M8 2.75v10.5M3.45 5.4l9.1 5.2M12.55 5.4l-9.1 5.2");

export const IconSlide = strokeIcon(
  <>
    <Dot cx={3.25} cy={11.5} r={1.7} />
    <Dot cx={12.75} cy={4.5} r={1.7} />
    <path d="M5.5 9.85l5-3.7" />
  </>,
);
/**
 * Six half waves of 2.25 lead from x 1.25 to 14.75. A quadratic curve rises to half the height of
 * its control point, so the 4 gives a swing of 2 units, and the 7 in `IconWideVibrato` one of 3.5.
 */
export const IconVibrato = strokeIcon(
  "M1.25 8q1.13-4 2.25 0q1.13 4 2.25 0q1.13-4 2.25 0q1.13 4 2.25 0q1.13-4 2.25 0q1.13 4 2.25 0",
);
export const IconWideVibrato = strokeIcon("M1.5 8q1.63-7 3.25 0q1.63 7 3.25 0q1.63-7 3.25 0q1.63 7 3.25 0");
export const IconDead = strokeIcon("M4.25 4.25l7.5 7.5M11.75 4.25l-7.5 7.5");
export const IconAccent = strokeIcon("M4.25 4.5l8 3.5-8 3.5");
export const IconHeavyAccent = strokeIcon("M1.75 4.5l5.5 3.5-5.5 3.5M8.75 4.5l5.5 3.5-5.5 3.5");
export const IconStaccato = fillIcon(<circle cx="8" cy="8" r="1.8" />);
/**
 * Given as an element because a plain string would leave the line at the frame's 1.5.
 */
export const IconTenuto = strokeIcon(<path d="M4 8h8" strokeWidth="2" />);
export const IconTie = strokeIcon(
  <>
    <path d="M3.25 7.5c1.5-4 8-4 9.5 0" />
    <Dot cx={3.25} cy={11.25} r={1.6} />
    <Dot cx={12.75} cy={11.25} r={1.6} />
  </>,
);
export const IconBend = strokeIcon("M2.25 13h2c4.25 0 6.75-2.75 6.75-9.5M7.75 6 11 2.75 14.25 6");
/**
 * The letters set `fill` and `stroke` themselves, since the frame would draw them as hollow
 * outlines.
 */
export const IconHammerPull = strokeIcon(
  <>
    <path d="M2.75 5.5c1.7-3.25 8.8-3.25 10.5 0" />
    <text x="8" y="13.75" textAnchor="middle" fontSize="8" fontWeight="700" fill="currentColor" stroke="none">
      HP
    </text>
  </>,
);
export const IconPalmMute = glyphIcon("P.M.", 8, 22);
export const IconLetRing = glyphIcon("L.R.", 8, 22);
export const IconGhostNote = strokeIcon("M5.25 2.75c-2.3 3-2.3 7.5 0 10.5M10.75 2.75c2.3 3 2.3 7.5 0 10.5");
export const IconGrace = strokeIcon(
  <>
    <NoteHead cx={5.6} cy={12.2} r={2.1} />
    <path d="M7.4 11.5V3c.3 2 3.3 2.3 2.9 5M4.5 8.75l6.5-4" />
  </>,
);
export const IconTapping = glyphIcon("T", 11, 16);
export const IconHarmonic = strokeIcon("M8 2.75 12.5 8 8 13.25 3.5 8z");
export const IconTrill = glyphIcon("tr", 10, 16, true);
export const IconOrnament = strokeIcon("M1.75 9.75l2.5-3.5 2.5 3.5 2.5-3.5 2.5 3.5 2.5-3.5");
export const IconSlap = glyphIcon("S", 11, 16);
export const IconPop = glyphIcon("P", 11, 16);
export const IconSlashed = strokeIcon(<path d="M4.5 12.5l7-9" strokeWidth="2.5" />);

/** A note value as the fraction of a whole note. */
export type NoteGlyphValue = 1 | 2 | 4 | 8 | 16 | 32 | 64;

/**
 * Shares its x of 8.1 with the start of every flag, so both must move together. The half note has
 * a stem of its own, at 8.35.
 */
const stem = "M8.1 11.2V1.75";
/** The last flag hangs down in full; those above it are cut short, to stay apart at small sizes. */
const flags = (...tops: number[]) =>
  tops.map((y, i) => `M8.1 ${y}${i < tops.length - 1 ? "l3.6 2.1" : "c.3 1.9 3.6 2 3.5 4.4"}`).join("");
/**
 * The rotation names the centre of the head; without it the turn would be about the corner of the
 * grid and shift the head. With no fill of its own it stays hollow.
 */
const openHead = (cx: number, cy: number) => (
  <ellipse cx={cx} cy={cy} rx="2.6" ry="1.85" transform={`rotate(-20 ${cx} ${cy})`} strokeWidth="1.4" />
);

/**
 * Built while the module loads, so `stem` and `flags` must stand above it, while `noteWithFlags`
 * is hoisted and may follow. `flags(1.75, 4.5)` gives a short `M8.1 1.75l3.6 2.1` and then the
 * full curve from `M8.1 4.5`. Three and four flags start closer together, 2.25 and 1.9 apart, and
 * take thinner lines to stay distinct.
 */
const NOTE_VALUES: Record<NoteGlyphValue, ReactNode> = {
  1: <ellipse cx="7.5" cy="8" rx="3.6" ry="2.4" strokeWidth="1.75" />,
  2: (
    <>
      {openHead(5.9, 12)}
      <path d="M8.35 11V1.75" />
    </>
  ),
  4: noteWithFlags(""),
  8: noteWithFlags(flags(1.75)),
  16: noteWithFlags(flags(1.75, 4.5)),
  32: noteWithFlags(flags(1.5, 3.75, 6), 1.25),
  64: noteWithFlags(flags(1.5, 3.4, 5.3, 7.2), 1),
};

/**
 * `strokeWidth` is for the flags alone; the stem keeps the frame's width. The quarter note passes
 * an empty string, and its second path draws nothing.
 */
function noteWithFlags(drawing: string, strokeWidth = 1.5): ReactNode {
  return (
    <>
      <NoteHead cx={5.9} cy={12} />
      <path d={stem} />
      <path d={drawing} strokeWidth={strokeWidth} />
    </>
  );
}

/** The symbol of a note value, with its augmentation dot when `dotted`. */
export function IconNoteValue({
  value,
  dotted = false,
  ...props
}: IconProps & { value: NoteGlyphValue; dotted?: boolean }) {
  // `value` and `dotted` are taken out of `props` above, so they don't reach the SVG element. The
  // dot stands level with the head: at y 8 for the whole note, which is centred in the grid, and
  // at 12 for the others. At x 13.5 it also clears the flags, which end at 11.7.
  return (
    <StrokeIcon {...props}>
      {NOTE_VALUES[value]}
      {dotted && <Dot cx={13.5} cy={value === 1 ? 8 : 12} r={1.25} />}
    </StrokeIcon>
  );
}
