/*
 * Draws the foldable audio input section and exports smaller pieces for other views: the trouble
 * message, the switched-off notice, the latency hook and the track at the cursor. The components
 * hold no state of their own. They read audioInputStore, and what the user does goes back through
 * the session functions or the store's own setters, which makes the views render again. The track
 * at the cursor comes from the score store instead, and is shown as part of the signal path under
 * the live switch.
 */
import type { TrackModel } from "@quavrelle/model";
import type { CSSProperties } from "react";
import { useStore } from "zustand";
import { IconChevronDown, IconChevronRight, RotaryKnob, ToggleSwitch } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import { clampInputGain, formatTrimDb, LEVEL_METER_SCALE, MAX_INPUT_GAIN } from "../sound/index.ts";
import { openDialog, trackColor, trackLabel, uiSettingsStore, useT } from "../state/index.ts";
import { audioInputStore } from "./audio-input-store.ts";
import { audioInputLatencyMs, disableAudioInput, enableAudioInput } from "./session.ts";

/** The instrument that is plugged in: how loud it is, and whether it is heard through the pedalboard. */
export function AudioInputSection() {
  const { t } = useT();
  // Folding is a UI setting and lives apart from `isEnabled`, so closing the section leaves the
  // instrument running. The header shows a meter just while the section is folded, because the
  // open body brings its own.
  const isOpen = useStore(uiSettingsStore, (state) => state.isAudioInputOpen);
  const isEnabled = useStore(audioInputStore, (state) => state.isEnabled);
  const title = t("audio.input.title");
  const Chevron = isOpen ? IconChevronDown : IconChevronRight;
  return (
    <section className="audio-section input-section" aria-label={title}>
      <header>
        <button type="button" aria-expanded={isOpen} onClick={uiSettingsStore.toggleAudioInput}>
          <Chevron size={12} />
          <span>{title}</span>
        </button>
        {isEnabled && !isOpen && <InputMeter />}
        <ToggleSwitch
          label={t("dialog.settings.audioInputEnableA11y")}
          checked={isEnabled}
          onChange={(isOn) => void (isOn ? enableAudioInput() : disableAudioInput())}
        />
      </header>
      {isOpen && (isEnabled ? <Input /> : <p className="hint">{t("audio.input.offHint")}</p>)}
    </section>
  );
}

function Input() {
  const { t } = useT();
  // The knob's lower end is whatever clampInputGain makes of 0, so the knob and the clamp share
  // one floor.
  const gain = useStore(audioInputStore, (state) => state.gain);
  return (
    <div>
      <DeviceButton />
      <InputTrouble />
      <div className="input-trim">
        <RotaryKnob
          size={30}
          curve="log"
          value={gain}
          min={clampInputGain(0)}
          max={MAX_INPUT_GAIN}
          ariaLabel={t("audio.inputTrim.a11y")}
          valueText={formatTrimDb(gain)}
          onChange={audioInputStore.setGain}
        />
        <div>
          <span>{t("audio.inputTrim.caption")}</span>
          <span className="num">{formatTrimDb(gain)}</span>
          <InputMeter />
        </div>
      </div>
      <LiveSwitch />
    </div>
  );
}

/** The device that is heard; leads to the settings. */
function DeviceButton() {
  const { t } = useT();
  const { status, deviceId, devices, channel } = useStore(audioInputStore);
  // A stored id may belong to a device that is no longer listed; `chosen` is then undefined and
  // the default caption stands in. The `||` below also catches a listed device with a blank label,
  // which browsers report until microphone permission is given.
  const chosen = devices.find((device) => deviceId !== "" && device.deviceId === deviceId);
  const names = {
    device: chosen?.label || t("dialog.settings.audioInputDeviceDefault"),
    channel: t(`dialog.settings.audioInputChannel.${channel}`),
  };
  // Any status other than "error" and "open" leaves the lamp unlit.
  const lamp = status === "error" ? "is-fault" : status === "open" ? "is-on" : "";
  return (
    <button
      type="button"
      className="input-device"
      aria-label={t("audio.input.openSettings", names)}
      onClick={() => openDialog("settings", { tab: "audio" })}
    >
      <i className={`lamp ${lamp}`} />
      <span>{t("audio.input.deviceLine", names)}</span>
      <IconChevronRight size={10} />
    </button>
  );
}

