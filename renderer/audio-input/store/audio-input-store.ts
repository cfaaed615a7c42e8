/*
 * Holds the user's audio input settings together with the live state of the one shared input, and
 * the actions that change them. Stored settings come in through hydration, which checks them;
 * later changes come through the setters, some of which clamp or sanitize first. The actions only
 * change state and never touch a stream, so whoever changes the device or channel must also have
 * the session apply it. Live playing has a small flow of its own: a request either switches it on
 * or waits for a confirmation.
 */
import { clampInputGain } from "../../audio/index.ts";
import {
  type AudioCommandAction,
  type AudioCommandTrigger,
  type AudioInputChannel,
  type AudioInputDevice,
  type AudioInputErrorKind,
  type AudioInputFields,
  type AudioInputStatus,
  createPageStore,
  type FrameMode,
  type GuitarProfile,
  type KeptInSettings,
  type PageStore,
  type RecordingGrid,
} from "../../contracts/index.ts";
import { clampA4Hz, DEFAULT_A4_HZ } from "../analysis/pitch.ts";
import {
  assignAudioCommandAction,
  DEFAULT_AUDIO_COMMAND_LAYOUT,
  DEFAULT_AUDIO_COMMAND_TRIGGER,
  sanitizeAudioCommandTrigger,
} from "../dial/layout.ts";
import { clampRecordingOffsetMs, type RecordingSpeed } from "../recording/settings.ts";
import { isLikelyBuiltInMicrophone, selectedAudioInputDevice } from "./devices.ts";
import { readAudioInputSettings } from "./stored-settings.ts";

/**
 * The setters fall into three groups: what the user chooses, what the open input reports about
 * itself, and playing live.
 */
interface AudioInputActions extends KeptInSettings {
  setEnabled(on: boolean): void;
  /** Empty for the system's default. An open input goes on with the old one: see `reopenAudioInputIfActive`. */
  setDeviceId(id: string): void;
  /** Heard with the next stream: see `applyAudioInputChannel`. */
  setChannel(channel: AudioInputChannel): void;
  setFrameMode(mode: FrameMode): void;
  setA4Hz(hz: number): void;
  setGain(gain: number): void;
  /** Replaces the guitar of the same id, and makes this one the chosen one. */
  saveGuitar(guitar: GuitarProfile): void;
  removeGuitar(id: string): void;
  /** Null chooses by the number of strings. */
  setActiveGuitarId(id: string | null): void;
  setCommandsEnabled(on: boolean): void;
  setCommandTrigger(trigger: AudioCommandTrigger): void;
  setCommandAction(string: number, action: AudioCommandAction | null): void;
  resetCommands(): void;
  setRecordingGrid(grid: RecordingGrid): void;
  setRecordingSpeed(speed: RecordingSpeed): void;
  setRecordingOffsetMs(milliseconds: number): void;

  // What the open input reports
  setDevices(devices: readonly AudioInputDevice[]): void;
  setStatus(status: Exclude<AudioInputStatus, "error">): void;
  setError(error: AudioInputErrorKind): void;
  setInputLevel(level: number): void;

  // Playing through the pedalboard
  setLiveOn(on: boolean): void;
  /** Asks first where the microphone would hear the loudspeakers. */
  requestLiveOn(): void;
  confirmLive(): void;
  cancelLiveConfirm(): void;
}

/**
 * Serves as the initial state. Input, commands and live playing all start switched off, and the
 * empty device id means the system's default.
 */
const defaults: AudioInputFields = {
  isEnabled: false,
  deviceId: "",
  channel: "mono",
  a4Hz: DEFAULT_A4_HZ,
  gain: 1,
  frameMode: "standard",
  guitars: [],
  activeGuitarId: null,
  isCommandsEnabled: false,
  commandTrigger: DEFAULT_AUDIO_COMMAND_TRIGGER,
  commandLayout: DEFAULT_AUDIO_COMMAND_LAYOUT,
  recordingGrid: "sixteenth",
  recordingSpeed: 1,
  recordingOffsetMs: 0,
  devices: [],
  status: "closed",
  error: null,
  inputLevel: 0,
  isLiveOn: false,
  isLiveConfirmPending: false,
};

