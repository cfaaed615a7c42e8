/*
 * Shows how far the measuring of a guitar's strings has come, as a picture of the neck and as a
 * list of cells, and puts its outcomes into words. It keeps no state: the session, the string that
 * sounds and the string that is refused come in as props, and the wish to measure a string again
 * goes out through `onRedo`. Both views read the same session, so they agree on a string's status
 * and on the plucks it has taken. Strings are marked by number, 1 for the highest, although the
 * session lists them lowest first.
 */
import type { Translator } from "@quavrelle/i18n";
import type { TrackModel } from "@quavrelle/model";
import type { CSSProperties } from "react";
import { IconRetry, Tooltip } from "../../controls/index.ts";
import {
  type FretboardGeometry,
  fretCenterX,
  fretWireX,
  rowGap,
  StillNeck,
  stringY,
} from "../../score/index.ts";
import { noteName, useT } from "../../state/index.ts";
import {
  type CalibrationOutcome,
  type CalibrationSession,
  type CalibrationString,
  MAX_CALIBRATION_FRET,
  MAX_CENTS,
  SAMPLES_PER_STRING,
  statusOf,
} from "./calibration.ts";

interface CalibrationBoardProps {
  readonly track: TrackModel;
  readonly session: CalibrationSession;
  /** The target that sounds now, or the string that is out of tune, by the string's number. */
  readonly sounding: number | null;
  readonly rejected: number | null;
  /**
   * Has to say all that the picture shows: with the role "img", screen readers pass over the note
   * names inside.
   */
  readonly label: string;
}

/** Wood behind the last fret, for the dots of the marks there. */
const MARGIN_FRETS = 0.75;

