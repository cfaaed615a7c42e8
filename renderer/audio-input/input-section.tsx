import type { Translator } from "@quavrelle/i18n";
import { isStringsTrack, midiNoteName, type TrackModel } from "@quavrelle/model";
import { type CSSProperties, useMemo } from "react";
import { useStore } from "zustand";
import { IconChevronDown, IconChevronRight, RotaryKnob, ToggleSwitch } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import { clampInputGain, formatTrimDb, LEVEL_METER_SCALE, MAX_INPUT_GAIN } from "../sound/index.ts";
import { openDialog, trackColor, trackLabel, uiSettingsStore, useT } from "../state/index.ts";
import {
  type AudioCommandTrigger,
  type AudioInputErrorKind,
  audioInputStore,
  type CaptureFields,
} from "./audio-input-store.ts";
import {
  audioCommandTriggerLabel,
  audioCommandTriggerReport,
  audioDialStore,
  executedCommandLabel,
  isAudioDialAccepting,
} from "./dial/dial.ts";
import { captureStore } from "./input-stores.ts";
import { audioInputLatencyMs, disableAudioInput, enableAudioInput } from "./session.ts";

interface CaptureState extends CaptureFields {
  /** Why the instrument can't be heard. */
  readonly inputError: AudioInputErrorKind | null;
}

/** The audio commands as note input shows them. */
interface CommandsState {
  readonly isEnabled: boolean;
  readonly trigger: AudioCommandTrigger;
  readonly isDialOpen: boolean;
}

interface CaptureStatusView {
  readonly text: string;
  readonly isRejected: boolean;
  /** The text, and what was heard last. */
  readonly detail: string;
}

/** What note input has to say; null while it is off. */
export function captureStatusView(
  translator: Translator,
  capture: CaptureState,
  track: TrackModel | undefined,
  commands: CommandsState,
): CaptureStatusView | null {
  const { t } = translator;
  const { isOn, isListening, rejection, inputError } = capture;
  if (!isOn) return null;
  const recent = recentText(translator, capture);
  const rejected = (text: string) => ({
    text,
    isRejected: true,
    detail: recent ? `${text}\n${recent}` : text,
  });
  const accepted = (text: string) => ({ text, isRejected: false, detail: text });

  if (rejection) return rejected(t(`panel.capture.reject.${rejection}`));
  if (inputError) return rejected(t(`dialog.settings.audioInputError.${inputError}`));
  const hasCommands = commands.isEnabled && track !== undefined && isStringsTrack(track);
  if (hasCommands && commands.isDialOpen) return accepted(t("panel.capture.dialOpen"));
  const trigger = audioCommandTriggerLabel(translator, commands.trigger);
  const { pitch, issues } = hasCommands
    ? audioCommandTriggerReport(commands.trigger, track)
    : { pitch: null, issues: [] };
  for (const issue of issues) {
    if (issue.kind === "unavailable") return rejected(t("panel.capture.commandsUnavailable", { trigger }));
    if (issue.kind === "openString")
      return rejected(
        t("panel.capture.commandsBlocked", { trigger, note: midiNoteName(pitch!), string: issue.string }),
      );
  }
  if (recent) return accepted(recent);
  if (!isListening) return accepted(t("panel.capture.toggle"));
  return accepted(
    hasCommands ? t("panel.capture.listeningWithDial", { trigger }) : t("panel.capture.listening"),
  );
}

function recentText(translator: Translator, { lastNote, lastCommand }: CaptureFields): string | null {
  const { t } = translator;
  if (lastNote) {
    const { midi, string, fret } = lastNote;
    return t("panel.capture.lastNote", { note: midiNoteName(midi), string, fret });
  }
  return (
    lastCommand && t("panel.capture.command", { name: executedCommandLabel(translator, lastCommand.item) })
  );
}

export interface FocusedTrack {
  readonly index: number;
  readonly track: TrackModel;
}

/** The track at the cursor. */
export function useFocusedTrack(): FocusedTrack | null {
  const index = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  const track = useStore(scoreStore, (state) => state.model.tracks[index]);
  return track ? { index, track } : null;
}

const TrackSwatch = ({ index, track }: FocusedTrack) => (
  <i className="track-swatch" style={{ background: trackColor(index, track.color) }} />
);

/** The track's name behind its colour. */
export const TrackName = (focused: FocusedTrack) => (
  <>
    <TrackSwatch {...focused} />
    {trackLabel(useT(), focused.track, focused.index)}
  </>
);

/** Why the instrument can't be heard; nothing while it can, or while audio input is off. */
export function InputTrouble() {
  const { t } = useT();
  const error = useStore(audioInputStore, (state) => (state.isEnabled ? state.error : null));
  return (
    error && (
      <p className="input-trouble" role="alert">
        {t(`dialog.settings.audioInputError.${error}`)}
      </p>
    )
  );
}

/** The instrument that is plugged in: how loud it is, and whether it is heard through the pedalboard. */
export function AudioInputSection() {
  const { t } = useT();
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
  const chosen = devices.find((device) => deviceId !== "" && device.deviceId === deviceId);
  const names = {
    device: chosen?.label || t("dialog.settings.audioInputDeviceDefault"),
    channel: t(`dialog.settings.audioInputChannel.${channel}`),
  };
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
      <span aria-hidden="true">›</span>
    </button>
  );
}

function InputMeter() {
  const { t } = useT();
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
  const translator = useT();
  const { t } = translator;
  const isLiveOn = useStore(audioInputStore, (state) => state.isLiveOn);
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

/** Entering notes by playing, as its switch shows it. */
export function useNoteCapture() {
  const isInputEnabled = useStore(audioInputStore, (state) => state.isEnabled);
  const isOn = useStore(captureStore, (state) => state.isOn);
  const rejection = useStore(captureStore, (state) => state.rejection);
  return useMemo(
    () => ({ isInputEnabled, isOn, rejection, onToggle: captureStore.toggle }),
    [isInputEnabled, isOn, rejection],
  );
}

/** How late the open device is, by its own account; null when none is open, or when it doesn't say. */
export const useInputLatencyMs = (): number | null =>
  useStore(audioInputStore, ({ status }) => (status === "open" ? audioInputLatencyMs() : null));

/** What note input has to say; null while it is off. */
export function useCaptureStatus() {
  const translator = useT();
  const capture = useStore(captureStore);
  const inputError = useStore(audioInputStore, (state) => state.error);
  const isEnabled = useStore(audioInputStore, (state) => state.isCommandsEnabled);
  const trigger = useStore(audioInputStore, (state) => state.commandTrigger);
  const isDialOpen = useStore(audioDialStore, ({ dial }) => isAudioDialAccepting(dial));
  const track = useFocusedTrack()?.track;
  return captureStatusView(translator, { ...capture, inputError }, track, { isEnabled, trigger, isDialOpen });
}

/** Stands where an instrument would be heard, while audio input is off. */
export function InputOff({ hint }: { hint?: string }) {
  const { t } = useT();
  return (
    <div className="input-off">
      <p>{t("dialog.tuner.inputOff")}</p>
      {hint && <p className="hint">{hint}</p>}
      <button type="button" className="btn-primary" onClick={enableAudioInput}>
        {t("dialog.tuner.enableInput")}
      </button>
    </div>
  );
}
