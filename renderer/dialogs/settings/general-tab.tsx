import { useStore } from "zustand";
import { StepperInput } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { MAX_AUTOSAVE_SECONDS, MIN_AUTOSAVE_SECONDS, uiSettingsStore } from "../../settings/index.ts";
import { Setting } from "../frame/index.ts";
import { SwitchSetting } from "./switch-setting.tsx";
import { TelemetrySettings } from "./telemetry-settings.tsx";

/** What the program does by itself. */
export function GeneralTab() {
  const { t } = useT();
  const settings = useStore(uiSettingsStore);
  const limits = { min: MIN_AUTOSAVE_SECONDS, max: MAX_AUTOSAVE_SECONDS };
  return (
    <>
      <Setting label={t("dialog.settings.autosave")} hint={t("dialog.settings.autosaveHint", limits)}>
        <StepperInput
          ariaLabel={t("dialog.settings.autosaveA11y")}
          {...limits}
          step={5}
          value={settings.autosaveIntervalSeconds}
          onCommit={uiSettingsStore.setAutosaveIntervalSeconds}
        />
        {t("dialog.settings.autosaveUnit")}
      </Setting>
      <SwitchSetting
        name="autoReflow"
        checked={settings.isAutoReflowEnabled}
        onChange={uiSettingsStore.setAutoReflowEnabled}
      />
      <SwitchSetting
        name="restFill"
        checked={settings.isRestFillEnabled}
        onChange={uiSettingsStore.setRestFillEnabled}
      />
      <TelemetrySettings />
    </>
  );
}
