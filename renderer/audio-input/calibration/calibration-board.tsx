import { midiNoteName, type TrackModel } from "@quavrelle/model";
import {
  type FretboardGeometry,
  fretCenterX,
  fretWireX,
  rowGap,
  StillNeck,
  stringY,
} from "../../boards/index.ts";
import {
  type CalibrationSession,
  type CalibrationString,
  SAMPLES_PER_STRING,
  statusOf,
} from "./calibration-session.ts";
import { MAX_CALIBRATION_FRET } from "./targets.ts";

interface CalibrationBoardProps {
  readonly track: TrackModel;
  readonly session: CalibrationSession;
  /** The target that sounds now, or the string that is out of tune, by the string's number. */
  readonly sounding: number | null;
  readonly rejected: number | null;
  readonly label: string;
}

/** Wood behind the last fret, for the dots of the marks there. */
const MARGIN_FRETS = 0.75;

/** The neck with the place to play on each string. */
export function CalibrationBoard({ track, session, label, ...marked }: CalibrationBoardProps) {
  const { capo } = session.setup;
  const frets = MAX_CALIBRATION_FRET + capo;
  return (
    <div className="calibration-board" role="img" aria-label={label}>
      <StillNeck pitchSource={track} visibleFrets={frets + MARGIN_FRETS} totalFrets={frets}>
        {(geometry) => (
          <>
            {capo > 0 && <Capo geometry={geometry} fret={capo} />}
            {session.strings.map((string, index) => (
              <Mark key={index} geometry={geometry} capo={capo} string={string} {...marked} />
            ))}
          </>
        )}
      </StillNeck>
    </div>
  );
}

const CAPO_WIDTH = 8;

const capoX = (geometry: FretboardGeometry, capo: number): number => fretWireX(geometry, capo) - CAPO_WIDTH;

const Capo = ({ geometry, fret }: { geometry: FretboardGeometry; fret: number }) => (
  <rect
    className="calibration-capo"
    x={capoX(geometry, fret)}
    y={geometry.fbTop - 3}
    width={CAPO_WIDTH}
    height={geometry.fbBottom - geometry.fbTop + 6}
    rx={3}
  />
);

interface MarkProps extends Pick<CalibrationBoardProps, "sounding" | "rejected"> {
  readonly geometry: FretboardGeometry;
  readonly capo: number;
  readonly string: CalibrationString;
}

/** A place to play, with a dot for each pluck that it still takes. */
function Mark({ geometry, capo, string, sounding, rejected }: MarkProps) {
  const { target, samples } = string;
  if (!target) return null;
  const isOpen = target.fret === 0;
  const x = placeX(geometry, capo, target.fret);
  const y = stringY(geometry, target.string);
  const radius = Math.min(11, 0.46 * rowGap(geometry));
  const name = midiNoteName(target.midi);
  const status = statusOf(string);
  // In the column of open strings there is less room.
  const dots = isOpen && capo === 0 ? { radius: 2.4, step: 5, gap: 1.5 } : { radius: 3, step: 6.5, gap: 4 };
  return (
    <g className="calibration-mark" data-status={status}>
      {target.string === sounding && <circle className="halo" cx={x} cy={y} r={radius + 7} />}
      {target.string === rejected && <circle className="reject" cx={x} cy={y} r={radius + 3.5} />}
      <circle cx={x} cy={y} r={radius} />
      <text x={x} y={y} fontSize={Math.min(name.length > 2 ? 8.5 : 10, 1.6 * radius)}>
        {name}
      </text>
      {status !== "unmeasurable" &&
        Array.from({ length: SAMPLES_PER_STRING }, (_, index) => (
          <circle
            key={index}
            className={index < samples.length ? "dot is-filled" : "dot"}
            cx={x + radius + dots.gap + dots.radius + index * dots.step}
            cy={y}
            r={dots.radius - 0.5}
          />
        ))}
    </g>
  );
}

function placeX(geometry: FretboardGeometry, capo: number, fret: number): number {
  if (fret > 0) return fretCenterX(geometry, capo + fret) - 7;
  return capo > 0 ? capoX(geometry, capo) + CAPO_WIDTH / 2 : geometry.nameStripCenterX;
}
