import type { ReactNode } from "react";
import type { SoundingNote } from "../../contracts/index.ts";
import { classes } from "../../controls/index.ts";
import { noteLabelSize } from "./motion.ts";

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
  <text x={x} y={y} dy="0.36em" fontSize={noteLabelSize(radius)}>
    {label}
  </text>
);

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

const cross = (x: number, y: number, reach: number): string =>
  `M${x - reach} ${y - reach}L${x + reach} ${y + reach}M${x - reach} ${y + reach}L${x + reach} ${y - reach}`;

const diamond = (x: number, y: number, reach: number): string =>
  `M${x} ${y - reach}L${x + reach} ${y}L${x} ${y + reach}L${x - reach} ${y}Z`;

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
