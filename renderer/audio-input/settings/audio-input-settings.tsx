/*
 * Draws the settings for listening to an instrument, taking each choice shown from the shared
 * store and holding no local state. A change goes one of three ways: the tuner's pitch and frame
 * mode and the chosen guitar are written to the store alone; channel and device are stored first
 * and then applied through the session; switching on and off is left to the session functions. The
 * store's next value then brings the controls up to date. The device list is refreshed when input
 * is enabled, or by hand with the button.
 */
import { useEffect } from "react";
import { useStore } from "zustand";
import { SegmentedControl, Select, Setting, StepperInput, ToggleSwitch } from "../../controls/index.ts";
import { openDialog, useT } from "../../state/index.ts";
import { MAX_A4_HZ, MIN_A4_HZ } from "../analysis/pitch.ts";
import { AUDIO_INPUT_CHANNELS, audioInputStore, FRAME_MODES } from "../audio-input-store.ts";
import { type GuitarProfile, stringCountOf } from "../guitars.ts";
import { InputTrouble, useInputLatencyMs } from "../input-section.tsx";
import {
  applyAudioInputChannel,
  disableAudioInput,
  enableAudioInput,
  refreshAudioInputDevices,
  reopenAudioInputIfActive,
} from "../session.ts";
import { AudioCommandSettings } from "./audio-command-settings.tsx";

/** How the program listens to an instrument. */
export function AudioInputSettings() {
  const { t, format } = useT();
  // Without a selector this renders anew at each change of the store, also for fields that aren't
  // read here.
  const { isEnabled, channel, a4Hz, frameMode } = useStore(audioInputStore);
  // Null means there is no latency to show, and the whole row goes. Otherwise it has exactly one
  // decimal: 12.34 becomes 12.3 in English notation.
  const latencyMs = useInputLatencyMs();
  return (
    <>
      <h3>{t("dialog.settings.audioInput")}</h3>
      <Setting label={t("dialog.settings.audioInputEnable")} hint={t("dialog.settings.audioInputHint")}>
        <ToggleSwitch
          label={t("dialog.settings.audioInputEnableA11y")}
          checked={isEnabled}
          onChange={(isOn) => void (isOn ? enableAudioInput() : disableAudioInput())}
        />
      </Setting>
      <InputTrouble />
      <DeviceSetting />
      {latencyMs !== null && (
        <Setting label={t("dialog.settings.audioInputLatency")}>
          <span className="num">
            {format.number(latencyMs, { minimumFractionDigits: 1, maximumFractionDigits: 1 })} ms
          </span>
        </Setting>
      )}
      <Setting label={t("dialog.settings.audioInputChannel")}>
        <SegmentedControl
          ariaLabel={t("dialog.settings.audioInputChannelA11y")}
          value={channel}
          options={AUDIO_INPUT_CHANNELS.map((value) => ({
            value,
            label: t(`dialog.settings.audioInputChannel.${value}`),
          }))}
          onChange={(value) => {
            // The store keeps the choice for later streams; the session call after it brings the
            // same value to the input that is open now.
            audioInputStore.setChannel(value);
            applyAudioInputChannel(value);
          }}
        />
      </Setting>
      <Setting label={t("dialog.settings.tunerA4")}>
        <StepperInput
          ariaLabel={t("dialog.settings.tunerA4A11y")}
          value={a4Hz}
          min={MIN_A4_HZ}
          max={MAX_A4_HZ}
          onCommit={audioInputStore.setA4Hz}
        />
        {t("dialog.settings.tunerA4Unit")}
      </Setting>
      <Setting
        label={t("dialog.settings.tunerFrame")}
        below={<p className="hint">{t("dialog.settings.tunerFrameHint")}</p>}
      >
        <SegmentedControl
          ariaLabel={t("dialog.settings.tunerFrameA11y")}
          value={frameMode}
          options={FRAME_MODES.map((value) => ({ value, label: t(`dialog.settings.tunerFrame.${value}`) }))}
          onChange={audioInputStore.setFrameMode}
        />
      </Setting>
      <CalibrationSettings />
      <AudioCommandSettings />
    </>
  );
}

