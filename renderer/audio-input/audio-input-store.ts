import { clamp, compact } from "@quavrelle/model";
import { type AudioInputChannel, clampInputGain } from "../sound/index.ts";
import { createPageStore, type KeptInSettings, type PageStore, type SettingsKeys } from "../state/index.ts";
import { clampA4Hz, DEFAULT_A4_HZ } from "./analysis/pitch.ts";
import {
  type AudioCommandAction,
  type AudioCommandLayout,
  type AudioCommandTrigger,
  assignAudioCommandAction,
  DEFAULT_AUDIO_COMMAND_LAYOUT,
  DEFAULT_AUDIO_COMMAND_TRIGGER,
  sanitizeAudioCommandLayout,
  sanitizeAudioCommandTrigger,
} from "./dial/layout.ts";
import { type GuitarProfile, sanitizeGuitarProfiles } from "./guitars.ts";

/** How the user listens to an instrument: the settings first, then what the open input reports. */
interface AudioInputFields {
  readonly isEnabled: boolean;
  readonly deviceId: string;
  readonly channel: AudioInputChannel;
  /** 415 to 466. */
  readonly a4Hz: number;
  /** 0.25 to 16. */
  readonly gain: number;
  readonly frameMode: FrameMode;
  readonly guitars: readonly GuitarProfile[];
  readonly activeGuitarId: string | null;
  readonly isCommandsEnabled: boolean;
  readonly commandTrigger: AudioCommandTrigger;
  readonly commandLayout: AudioCommandLayout;
  readonly recordingGrid: RecordingGrid;
  /** Of the song's tempo. */
  readonly recordingSpeed: RecordingSpeed;
  /** −200 to 200. */
  readonly recordingOffsetMs: number;

  readonly devices: readonly AudioInputDevice[];
  readonly status: AudioInputStatus;
  /** Set only while `status` is "error". */
  readonly error: AudioInputErrorKind | null;
  readonly inputLevel: number;
  readonly isLiveOn: boolean;
  /** The warning about feedback waits for an answer. */
  readonly isLiveConfirmPending: boolean;
}

export type FrameMode = "standard" | "low";
type AudioInputStatus = "closed" | "opening" | "open" | "error";
export type AudioInputErrorKind = "denied" | "not-found" | "in-use" | "timeout" | "unknown";
export type RecordingGrid = "quarter" | "eighth" | "sixteenth";
type RecordingSpeed = 0.5 | 0.75 | 1;

/** A listed input device; the empty id stands for the system's default. */
interface AudioInputDevice {
  readonly deviceId: string;
  readonly label: string;
}

export const AUDIO_INPUT_CHANNELS: readonly AudioInputChannel[] = ["mono", "left", "right"];
export const FRAME_MODES: readonly FrameMode[] = ["standard", "low"];
export const RECORDING_GRIDS: readonly RecordingGrid[] = ["quarter", "eighth", "sixteenth"];
export const RECORDING_SPEEDS: readonly RecordingSpeed[] = [0.5, 0.75, 1];
export const MAX_RECORDING_OFFSET_MS = 200;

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

/** The user's input settings, and the state of the one input that everything shares. */
export const audioInputStore: PageStore<AudioInputFields, AudioInputActions> = createPageStore(
  defaults,
  ({ getState, setState }) => ({
    hydrateFromSettings: (values) => setState(({ guitars }) => readAudioInputSettings(values, guitars)),
    setEnabled: (isEnabled) => setState({ isEnabled }),
    setDeviceId: (deviceId) => setState(exchangeDevice({ deviceId })),
    setChannel: (channel) => setState({ channel }),
    setFrameMode: (frameMode) => setState({ frameMode }),
    setA4Hz: (hz) => setState({ a4Hz: clampA4Hz(hz) }),
    setGain: (gain) => setState({ gain: clampInputGain(gain) }),
    saveGuitar: (guitar) =>
      setState(({ guitars }) => ({
        guitars: [...guitars.filter(({ id }) => id !== guitar.id), guitar],
        activeGuitarId: guitar.id,
      })),
    removeGuitar: (id) =>
      setState(({ guitars, activeGuitarId }) => ({
        guitars: guitars.filter((guitar) => guitar.id !== id),
        activeGuitarId: activeGuitarId === id ? null : activeGuitarId,
      })),
    setActiveGuitarId: (activeGuitarId) => setState({ activeGuitarId }),
    setCommandsEnabled: (isCommandsEnabled) => setState({ isCommandsEnabled }),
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

    setDevices: (devices) => setState(exchangeDevice({ devices })),
    setStatus: (status) => setState({ status, error: null }),
    setError: (error) => setState({ status: "error", error }),
    setInputLevel: (inputLevel) => setState({ inputLevel }),

    setLiveOn: (isLiveOn) => setState(isLiveOn ? { isLiveOn } : { isLiveOn, isLiveConfirmPending: false }),
    requestLiveOn: () =>
      setState(
        isLikelyBuiltInMicrophone(selectedDeviceName(getState()))
          ? { isLiveConfirmPending: true }
          : { isLiveOn: true },
      ),
    confirmLive: () => setState({ isLiveOn: true, isLiveConfirmPending: false }),
    cancelLiveConfirm: () => setState({ isLiveConfirmPending: false }),
  }),
);

