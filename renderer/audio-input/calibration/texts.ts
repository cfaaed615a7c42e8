/*
 * Puts strings and outcomes of a calibration into words through the translator it is given.
 * Statuses and most outcomes become part of the translation key, so a new one needs a text under
 * the same name.
 */
import type { Translator } from "@quavrelle/i18n";
import { midiNoteName } from "@quavrelle/model";
import {
  type CalibrationOutcome,
  type CalibrationString,
  SAMPLES_PER_STRING,
  statusOf,
} from "./calibration-session.ts";

export const signedCents = ({ format }: Translator, cents: number): string => {
  // Rounding comes before the sign, so −0.4 shows as a plain 0 and −21.3 as −21.
  const whole = Math.round(cents);
  const sign = whole > 0 ? "+" : whole < 0 ? "−" : "";
  return sign + format.number(Math.abs(whole));
};

/** Where to stop the string; a dash for one that has no place. */
export function calibrationPositionText({ t }: Translator, { target }: CalibrationString): string {
  if (!target) return "—";
  // Frets count from the capo, so 0 is the string left open above it.
  return target.fret === 0
    ? t("dialog.calibration.open")
    : t("dialog.calibration.fret", { fret: target.fret });
}

export function calibrationStatusText({ t }: Translator, string: CalibrationString): string {
  const status = statusOf(string);
  // Tells how many plucks are still needed: with one of three samples the count is 2.
  return status === "collecting"
    ? t("dialog.calibration.status.collecting", { count: SAMPLES_PER_STRING - string.samples.length })
    : t(`dialog.calibration.status.${status}`);
}

export function calibrationOutcomeText(translator: Translator, outcome: CalibrationOutcome): string {
  const { t } = translator;
  switch (outcome.kind) {
    case "notTarget":
      return t("dialog.calibration.outcome.notTarget", { note: midiNoteName(outcome.midi) });
    case "outOfTune":
      return t("dialog.calibration.outcome.outOfTune", {
        string: outcome.string,
        cents: signedCents(translator, outcome.cents),
      });
    // The kinds left here all carry a string number, which this line depends on.
    default:
      return t(`dialog.calibration.outcome.${outcome.kind}`, { string: outcome.string });
  }
}
