import type { CSSProperties } from "react";
import { useStore } from "zustand";
import { gainToDb, type LatencyInfo, LEVEL_METER_SCALE } from "../../audio/index.ts";
import { Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { pedalboardStore } from "../pedalboard-store.ts";

/** The meter is full at an RMS of a third, and 60 dB below that there is nothing to read. */
const FULL_SCALE = 3;
const LOWEST_LEVEL = 1 / 3000;

/** How loud the engine is, and how late. */
export function OutputReadout({ latency }: { readonly latency: LatencyInfo | null }) {
  const { t } = useT();
  const level = useStore(pedalboardStore, (state) => state.outputLevel);
  const fill = Math.min(100, Math.round(level * LEVEL_METER_SCALE)) / 100;
  const decibels = level > LOWEST_LEVEL ? gainToDb(level * FULL_SCALE).toFixed(1) : "—";
  const milliseconds = latency ? Math.round((latency.baseLatency + latency.outputLatency) * 1000) : "—";
  return (
    <>
      <Tooltip label={t("pedal.meter.tooltip")}>
        <span className="out-meters" role="img" style={{ "--level": fill } as CSSProperties}>
          <i className="meter" />
          <i className="meter" />
        </span>
      </Tooltip>
      <span className="readout">
        {decibels} {t("pedal.meter.readoutSuffix", { latency: milliseconds })}
      </span>
    </>
  );
}
