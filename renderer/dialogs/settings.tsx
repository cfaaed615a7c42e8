/*
 * Draws the settings dialog: a shell with tabs, and the panel of the tab that is open. The panels
 * for general, display and audio settings read their values from the stores, hand each change
 * straight to a setter, and are drawn again when the store changes, so there is no step that
 * applies or cancels. Telemetry differs: its choice is asked for and changed by requests to the
 * main process, and the last answer is kept in the component.
 */
import {
  getIpcClient,
  makerSite,
  type TelemetryControlRequest,
  type TelemetryControlResult,
} from "@quavrelle/bridge";
import { hasTexts, LOCALE_NAMES, LOCALES, type LocalePreference } from "@quavrelle/i18n";
import {
  DEFAULT_PRIMARY_DRUM_MIDIS,
  DRUM_FAMILIES,
  drumChoices,
  resolveDrumLabel,
  SOUND_IDS,
} from "@quavrelle/model";
import { type ReactNode, useEffect, useEffectEvent, useState } from "react";
import { useStore } from "zustand";
import { AudioInputSettings, useInputLatencyMs } from "../audio-input/index.ts";
import {
  Checkbox,
  CloseButton,
  DialogShell,
  PanelTabs,
  SegmentedControl,
  Select,
  type SelectOption,
  Setting,
  StepperInput,
  ToggleSwitch,
} from "../controls/index.ts";
import { latencyBreakdown, pedalboardStore } from "../sound/index.ts";
import {
  closeDialog,
  type DialogProps,
  MAX_AUTOSAVE_SECONDS,
  MIN_AUTOSAVE_SECONDS,
  type SettingsTab,
  uiSettingsStore,
  useT,
  windowStore,
} from "../state/index.ts";
import { McpSettings } from "./ai-client-settings.tsx";
import { ShortcutsTable } from "./shortcuts-table.tsx";

/** How the user wants the program. Every change holds at once, and is kept. */
export function SettingsDialog({ tab: firstTab }: DialogProps["settings"]) {
  const { t } = useT();
  // The prop only says where to begin. A later change of it does not move an open dialog to
  // another tab, as useState reads its argument on the first render alone.
  const [tab, setTab] = useState(firstTab);
  // The type demands a panel for every tab, so a new SettingsTab fails to compile until it has
  // one. Elements are created for all, but only the chosen one is mounted: leaving a tab drops its
  // local state, and coming back to General asks for the telemetry status again.
  const panels: Readonly<Record<SettingsTab, ReactNode>> = {
    general: <GeneralTab />,
    display: <DisplayTab />,
    audio: <AudioTab />,
    integration: <McpSettings />,
    shortcuts: <ShortcutsTable />,
  };
  // The tabs stand in the order of the keys above. Object.keys is typed as plain strings, hence
  // the cast.
  const tabs = (Object.keys(panels) as SettingsTab[]).map((id) => ({
    id,
    label: t(`dialog.settings.tab.${id}`),
  }));
  const title = t("dialog.settings.title");
  return (
    <DialogShell
      title={title}
      helpTopic={`settings-${tab}`}
      width={560}
      onClose={closeDialog}
      tabs={<PanelTabs ariaLabel={title} tabs={tabs} value={tab} onChange={setTab} compact />}
      tab={tab}
      footer={<CloseButton />}
    >
      {panels[tab]}
    </DialogShell>
  );
}