/** What was chosen stays in the list, also when it is unplugged. */
function DeviceSetting() {
  const { t } = useT();
  const { isEnabled, deviceId, devices } = useStore(audioInputStore);
  // Runs when the setting first appears with input enabled, and again each time input is switched
  // on. While input is off, nothing asks for devices.
  useEffect(() => {
    if (isEnabled) void refreshAudioInputDevices();
  }, [isEnabled]);
  // The empty id stands for the system's default, which has its own entry, so it counts as listed
  // even when there are no devices.
  const isListed = deviceId === "" || devices.some((device) => device.deviceId === deviceId);
  // An empty device label falls back to a numbered name, counted from 1: the device at index 0 is
  // number 1. A chosen id that isn't listed gets a last entry with the bare id as its label, so
  // the selection still has an option to match. With "abc" chosen and no devices, the list is the
  // default and "abc".
  const options = [
    { value: "", label: t("dialog.settings.audioInputDeviceDefault") },
    ...devices.map((device, index) => ({
      value: device.deviceId,
      label: device.label || t("dialog.settings.audioInputDeviceUnnamed", { index: index + 1 }),
    })),
    ...(isListed ? [] : [{ value: deviceId, label: deviceId }]),
  ];
  return (
    <Setting
      label={t("dialog.settings.audioInputDevice")}
      below={
        <div className="input-choice">
          <Select
            ariaLabel={t("dialog.settings.audioInputDeviceA11y")}
            value={deviceId}
            options={options}
            disabled={!isEnabled}
            onChange={(id) => {
              // The id must be stored before the input is reopened: the second call is given no
              // id, so it can't be told the new one directly.
              audioInputStore.setDeviceId(id);
              reopenAudioInputIfActive();
            }}
          />
          <button type="button" className="btn" disabled={!isEnabled} onClick={refreshAudioInputDevices}>
            {t("dialog.settings.audioInputRefresh")}
          </button>
        </div>
      }
    />
  );
}

/** The guitars that were measured, and which one is played. */
function CalibrationSettings() {
  const { t } = useT();
  const { guitars, activeGuitarId } = useStore(audioInputStore);
  // The null entry comes first and stands for the automatic choice, so the list has an option even
  // before a guitar was measured.
  const options = [
    { value: null, label: t("dialog.settings.calibrationAuto") },
    ...guitars.map((guitar) => ({
      value: guitar.id,
      label: t("dialog.settings.calibrationOption", { name: guitar.name, count: stringCountOf(guitar) }),
    })),
  ];
  return (
    <>
      <h3>{t("dialog.settings.calibration")}</h3>
      <p className="hint">{t("dialog.settings.calibrationHint")}</p>
      <Setting
        label={t("dialog.settings.calibrationProfile")}
        hint={guitars.length === 0 && t("dialog.settings.calibrationNone")}
        below={
          <>
            <div className="input-choice">
              <Select<string | null>
                ariaLabel={t("dialog.settings.calibrationProfileA11y")}
                value={activeGuitarId}
                options={options}
                disabled={guitars.length === 0}
                onChange={audioInputStore.setActiveGuitarId}
              />
              <button
                type="button"
                className="btn"
                onClick={() => openDialog("calibration", { origin: "settings" })}
              >
                {t("dialog.settings.calibrationStart")}
              </button>
            </div>
            {guitars.length > 0 && <Guitars guitars={guitars} />}
          </>
        }
      />
    </>
  );
}

/**
 * Lists the guitars in the order given, each with the number of strings whose source is "measured"
 * beside the total: four measured out of six gives 4 and 6. Delete removes a guitar from the store
 * at once, without asking. The caller draws this only when there is at least one guitar.
 */
function Guitars({ guitars }: { guitars: readonly GuitarProfile[] }) {
  const { t, format } = useT();
  return (
    <ul className="guitars" aria-label={t("dialog.settings.calibrationList")}>
      {guitars.map(({ id, name, strings, measuredAt }) => (
        <li key={id}>
          <b>{name}</b>
          <small className="num">
            {t("dialog.settings.calibrationMeta", {
              measured: strings.filter(({ source }) => source === "measured").length,
              total: strings.length,
              date: format.date(new Date(measuredAt), { year: "numeric", month: "short", day: "numeric" }),
            })}
          </small>
          <button
            type="button"
            className="btn-quiet"
            aria-label={t("dialog.settings.calibrationDeleteA11y", { name })}
            onClick={() => audioInputStore.removeGuitar(id)}
          >
            {t("common.delete")}
          </button>
        </li>
      ))}
    </ul>
  );
}
