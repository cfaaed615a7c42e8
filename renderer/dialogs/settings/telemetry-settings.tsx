import {
  getIpcClient,
  makerSite,
  type TelemetryControlRequest,
  type TelemetryControlResult,
} from "@quavrelle/bridge";
import { useEffect, useState } from "react";
import { ToggleSwitch } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { Setting } from "../frame/index.ts";

/** Whether the program counts its use, for builds that can. The main process owns the choice. */
export function TelemetrySettings() {
  const { t, locale } = useT();
  const [state, setState] = useState<TelemetryControlResult | null>(null);
  const [isRenewed, setRenewed] = useState(false);

  useEffect(() => {
    let isGone = false;
    const ask = async () => {
      try {
        const answer = await getIpcClient().telemetry.control({ action: "status" });
        if (!isGone) setState(answer);
      } catch (error) {
        console.error("[telemetry] status failed:", error);
      }
    };
    void ask();
    return () => {
      isGone = true;
    };
  }, []);
  if (!state?.available) return null;

  const control = async (request: TelemetryControlRequest) => {
    try {
      setState(await getIpcClient().telemetry.control(request));
      setRenewed(request.action === "regenerateId");
    } catch (error) {
      console.error("[telemetry] control request failed:", error);
    }
  };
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