/** What the program does by itself. */
function GeneralTab() {
  const { t } = useT();
  // Without a selector this follows the whole store, so a change to any UI setting draws the tab
  // again.
  const settings = useStore(uiSettingsStore);
  // The hint and the stepper share these limits, so the text cannot promise a range that the field
  // does not have. The step of 5 is for stepping; a typed number such as 33 is kept as it is.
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

/** Whether the program counts its use, for builds that can. The main process owns the choice. */
function TelemetrySettings() {
  const { t, locale } = useT();
  // Null until the main process has answered, and still null when the first request fails.
  const [state, setState] = useState<TelemetryControlResult | null>(null);
  const [isRenewed, setRenewed] = useState(false);

  const control = async (request: TelemetryControlRequest) => {
    const { action } = request;
    try {
      // The switch shows the answer and not the click. When the request fails, this line is left
      // before setState, and the last known state stays on the screen.
      setState(await getIpcClient().telemetry.control(request));
      // Any later request that succeeds takes the message away again: after a new id it is true,
      // and after turning the switch it is false.
      setRenewed(action === "regenerateId");
    } catch (error) {
      // Failures end here in the log, so callers may ignore the promise without leaving a
      // rejection unhandled.
      console.error(`[telemetry] ${action === "status" ? "status" : "control request"} failed:`, error);
    }
  };
  // `control` is a new function on each render. Wrapped as an effect event it can be called from
  // an effect with no dependencies, which asks on mounting and not after every render.
  const askForStatus = useEffectEvent(() => void control({ action: "status" }));
  useEffect(() => askForStatus(), []);
  // Draws nothing before the first answer, after a failed first request, and in builds without
  // telemetry. It has to stay below the hooks, which React needs in the same order on every
  // render.
  if (!state?.available) return null;

  // Without a site the link is left out and the hint stands alone. Japanese readers get the path
  // that begins with /ja, all others the one without a language.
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

/** What the window looks like. */
function DisplayTab() {
  const { t } = useT();
  // As in the General tab, the values come from the store and each control calls a setter. The
  // list of languages is built during the render, so its entry for the system is translated anew
  // when the language changes.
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

/** The system's language, then each other by its own name, in its own characters. */
const localeOptions = (system: string): readonly SelectOption<LocalePreference>[] => [
  { value: "system", label: system },
  ...LOCALES.filter(hasTexts).map((value) => ({
    value,
    label: <span lang={value}>{LOCALE_NAMES[value]}</span>,
    text: LOCALE_NAMES[value],
  })),
];

/** Chooses the drums that the pads under the score show first. */
function DrumPadSettings() {
  const { t } = useT();
  // Selects this one list, so other settings do not draw all the check boxes again.
  const chosen = useStore(uiSettingsStore, (state) => state.primaryDrumMidis);
  // Given a drum, returns the handler for its check box. A drum that is turned on goes to the end,
  // so the list keeps the order of choosing: with 36 and 38 chosen, turning on 39 gives 36, 38,
  // 39, and turning off 36 then leaves 38, 39. Both ways make a new array and leave the stored one
  // untouched.
  const choose = (midi: number) => (isOn: boolean) =>
    uiSettingsStore.setPrimaryDrumMidis(isOn ? [...chosen, midi] : chosen.filter((other) => other !== midi));
  // The groups follow the order of DRUM_FAMILIES. A family without drums yields false, which React
  // does not draw, so no empty legend appears.
  return DRUM_FAMILIES.map((family) => {
    const drums = CHOICES.filter((drum) => drum.family === family);
    return (
      drums.length > 0 && (
        <fieldset key={family} className="drum-choices">
          <legend>{t(`music.drumFamily.${family}`)}</legend>
          <div>
            {drums.map(({ outputMidiNumber, label }) => (
              // biome-ignore lint/a11y/noLabelWithoutControl: the check box is one
              <label key={outputMidiNumber}>
                <Checkbox checked={chosen.includes(outputMidiNumber)} onChange={choose(outputMidiNumber)} />
                {resolveDrumLabel(label, outputMidiNumber, t)}
              </label>
            ))}
          </div>
        </fieldset>
      )
    );
  });
}

/**
 * Worked out once, when the module loads. It may stand below the component that uses it, because
 * it is read during a render, after the whole module has been evaluated. The names are not fixed
 * by this: they are translated at each render.
 */
const CHOICES = drumChoices();

/** How the program sounds, and how soon. */
function AudioTab() {
  const { t } = useT();
  // The only control in this tab's own markup. The parts around it read their stores themselves,
  // so a change of latency does not draw the whole tab again.
  const bufferMode = useStore(pedalboardStore, (state) => state.audioBufferMode);
  return (
    <>
      <p className="hint">{t("dialog.settings.audioHint")}</p>
      <AudioInputSettings />
      <Setting label={t("dialog.settings.audioBuffer")} hint={t("dialog.settings.audioBufferHint")}>
        <SegmentedControl
          ariaLabel={t("dialog.settings.audioBufferA11y")}
          value={bufferMode}
          options={[
            { value: "low", label: t("dialog.settings.audioBuffer.low") },
            { value: "standard", label: t("dialog.settings.audioBuffer.standard") },
          ]}
          onChange={pedalboardStore.setAudioBufferMode}
        />
      </Setting>
      <Latency />
      <SoundDefaults />
    </>
  );
}

/** How late a sound is heard, once the audio engine runs. */
function Latency() {
  const { t, format } = useT();
  const latency = useStore(windowStore, (state) => state.latency);
  // Null when no latency of the input is known. The hook is called before the early return below,
  // so that the order of hooks stays the same once the engine starts.
  const inputLatencyMs = useInputLatencyMs();
  if (!latency) return <p className="hint">{t("dialog.settings.latencyHint")}</p>;

  const { baseLatency, outputLatency, engineLatency } = latency;
  // Takes seconds and shows milliseconds, with exactly one decimal so that the rows line up:
  // 0.0123 becomes 12.3 ms, and 0.01 becomes 10.0 ms. The decimal sign follows the language.
  const toMs = (seconds: number) =>
    `${format.number(seconds * 1000, { maximumFractionDigits: 1, minimumFractionDigits: 1 })} ms`;
  // All parts go in as seconds, so an input latency of 12 ms is passed as 0.012. An unknown one
  // must stay null: as 0 it would look like a measured value.
  const { totalSeconds, isComplete } = latencyBreakdown({
    baseSeconds: baseLatency,
    outputSeconds: outputLatency,
    engineSeconds: engineLatency,
    inputSeconds: inputLatencyMs === null ? null : inputLatencyMs / 1000,
  });
  // In the row for the total, a complete sum has nothing before it, since React does not draw
  // true. Otherwise the sign says that the sum is a lower bound: 0.0305 seconds reads ≥ 30.5 ms.
  return (
    <div className="settings-dense num">
      <Setting label={t("dialog.settings.latencyBase")}>{toMs(baseLatency)}</Setting>
      <Setting label={t("dialog.settings.latencyOutput")}>{toMs(outputLatency)}</Setting>
      <Setting label={t("dialog.settings.latencyEngine")}>{toMs(engineLatency)}</Setting>
      <Setting label={t("dialog.settings.latencyTotal")} hint={t("dialog.settings.latencyTotalHint")}>
        {isComplete || "≥ "}
        {toMs(totalSeconds)}
      </Setting>
    </div>
  );
}

/** The boards that the user has made the default of a sound. */
function SoundDefaults() {
  const { t } = useT();
  const soundDefaults = useStore(pedalboardStore, (state) => state.soundDefaults);
  // Going through SOUND_IDS gives the rows a fixed order, whichever default was set first. A sound
  // whose board is empty is listed too, as an empty array is truthy. Clearing a default changes
  // the store, and its row goes with the next render.
  const sounds = SOUND_IDS.filter((sound) => soundDefaults[sound]);
  return (
    <>
      <h3>{t("dialog.settings.soundDefaults")}</h3>
      <p className="hint">{t("dialog.settings.soundDefaultsHint")}</p>
      <div className="settings-dense">
        {sounds.map((sound) => (
          <Setting key={sound} label={t(`sound.${sound}`)}>
            <button type="button" className="btn" onClick={() => pedalboardStore.clearSoundDefault(sound)}>
              {t("dialog.settings.soundDefaultReset")}
            </button>
          </Setting>
        ))}
      </div>
      {sounds.length === 0 && <p>{t("dialog.settings.soundDefaultsEmpty")}</p>}
    </>
  );
}

/**
 * One name stands for three messages. With barFill they are dialog.settings.barFill for the label,
 * barFillHint for the hint and barFillToggle for the switch, so a new name here needs all three
 * texts.
 */
interface SwitchSettingProps {
  /** The last part of its message keys. */
  name: "autoReflow" | "restFill" | "barFill" | "systemBreaks";
  checked: boolean;
  onChange: (checked: boolean) => void;
}

/** Something that the program does or doesn't do. */
function SwitchSetting({ name, ...control }: SwitchSettingProps) {
  // Whatever is in the props besides the name is handed on to the switch as it is.
  const { t } = useT();
  return (
    <Setting label={t(`dialog.settings.${name}`)} hint={t(`dialog.settings.${name}Hint`)}>
      <ToggleSwitch label={t(`dialog.settings.${name}Toggle`)} {...control} />
    </Setting>
  );
}
