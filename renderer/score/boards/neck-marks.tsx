import { type WrittenTrack, writtenPitch } from "@quavrelle/model";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { classes } from "../../controls/index.ts";
import type { SoundingNote } from "../../state/index.ts";
import { toneName } from "../../state/index.ts";
import {
  type FretboardGeometry,
  type FretPosition,
  fretWireX,
  markRadius,
  noteX,
  rowGap,
  stringY,
} from "./neck-geometry.ts";
import {
  bendStringPath,
  hammerEcho,
  type Moment,
  type Mover,
  poseNote,
  stringVibrationPath,
} from "./neck-motion.ts";

/**
 * A note written on the neck ("edit", with "focus" on the cursor's string), one of the bar that is silent now
 * ("ghost"), or the name of an open string ("open").
 */
export type MarkKind = "edit" | "focus" | "ghost" | "open" | "open is-hovered";

export function Mark({ kind, ...place }: Place & { kind: MarkKind }) {
  const { x, y, radius } = place;
  return (
    <g className={`mark is-${kind}`}>
      <circle className="mark-body" cx={x} cy={y} r={radius} />
      {(kind === "edit" || kind === "focus") && <Shine x={x} y={y} radius={radius} />}
      <Label {...place} />
    </g>
  );
}

/** A note that sounds. Its body shows the finger, its form a harmonic or a dead note. */
export function SoundingMarker({ note, ...place }: Place & { note: SoundingNote }) {
  const { x, y, radius } = place;
  const className = classes(
    "mark is-sounding",
    note.palmMute && "is-palm-mute",
    note.ghost && "is-ghost-note",
  );
  return (
    <g className={className} data-finger={note.finger}>
      {note.dead ? (
        <path className="mark-dead" d={cross(x, y, 0.72 * radius)} />
      ) : (
        <>
          {note.harmonic ? (
            <path className="mark-body" d={diamond(x, y, radius)} />
          ) : (
            <circle className="mark-body" cx={x} cy={y} r={radius} />
          )}
          {!note.ghost && <Shine x={x} y={y} radius={radius} />}
          <Label {...place} />
        </>
      )}
    </g>
  );
}

/** A place that lights up once. Give it a new key to light it up again. */
export function FlashMark(place: Place): ReactNode {
  const { x, y, radius } = place;
  return (
    <g className="flash" style={{ transformOrigin: `${x}px ${y}px` }}>
      <circle
        className="flash-ripple"
        cx={x}
        cy={y}
        r={radius}
        style={{ transformOrigin: `${x}px ${y}px` }}
      />
      <g className="flash-mark mark" style={{ transformOrigin: `${x}px ${y}px` }}>
        <circle className="flash-halo" cx={x} cy={y} r={2 * radius} />
        <circle className="mark-body" cx={x} cy={y} r={radius} />
        <Label {...place} />
      </g>
    </g>
  );
}

interface Place {
  readonly x: number;
  readonly y: number;
  readonly radius: number;
  readonly label: string;
}

const Shine = ({ x, y, radius }: Omit<Place, "label">) => (
  <circle className="shine" cx={x - 0.28 * radius} cy={y - 0.34 * radius} r={0.26 * radius} />
);

const Label = ({ x, y, radius, label }: Place) => (
  <text x={x} y={y} dy="0.36em" fontSize={Math.max(7, Math.round(0.8 * radius))}>
    {label}
  </text>
);

const cross = (x: number, y: number, reach: number): string =>
  `M${x - reach} ${y - reach}L${x + reach} ${y + reach}M${x - reach} ${y + reach}L${x + reach} ${y - reach}`;

const diamond = (x: number, y: number, reach: number): string =>
  `M${x} ${y - reach}L${x + reach} ${y}L${x} ${y + reach}L${x - reach} ${y}Z`;

interface SoundingNoteOnNeckProps {
  readonly note: SoundingNote;
  readonly label: string;
  readonly geometry: FretboardGeometry;
  /** Whether the string is seen swinging. */
  readonly hasVibration: boolean;
  readonly movers: Set<Mover>;
}

/** A fretted note that sounds, with its string: it bends, slides and swings with the beat. */
export function SoundingNoteOnNeck({ note, label, geometry, hasVibration, movers }: SoundingNoteOnNeckProps) {
  const marker = useRef<SVGGElement>(null);
  const bentString = useRef<SVGPathElement>(null);
  const swingingString = useRef<SVGPathElement>(null);
  const echo = useRef<SVGCircleElement>(null);
  const x = noteX(geometry, note.fret);
  const y = stringY(geometry, note.string);
  const radius = markRadius(geometry);

  useLayoutEffect(() => {
    const show = (moment: Moment) => {
      const { nutX, stringRightX } = geometry;
      const { progress, time } = moment;
      const { dx, dy, isBent } = poseNote(note, moment, rowGap(geometry), (fret) => noteX(geometry, fret));
      marker.current?.setAttribute("transform", `translate(${dx.toFixed(2)} ${dy.toFixed(2)})`);
      drawString(bentString.current, isBent && bendStringPath(nutX, x + dx, stringRightX, y, dy));
      drawString(
        swingingString.current,
        !isBent &&
          note.slideToFret === undefined &&
          stringVibrationPath(fretWireX(geometry, note.fret), stringRightX, y, progress, time),
      );
      if (!note.hammer) return;
      const { opacity, dy: rise } = hammerEcho(progress, note.hammer.kind);
      echo.current?.setAttribute("transform", `translate(0 ${rise.toFixed(2)})`);
      echo.current?.setAttribute("opacity", opacity.toFixed(3));
    };
    const rest = () => {
      marker.current?.removeAttribute("transform");
      for (const part of [bentString, swingingString, echo]) part.current?.setAttribute("opacity", "0");
    };
    const mover: Mover = (moment) => (moment ? show(moment) : rest());
    movers.add(mover);
    return () => void movers.delete(mover);
  }, [note, geometry, movers, x, y]);

  return (
    <>
      {hasVibration && <path ref={swingingString} className="swinging-string" opacity={0} />}
      <path ref={bentString} className="bent-string" opacity={0} />
      {note.hammer && (
        <circle
          ref={echo}
          className="hammer-echo"
          cx={noteX(geometry, note.hammer.fromFret)}
          cy={y}
          r={radius}
          opacity={0}
        />
      )}
      <g ref={marker}>
        <SoundingMarker note={note} x={x} y={y} radius={radius} label={label} />
      </g>
    </>
  );
}

/** Without a path the string is not seen. */
function drawString(element: SVGPathElement | null, path: string | false): void {
  if (path) element?.setAttribute("d", path);
  element?.setAttribute("opacity", path ? "1" : "0");
}

/** Names a fret's note as the staff does; empty where a file's tuning gives none. */
export function positionLabel(
  source: WrittenTrack,
  { string, fret }: FretPosition,
  hasFlats?: boolean,
): string {
  const written = writtenPitch({ string, fret }, source);
  return written === null ? "" : toneName(written, hasFlats);
}
