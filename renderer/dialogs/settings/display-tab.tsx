import { hasTexts, LOCALE_NAMES, LOCALES, type LocalePreference } from "@quavrelle/i18n";
import { DEFAULT_PRIMARY_DRUM_MIDIS } from "@quavrelle/model";
import { useStore } from "zustand";
import { SegmentedControl, Select, type SelectOption, ToggleSwitch } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { Setting } from "../frame/index.ts";
import { DrumPadSettings } from "./drum-pad-settings.tsx";
import { SwitchSetting } from "./switch-setting.tsx";

/** The system's language, then each other by its own name, in its own characters. */
const localeOptions = (system: string): readonly SelectOption<LocalePreference>[] => [
  { value: "system", label: system },
  ...LOCALES.filter(hasTexts).map((value) => ({
    value,
    label: <span lang={value}>{LOCALE_NAMES[value]}</span>,
    text: LOCALE_NAMES[value],
  })),
];

/** What the window looks like. */
export function DisplayTab() {
  const { t } = useT();
  const settings = useStore(uiSettingsStore);
  return (
    <>
      <Setting label={t("dialog.settings.language")} hint={t("dialog.settings.languageHint")}>
        <Select
          ariaLabel={t("dialog.settings.languageA11y")}
          value={settings.localePreference}
          options={localeOptions(t("dialog.settings.system"))}
          onChange={uiSettingsStore.setLocalePreference}
        />
      </Setting>
      <Setting label={t("dialog.settings.theme")}>
        <SegmentedControl
          ariaLabel={t("dialog.settings.themeA11y")}
          value={settings.theme}
          options={[
            { value: "system", label: t("dialog.settings.system") },
            { value: "light", label: t("dialog.settings.theme.light") },
            { value: "dark", label: t("dialog.settings.theme.dark") },
          ]}
          onChange={uiSettingsStore.setTheme}
        />
      </Setting>
      <Setting label={t("dialog.settings.layout")}>
        <SegmentedControl
          ariaLabel={t("dialog.settings.layoutA11y")}
          value={settings.layoutMode}
          options={[
            { value: "page", label: t("dialog.settings.layout.page") },
            { value: "horizontal", label: t("dialog.settings.layout.horizontal") },
          ]}
          onChange={uiSettingsStore.setLayoutMode}
        />
      </Setting>
      <Setting label={t("dialog.settings.fretSpacing")}>
        <SegmentedControl
          ariaLabel={t("dialog.settings.fretSpacingA11y")}
          value={settings.fretSpacingMode}
          options={[
            { value: "equal", label: t("dialog.settings.fretSpacing.even") },
            { value: "scale", label: t("dialog.settings.fretSpacing.scale") },
          ]}
          onChange={uiSettingsStore.setFretSpacingMode}
        />
      </Setting>
      <Setting label={t("dialog.settings.stringVibration")} hint={t("dialog.settings.displayHint")}>
        <ToggleSwitch
          label={t("dialog.settings.stringVibration")}
          checked={settings.stringVibration}
          onChange={uiSettingsStore.setStringVibration}
        />
      </Setting>
      <SwitchSetting
        name="barFill"
        checked={settings.showBarFillMarks}
        onChange={uiSettingsStore.setShowBarFillMarks}
      />
      <SwitchSetting
        name="systemBreaks"
        checked={settings.showSystemBreakMarks}
        onChange={uiSettingsStore.setShowSystemBreakMarks}
      />
      <Setting
        label={t("dialog.settings.drumPads")}
        hint={t("dialog.settings.drumPadsHint")}
        below={<DrumPadSettings />}
      >
        <button
          type="button"
          className="btn"
          onClick={() => uiSettingsStore.setPrimaryDrumMidis(DEFAULT_PRIMARY_DRUM_MIDIS)}
        >
          {t("dialog.settings.drumPadsReset")}
        </button>
      </Setting>
    </>
  );
}
