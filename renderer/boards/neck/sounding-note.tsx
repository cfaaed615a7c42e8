/*
 * Draws one sounding fretted note and moves it without drawing it anew. React places the marker,
 * the strings and the hammer echo at rest; a mover entered in the shared set then changes their
 * attributes for each moment it is given, and null puts them back. The neck's motion hook owns the
 * calls, so this component has no timer of its own.
 */
import { useLayoutEffect, useRef } from "react";
import type { SoundingNote } from "../../contracts/index.ts";
import { type FretboardGeometry, fretWireX, markRadius, noteX, rowGap, stringY } from "./geometry.ts";
import { SoundingMarker } from "./marks.tsx";
import { bendStringPath, hammerEcho, type Moment, poseNote, stringVibrationPath } from "./motion.ts";
import type { Mover } from "./use-neck-motion.ts";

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

  // This must be a layout effect: React runs those of children before those of their parent, so
  // the mover is already in the set when the neck's own layout effect poses everything before the
  // first paint.
  useLayoutEffect(() => {
    const show = (moment: Moment) => {
      const { nutX, stringRightX } = geometry;
      const { progress, time } = moment;
      // The pose is an offset from the resting place, since the marker is already drawn at x and
      // y. An offset of 0 leaves it on its fret.
      const { dx, dy, isBent } = poseNote(note, moment, rowGap(geometry), (fret) => noteX(geometry, fret));
      marker.current?.setAttribute("transform", `translate(${dx.toFixed(2)} ${dy.toFixed(2)})`);
      drawString(bentString.current, isBent && bendStringPath(nutX, x + dx, stringRightX, y, dy));
      // A string is drawn bent or swinging, not both, and a sliding note gets no swing.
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
      // Without the transform the marker falls back to the x and y that React gave it.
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
  // An old path may stay in the element, because the opacity of 0 hides it.
  if (path) element?.setAttribute("d", path);
  element?.setAttribute("opacity", path ? "1" : "0");
}
