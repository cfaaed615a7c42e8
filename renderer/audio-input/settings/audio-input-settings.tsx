import { useEffect } from "react";
import { useStore } from "zustand";
import { SegmentedControl, Select, StepperInput, ToggleSwitch } from "../../controls/index.ts";
import { Setting } from "../../dialogs/frame/index.ts";
import { useT } from "../../i18n/index.ts";
import { MAX_A4_HZ, MIN_A4_HZ } from "../analysis/pitch.ts";
import { InputTrouble } from "../input-trouble.tsx";
import { useInputLatencyMs } from "../panel/use-capture.ts";
import {
  applyAudioInputChannel,
  disableAudioInput,
  enableAudioInput,
  refreshAudioInputDevices,
  reopenAudioInputIfActive,
} from "../session/audio-input-session.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { AUDIO_INPUT_CHANNELS, FRAME_MODES } from "../store/stored-settings.ts";
import { AudioCommandSettings } from "./audio-command-settings.tsx";
import { CalibrationSettings } from "./calibration-settings.tsx";

/** How the program listens to an instrument. */
export function AudioInputSettings() {
  const { t, format } = useT();
  const { isEnabled, channel, a4Hz, frameMode } = useStore(audioInputStore);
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
  useEffect(() => {
    if (isEnabled) void refreshAudioInputDevices();
  }, [isEnabled]);
  const isListed = deviceId === "" || devices.some((device) => device.deviceId === deviceId);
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
