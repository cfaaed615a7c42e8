/*
 * Draws a calibration session as a list with one cell per string and keeps no state of its own.
 * The list picks the highlighted cell by comparing string numbers from its props, and each cell
 * turns its string into texts through the shared helpers. A click on redo hands that string object
 * back to the owner, and the outcome shows once a new session comes in.
 */
import { midiNoteName } from "@quavrelle/model";
import type { CSSProperties } from "react";
import { Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconRetry } from "../../icons/index.ts";
import {
  type CalibrationSession,
  type CalibrationString,
  MAX_CENTS,
  SAMPLES_PER_STRING,
  statusOf,
} from "./calibration-session.ts";
import { calibrationPositionText, calibrationStatusText, signedCents } from "./texts.ts";

/**
 * Both sounding and rejected are string numbers counted from the highest string, not indexes or
 * MIDI numbers; null highlights nothing.
 */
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
  // The inner division gives the number of rows, the outer one spreads the strings over them: 6
  // strings stay in one row, while 7 need two rows and so get 4 columns instead of 6 and a lone
  // last cell.
  const columns = Math.ceil(strings.length / Math.ceil(strings.length / MAX_COLUMNS));
  return (
    <ul
      className="calibration-ledger"
      style={{ "--columns": columns } as CSSProperties}
      aria-label={t("dialog.calibration.ledger")}
    >
      {strings.map((string, index) => {
        // The list runs from the lowest string but numbers count from the highest, so the first of
        // six gets 6. A string that is both rejected and sounding shows as rejected.
        const number = strings.length - index;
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
  // A pluck that was merely out of tune sets lastCents but neither samples nor misses, so it alone
  // brings up no redo button.
  const { target, samples, misses, lastCents } = string;
  const note = target ? midiNoteName(target.midi) : "—";
  const position = calibrationPositionText(translator, string);
  const status = calibrationStatusText(translator, string);
  // Screen readers get these values as one hidden sentence, which is why the visible texts are
  // aria-hidden and the button is not.
  const progress = { count: samples.length, total: SAMPLES_PER_STRING, status };
  const redo = t("dialog.calibration.redoA11y", { string: number });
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
