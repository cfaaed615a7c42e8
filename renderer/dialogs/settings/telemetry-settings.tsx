import {
  getIpcClient,
  makerSite,
  type TelemetryControlRequest,
  type TelemetryControlResult,
} from "@quavrelle/bridge";
import { useEffect, useEffectEvent, useState } from "react";
import { ToggleSwitch } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { Setting } from "../frame/index.ts";

/** Whether the program counts its use, for builds that can. The main process owns the choice. */
export function TelemetrySettings() {
  const { t, locale } = useT();
  const [state, setState] = useState<TelemetryControlResult | null>(null);
  const [isRenewed, setRenewed] = useState(false);

  const control = async (request: TelemetryControlRequest) => {
    const { action } = request;
    try {
      setState(await getIpcClient().telemetry.control(request));
      setRenewed(action === "regenerateId");
    } catch (error) {
      console.error(`[telemetry] ${action === "status" ? "status" : "control request"} failed:`, error);
    }
  };
  const askForStatus = useEffectEvent(() => void control({ action: "status" }));
  useEffect(() => askForStatus(), []);
  if (!state?.available) return null;

  const site = makerSite();
  return (
    <Setting
      label={t("dialog.settings.telemetry.heading")}
      hint={
        <>
          {t("dialog.settings.telemetry.hint")}{" "}
          {site && (
            <a
              href={`${site}${locale === "ja" ? "/ja" : ""}/legal/privacy/`}
              target="_blank"
              rel="noreferrer"
            >
              {t("dialog.settings.telemetry.learnMore")}
            </a>
          )}
        </>
      }
      below={
        <>
          <button type="button" className="btn" onClick={() => control({ action: "regenerateId" })}>
            {t("dialog.settings.telemetry.regenerate")}
          </button>
          <span role="status" className="hint">
            {isRenewed && t("dialog.settings.telemetry.regenerated")}
          </span>
        </>
      }
    >
      <ToggleSwitch
        label={t("dialog.settings.telemetry.enable")}
        checked={state.enabled}
        onChange={(enabled) => control({ action: "setEnabled", enabled })}
      />
    </Setting>
  );
}