/** How the user listens to an instrument, and the state of the one input that everything shares. */
export const audioInputStore: PageStore<AudioInputFields, AudioInputActions> = createPageStore(
  defaults,
  ({ getState, setState }) => ({
    // Merges only the fields that were read as usable; the others keep their present values. The
    // present guitars are passed along so that a stored choice can be checked when no guitars were
    // stored with it.
    hydrateFromSettings: (values) => setState(({ guitars }) => readAudioInputSettings(values, guitars)),
    setEnabled: (isEnabled) => setState({ isEnabled }),
    setDeviceId: (deviceId) => setState({ deviceId }),
    setChannel: (channel) => setState({ channel }),
    setFrameMode: (frameMode) => setState({ frameMode }),
    setA4Hz: (hz) => setState({ a4Hz: clampA4Hz(hz) }),
    setGain: (gain) => setState({ gain: clampInputGain(gain) }),
    // The saved guitar moves to the end: saving A again in [A, B] gives [B, A]. Order matters,
    // since `profileForTrack` takes the first fitting guitar when the chosen one doesn't fit.
    saveGuitar: (guitar) =>
      setState(({ guitars }) => ({
        guitars: [...guitars.filter(({ id }) => id !== guitar.id), guitar],
        activeGuitarId: guitar.id,
      })),
    // Clears the choice in the same update when the chosen guitar goes, so that no id is left
    // without its guitar.
    removeGuitar: (id) =>
      setState(({ guitars, activeGuitarId }) => ({
        guitars: guitars.filter((guitar) => guitar.id !== id),
        activeGuitarId: activeGuitarId === id ? null : activeGuitarId,
      })),
    setActiveGuitarId: (activeGuitarId) => setState({ activeGuitarId }),
    setCommandsEnabled: (isCommandsEnabled) => setState({ isCommandsEnabled }),
    // A trigger that can't be sanitized is ignored, and the previous one stays.
    setCommandTrigger: (trigger) => {
      const commandTrigger = sanitizeAudioCommandTrigger(trigger);
      if (commandTrigger) setState({ commandTrigger });
    },
    setCommandAction: (string, action) =>
      setState(({ commandLayout }) => ({
        commandLayout: assignAudioCommandAction(commandLayout, string, action),
      })),
    resetCommands: () =>
      setState({
        commandTrigger: DEFAULT_AUDIO_COMMAND_TRIGGER,
        commandLayout: DEFAULT_AUDIO_COMMAND_LAYOUT,
      }),
    setRecordingGrid: (recordingGrid) => setState({ recordingGrid }),
    setRecordingSpeed: (recordingSpeed) => setState({ recordingSpeed }),
    setRecordingOffsetMs: (milliseconds) =>
      setState({ recordingOffsetMs: clampRecordingOffsetMs(milliseconds) }),

    setDevices: (devices) => setState({ devices }),
    // Clears the error along with the change, so an old one doesn't outlast the state it belonged
    // to. The "error" status is left to `setError`, which sets both fields together.
    setStatus: (status) => setState({ status, error: null }),
    setError: (error) => setState({ status: "error", error }),
    setInputLevel: (inputLevel) => setState({ inputLevel }),

    // Switching off also withdraws a question that is still open. Switching on this way asks
    // nothing.
    setLiveOn: (isLiveOn) => setState(isLiveOn ? { isLiveOn } : { isLiveOn, isLiveConfirmPending: false }),
    requestLiveOn: () => {
      // With the empty id this finds the device listed as "default", or else the first. A label
      // such as "MacBook Pro Microphone" only raises the question, and live stays as it was until
      // `confirmLive`. Any other label, or no device found, switches live on at once.
      const { devices, deviceId } = getState();
      const device = selectedAudioInputDevice(devices, deviceId);
      if (device && isLikelyBuiltInMicrophone(device.label)) setState({ isLiveConfirmPending: true });
      else setState({ isLiveOn: true });
    },
    confirmLive: () => setState({ isLiveOn: true, isLiveConfirmPending: false }),
    cancelLiveConfirm: () => setState({ isLiveConfirmPending: false }),
  }),
);