function InputMeter() {
  const { t } = useT();
  // Rounding inside the selector keeps rendering down: two levels that both come to 42 give the
  // same number, so the meter isn't drawn again. The cap keeps a loud input within
  // `aria-valuemax`; 42 reaches the style as 0.42.
  const percent = useStore(audioInputStore, ({ inputLevel }) =>
    Math.min(100, Math.round(inputLevel * LEVEL_METER_SCALE)),
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: the browser draws its own meter its own way
    <span
      className="meter"
      role="meter"
      aria-label={t("audio.inputMeter.a11y")}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      style={{ "--level": percent / 100 } as CSSProperties}
    />
  );
}

/** Lets the instrument be heard, and says which way it goes. */
function LiveSwitch() {
  // The whole translator is kept, not just `t`, because trackLabel takes it as an argument.
  const translator = useT();
  const { t } = translator;
  const isLiveOn = useStore(audioInputStore, (state) => state.isLiveOn);
  // An error locks the switch in both directions. Without one, switching on is a request to the
  // store, while switching off sets the state directly.
  const hasError = useStore(audioInputStore, (state) => state.error !== null);
  const focused = useFocusedTrack();
  return (
    <div className={isLiveOn ? "input-live is-on" : "input-live"}>
      <span>{t("pedal.live.label")}</span>
      <ToggleSwitch
        label={t("pedal.live.a11y")}
        checked={isLiveOn}
        disabled={hasError}
        onChange={(isOn) => (isOn ? audioInputStore.requestLiveOn() : audioInputStore.setLiveOn(false))}
      />
      {focused && (
        <small>
          {t("pedal.live.pathInput")} → <TrackSwatch {...focused} />
          {t("pedal.live.pathBoard", { track: trackLabel(translator, focused.track, focused.index) })} →{" "}
          {t("pedal.live.pathOutput")}
        </small>
      )}
    </div>
  );
}

/** How late the open device is, by its own account; null when none is open, or when it doesn't say. */
export const useInputLatencyMs = (): number | null =>
  useStore(audioInputStore, ({ status }) => (status === "open" ? audioInputLatencyMs() : null));

/** Why the instrument can't be heard; nothing while it can, or while audio input is off. */
export function InputTrouble() {
  const { t } = useT();
  // The error is hidden while input is off, even if the store still holds one.
  const error = useStore(audioInputStore, (state) => (state.isEnabled ? state.error : null));
  return (
    error && (
      <p className="input-trouble" role="alert">
        {t(`dialog.settings.audioInputError.${error}`)}
      </p>
    )
  );
}

/** Stands where an instrument would be heard, while audio input is off. */
export function InputOff({ dialog = "tuner", hint }: { dialog?: "tuner" | "calibration"; hint?: string }) {
  // `dialog` becomes part of the translation keys, so a further dialog needs its own `inputOff`
  // and `enableInput` texts.
  const { t } = useT();
  return (
    <div className="input-off">
      <p>{t(`dialog.${dialog}.inputOff`)}</p>
      {hint && <p className="hint">{hint}</p>}
      <button type="button" className="btn-primary" onClick={enableAudioInput}>
        {t(`dialog.${dialog}.enableInput`)}
      </button>
    </div>
  );
}

export interface FocusedTrack {
  /**
   * Counts from 0, as an index into the model's tracks.
   */
  readonly index: number;
  readonly track: TrackModel;
}

/** The track at the cursor. */
export function useFocusedTrack(): FocusedTrack | null {
  // Two subscriptions rather than one that returns a pair: a selector that built a new object
  // would look changed at each check. The result is still a new object on each render, so depend
  // on its fields, not on its identity. It is null when the index points at no track.
  const index = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  const track = useStore(scoreStore, (state) => state.model.tracks[index]);
  return track ? { index, track } : null;
}

/** The track's name behind its colour. */
export const TrackName = (focused: FocusedTrack) => (
  <>
    <TrackSwatch {...focused} />
    {trackLabel(useT(), focused.track, focused.index)}
  </>
);

const TrackSwatch = ({ index, track }: FocusedTrack) => (
  <i className="track-swatch" style={{ "--track": trackColor(index, track.color) } as CSSProperties} />
);
