import type { MessageKey, Translator } from "@quavrelle/i18n";
import {
  type BarFillMeter,
  barFillMeter,
  type CursorPosition,
  formatBarFillMeter,
  type MasterBarModel,
  type SongModel,
} from "@quavrelle/model";
import { Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { describeDelta } from "../warnings/bar-fill-texts.ts";

interface BarFillMeterViewProps {
  song: SongModel;
  focus: CursorPosition;
  /** Fills a short bar with rests. Without it the meter only shows. */
  onFill: (() => void) | undefined;
}

/** How far the voice at the cursor fills its bar. A click on a short one fills it. */
export function BarFillMeterView({ song, focus, onFill }: BarFillMeterViewProps) {
  const translator = useT();
  const { t } = translator;
  const meter = barFillMeter(song, focus);
  if (!meter) return null;

  const exemptKey = exemptKeyOf(song.masterBars[focus.barIndex]);
  const reason = exemptKey && t(exemptKey);
  const hint = tooltipOf(translator, meter, reason);
  const className = meter.status === "ok" ? "bar-meter" : `bar-meter is-${meter.status}`;
  const content = (
    <>
      <span>{t("panel.barFill.meterCaption")}</span>
      <b>{formatBarFillMeter(meter)}</b>
      {reason && <small>{reason}</small>}
    </>
  );
  if (meter.status !== "short" || !onFill) {
    return (
      <Tooltip label={hint} describeOnly placement="bottom">
        <span className={className}>{content}</span>
      </Tooltip>
    );
  }
  return (
    <Tooltip label={`${hint} ${t("panel.barFill.fillHint")}`} describeOnly placement="bottom">
      <button type="button" className={className} aria-label={t("menu.bar.fillRests")} onClick={onFill}>
        {content}
      </button>
    </Tooltip>
  );
}

/** Why a bar need not be filled; undefined when it must. */
function exemptKeyOf(masterBar: MasterBarModel | undefined): MessageKey | undefined {
  if (masterBar?.isAnacrusis) return "panel.barFill.exempt.anacrusis";
  return masterBar?.isFreeTime ? "panel.barFill.exempt.freeTime" : undefined;
}

function tooltipOf(translator: Translator, meter: BarFillMeter, exemptReason: string | undefined): string {
  if (exemptReason) return translator.t("panel.barFill.tooltipExempt", { reason: exemptReason });
  if (meter.status === "ok") return translator.t("panel.barFill.tooltipOk");
  return describeDelta(translator, { status: meter.status, deltaTicks: meter.deltaTicks });
}