/** What of it outlives the window. */
export const audioInputKeys: SettingsKeys<AudioInputFields> = {
  isEnabled: "audioInput.enabled",
  deviceId: "audioInput.deviceId",
  channel: "audioInput.channel",
  a4Hz: "audioInput.a4Hz",
  gain: "audioInput.gain",
  frameMode: "audioInput.frameMode",
  guitars: "audioInput.guitars",
  activeGuitarId: "audioInput.activeGuitarId",
  isCommandsEnabled: "audioInput.commandsEnabled",
  commandTrigger: "audioInput.commandTrigger",
  commandLayout: "audioInput.commandLayout",
  recordingGrid: "audioInput.recordingGrid",
  recordingSpeed: "audioInput.recordingSpeed",
  recordingOffsetMs: "audioInput.recordingOffsetMs",
};

/** The fields whose stored values are usable. The chosen guitar must be a known one. */
function readAudioInputSettings(
  stored: Readonly<Record<string, unknown>>,
  knownGuitars: readonly GuitarProfile[],
): Partial<AudioInputFields> {
  const read = (key: string) => stored[`audioInput.${key}`];
  const guitars = read("guitars") === undefined ? undefined : sanitizeGuitarProfiles(read("guitars"));
  const activeId = text(read("activeGuitarId"));
  const isKnown = (guitars ?? knownGuitars).some(({ id }) => id === activeId);
  return {
    ...compact<Partial<AudioInputFields>>({
      isEnabled: flag(read("enabled")),
      deviceId: text(read("deviceId")),
      channel: AUDIO_INPUT_CHANNELS.find((channel) => channel === read("channel")),
      a4Hz: number(read("a4Hz"), clampA4Hz),
      gain: number(read("gain"), clampInputGain),
      frameMode: FRAME_MODES.find((mode) => mode === read("frameMode")),
      guitars,
      isCommandsEnabled: flag(read("commandsEnabled")),
      commandTrigger: sanitizeAudioCommandTrigger(read("commandTrigger")) ?? undefined,
      commandLayout: sanitizeAudioCommandLayout(read("commandLayout")) ?? undefined,
      recordingGrid: RECORDING_GRIDS.find((grid) => grid === read("recordingGrid")),
      recordingSpeed: RECORDING_SPEEDS.find((speed) => speed === read("recordingSpeed")),
      recordingOffsetMs: number(read("recordingOffsetMs"), clampRecordingOffsetMs),
    }),
    ...(activeId && { activeGuitarId: isKnown ? activeId : null }),
  };
}

const flag = (value: unknown) => (typeof value === "boolean" ? value : undefined);
const text = (value: unknown) => (typeof value === "string" ? value : undefined);
const number = (value: unknown, usable: (value: number) => number) =>
  typeof value === "number" ? usable(value) : undefined;

const clampRecordingOffsetMs = (value: number): number =>
  Number.isFinite(value)
    ? Math.round(clamp(value, -MAX_RECORDING_OFFSET_MS, MAX_RECORDING_OFFSET_MS)) || 0
    : 0;

type ChoiceOfDevice = Pick<AudioInputFields, "devices" | "deviceId">;

/**
 * Takes over what says which device is heard. Where that becomes another one, live input stays on only if it could be
 * switched on without a question.
 */
const exchangeDevice =
  (change: Partial<ChoiceOfDevice>) =>
  (state: AudioInputFields): Partial<AudioInputFields> => {
    const name = selectedDeviceName({ ...state, ...change });
    const mayHowl = name !== selectedDeviceName(state) && isLikelyBuiltInMicrophone(name);
    return state.isLiveOn && mayHowl ? { ...change, isLiveOn: false } : change;
  };

/**
 * What the device is called that sound comes from; empty while that isn't known. With the empty id the system chooses:
 * the one it lists as "default".
 */
const selectedDeviceName = ({ devices, deviceId }: ChoiceOfDevice): string => {
  const listed = devices.find((device) => device.deviceId === (deviceId || "default"));
  return (listed ?? (deviceId ? undefined : devices[0]))?.label ?? "";
};

/** Parts of what systems call the microphone in the computer itself, in the languages that they speak. */
const BUILT_IN = /built-?in|internal|内蔵|内建|integrad[oa]|intern[oa]|macbook|imac/i;

/** A microphone that hears the loudspeakers. */
const isLikelyBuiltInMicrophone = (label: string): boolean => BUILT_IN.test(label);