/** The neck with the place to play on each string. */
export function CalibrationBoard({ track, session, label, ...marked }: CalibrationBoardProps) {
  // Frets of targets are counted from the capo, so the neck must reach further by as many frets as
  // the capo takes away.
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

/**
 * `placeX` needs it too, to put the mark of an open string on the middle of the bar.
 */
const CAPO_WIDTH = 8;

/**
 * The left edge of the bar. Its right edge meets the fret's wire: with the wire at 100 it covers
 * 92 to 100.
 */
const capoX = (geometry: FretboardGeometry, capo: number): number => fretWireX(geometry, capo) - CAPO_WIDTH;

/**
 * The bar stands out by 3 above the fretboard and by 3 below it, hence the 6 in its height.
 */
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
  // A string without a place to play is left out here, but keeps its cell in the ledger.
  if (!target) return null;
  const isOpen = target.fret === 0;
  const x = placeX(geometry, capo, target.fret);
  const y = stringY(geometry, target.string);
  // Less than half the distance between strings, so that marks on neighbouring strings don't
  // touch: a gap of 20 gives 9.2. From a gap of about 24 on, the radius stays at 11.
  const radius = Math.min(11, 0.46 * rowGap(geometry));
  const name = noteName(target.midi);
  const status = statusOf(string);
  // In the column of open strings there is less room.
  const dots = isOpen && capo === 0 ? { radius: 2.4, step: 5, gap: 1.5 } : { radius: 3, step: 6.5, gap: 4 };
  // SVG paints in document order, so the halo and the ring lie beneath the mark. The dots follow
  // to its right: beside a mark of radius 11 on a stopped string, the first is centred at 11 + 4 +
  // 3 = 18 from the middle, the second at 24.5. An unmeasurable string gets none.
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

/**
 * Where a mark is centred, for a fret counted from the capo; 0 is the open string.
 */
function placeX(geometry: FretboardGeometry, capo: number, fret: number): number {
  // With a capo at 2, fret 5 is drawn in the seventh space of the neck. The mark sits a little
  // left of the middle, as its dots need room on the right.
  if (fret > 0) return fretCenterX(geometry, capo + fret) - 7;
  // An open string sounds from the capo, so its mark sits on the bar; without one it goes to the
  // strip of string names.
  return capo > 0 ? capoX(geometry, capo) + CAPO_WIDTH / 2 : geometry.nameStripCenterX;
}

/**
 * Rounds before it chooses the sign, so that a deviation of −0.4 reads "0" and not "−0". 12.6
 * becomes "+13" and −7.2 becomes "−7".
 */
const signedCents = ({ format }: Translator, cents: number): string => {
  const whole = Math.round(cents);
  const sign = whole > 0 ? "+" : whole < 0 ? "−" : "";
  return sign + format.number(Math.abs(whole));
};

/** Where to stop the string; a dash for one that has no place. */
export function calibrationPositionText({ t }: Translator, { target }: CalibrationString): string {
  // The fret named is the one counted from the capo, not the one counted from the nut.
  if (!target) return "—";
  return target.fret === 0
    ? t("dialog.calibration.open")
    : t("dialog.calibration.fret", { fret: target.fret });
}

/**
 * While plucks are still being collected, the text counts those to come. Any other status is
 * itself the end of a translation key, so a new one needs a text of that name.
 */
function calibrationStatusText({ t }: Translator, string: CalibrationString): string {
  const status = statusOf(string);
  return status === "collecting"
    ? t("dialog.calibration.status.collecting", { count: SAMPLES_PER_STRING - string.samples.length })
    : t(`dialog.calibration.status.${status}`);
}

/**
 * `notTarget` is the one kind told by its note, since that note belongs to no string that is
 * measured.
 */
export function calibrationOutcomeText(translator: Translator, outcome: CalibrationOutcome): string {
  const { t } = translator;
  switch (outcome.kind) {
    case "notTarget":
      return t("dialog.calibration.outcome.notTarget", { note: noteName(outcome.midi) });
    case "outOfTune":
      return t("dialog.calibration.outcome.outOfTune", {
        string: outcome.string,
        cents: signedCents(translator, outcome.cents),
      });
    // The kinds left here all carry a string, and their name is the end of the translation key.
    // The text is also given the label of the redo action, so that it can name it by the same
    // word.
    default:
      return t(`dialog.calibration.outcome.${outcome.kind}`, {
        string: outcome.string,
        redo: t("dialog.calibration.redo"),
      });
  }
}

interface CalibrationLedgerProps {
  readonly session: CalibrationSession;
  readonly sounding: number | null;
  readonly rejected: number | null;
  readonly onRedo: (string: CalibrationString) => void;
}

/** More cells beside each other leave no room for their texts. */
const MAX_COLUMNS = 6;

/** How far each string is, lowest first, in rows of equal length. */
export function CalibrationLedger({ session, sounding, rejected, onRedo }: CalibrationLedgerProps) {
  const { t } = useT();
  const { strings } = session;
  // Finds the fewest rows that hold the strings, then shares the strings out among them. 6 strings
  // make one row of 6; 7 need two rows, so there are 4 columns, filled with 4 and 3.
  const columns = Math.ceil(strings.length / Math.ceil(strings.length / MAX_COLUMNS));
  return (
    <ul
      className="calibration-ledger"
      style={{ "--columns": columns } as CSSProperties}
      aria-label={t("dialog.calibration.ledger")}
    >
      {strings.map((string, index) => {
        // The list begins with the lowest string, which has the highest number: of six strings,
        // index 0 is string 6. Counting this way also numbers strings that have no target.
        const number = strings.length - index;
        // One class at a time: a refusal outweighs the sounding of the same string. On the neck
        // both can be seen together.
        const className =
          number === rejected ? "is-rejected" : number === sounding ? "is-sounding" : undefined;
        return (
          <li key={number} className={className} data-status={statusOf(string)}>
            <Cell number={number} string={string} onRedo={onRedo} />
          </li>
        );
      })}
    </ul>
  );
}

interface CellProps extends Pick<CalibrationLedgerProps, "onRedo"> {
  readonly number: number;
  readonly string: CalibrationString;
}

function Cell({ number, string, onRedo }: CellProps) {
  const translator = useT();
  const { t } = translator;
  // Misses count as well as samples for the redo button, so a string that has only failed so far
  // can be started afresh. `lastCents` is null until there is a deviation to show; it is marked as
  // off only beyond `MAX_CENTS`, not at it.
  const { target, samples, misses, lastCents } = string;
  const note = target ? noteName(target.midi) : "—";
  const position = calibrationPositionText(translator, string);
  const status = calibrationStatusText(translator, string);
  const progress = { count: samples.length, total: SAMPLES_PER_STRING, status };
  const redo = t("dialog.calibration.redoA11y", { string: number });
  // The cell is told twice: as one hidden sentence for screen readers, and as short pieces for the
  // eye, which are hidden from them. What is added to one has to be added to the other. The redo
  // button stays outside the hidden parts, as it must be reachable for everyone.
  return (
    <>
      <span className="visually-hidden">
        {t("dialog.calibration.cellA11y", { string: number, position, note, ...progress })}
      </span>
      <div className="calibration-string">
        <span aria-hidden="true">{t("dialog.calibration.stringLabel", { string: number })}</span>
        {samples.length + misses > 0 && (
          <Tooltip label={redo}>
            <button type="button" className="icon-btn is-mini" onClick={() => onRedo(string)}>
              <IconRetry size={12} />
            </button>
          </Tooltip>
        )}
      </div>
      <div aria-hidden="true">
        <b>{note}</b>
        <span>{position}</span>
        <span className="calibration-dots">
          {Array.from({ length: SAMPLES_PER_STRING }, (_, index) => (
            <i key={index} className={index < samples.length ? "is-filled" : undefined} />
          ))}
        </span>
        <span className={lastCents !== null && Math.abs(lastCents) > MAX_CENTS ? "num is-off" : "num"}>
          {lastCents === null ? "—" : signedCents(translator, lastCents)}
        </span>
        <small>{status}</small>
      </div>
    </>
  );
}
