import { getIpcClient, recordUsageOnce } from "@quavrelle/bridge";
import type { AudioInputChannel } from "../sound/index.ts";
import { type AudioInputErrorKind, audioInputStore } from "./audio-input-store.ts";

/** Who can listen. The input is open while anyone does. */
export type AudioInputHolder = "capture" | "tuner" | "calibration" | "recording" | "live" | "probe";

/** Where the sound goes: the audio engine, whose input everyone then analyses. */
interface AudioInputSink {
  attach(stream: MediaStream, channel: AudioInputChannel): void;
  setChannel(channel: AudioInputChannel): void;
  detach(): void;
}

const holders = new Set<AudioInputHolder>();
let session: { readonly stream: MediaStream; readonly deviceId: string } | null = null;
let opening: Promise<MediaStream | null> | null = null;
let sink: AudioInputSink | null = null;

/** Null takes the sink away. An input that is open already is attached to the new one. */
export function setAudioInputSink(newSink: AudioInputSink | null): void {
  sink = newSink;
  if (session) sink?.attach(session.stream, audioInputStore.getState().channel);
}

/**
 * Opens the input for one more listener, or shares the open one. Gives null while audio input is off and when the
 * device can't be had; the store then says why. The listener counts until it is released.
 */
export async function acquireAudioInput(holder: AudioInputHolder): Promise<MediaStream | null> {
  const { isEnabled, deviceId } = audioInputStore.getState();
  if (!isEnabled) return null;
  holders.add(holder);
  if (session?.deviceId === deviceId) return session.stream;
  opening ??= replaceSession().finally(() => {
    opening = null;
  });
  return opening;
}

export function releaseAudioInput(holder: AudioInputHolder): void {
  holders.delete(holder);
  if (holders.size === 0) closeSession();
}

/**
 * Turns audio input on, and opens it for a moment, so that the system asks for its permission now. Gives whether it
 * can be heard.
 */
export async function enableAudioInput(): Promise<boolean> {
  audioInputStore.setEnabled(true);
  const stream = await acquireAudioInput("probe");
  releaseAudioInput("probe");
  return stream !== null;
}

/** Turns audio input off for everyone. The page may not listen then, even if it tried to. */
export function disableAudioInput(): void {
  audioInputStore.setEnabled(false);
  audioInputStore.setLiveOn(false);
  holders.clear();
  closeSession();
  if (!opening) audioInputStore.setStatus("closed");
  getIpcClient()
    .audioInput.setEnabled(false)
    .catch((error) => console.error("[audioInput] failed to close the permission gate:", error));
}

/** Lets an open input be heard through another of its channels. */
export function applyAudioInputChannel(channel: AudioInputChannel): void {
  if (session) sink?.setChannel(channel);
}

/** Goes on with the device that is chosen now, if anyone listens. */
export function reopenAudioInputIfActive(): void {
  if (opening) return;
  const [holder] = holders;
  if (holder) void acquireAudioInput(holder);
  // What was wrong with another device may not be wrong with this one.
  else if (audioInputStore.getState().error) void enableAudioInput();
}

/** Asks the system which devices there are. It tells them apart only once it has given its permission. */
export async function refreshAudioInputDevices(): Promise<void> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  audioInputStore.setDevices(
    devices
      .filter(({ kind, deviceId }) => kind === "audioinput" && deviceId !== "")
      .map(({ deviceId, label }) => ({ deviceId, label })),
  );
}

/** Keeps the list of devices true while audio input is on, and listens again when a missing device is back. */
export function followAudioInputDevices(): () => void {
  const update = async () => {
    if (!audioInputStore.getState().isEnabled) return;
    await refreshAudioInputDevices();
    if (!session) reopenAudioInputIfActive();
  };
  const end = audioInputStore.subscribe((state, previous) => {
    if (state.isEnabled && !previous.isEnabled) void refreshAudioInputDevices();
  });
  navigator.mediaDevices.addEventListener("devicechange", update);
  return () => {
    end();
    navigator.mediaDevices.removeEventListener("devicechange", update);
  };
}

/** What the open device says of its own delay; null when none is open, or when it doesn't say. */
export function audioInputLatencyMs(): number | null {
  const [track] = session?.stream.getAudioTracks() ?? [];
  const { latency }: MediaTrackSettings & { latency?: number } = track?.getSettings() ?? {};
  return latency !== undefined && Number.isFinite(latency) ? latency * 1000 : null;
}

async function replaceSession(): Promise<MediaStream | null> {
  closeSession();
  audioInputStore.setStatus("opening");
  for (;;) {
    const { deviceId } = audioInputStore.getState();
    const stream = await openStream(deviceId).catch((error: unknown) => classifyAudioInputError(error));
    // Now the devices have names. Whether this one may be heard is known before it is.
    if (typeof stream !== "string") await refreshAudioInputDevices();
    if (!isWanted()) {
      if (typeof stream !== "string") stopStream(stream);
      audioInputStore.setStatus("closed");
      return null;
    }
    if (typeof stream === "string") {
      audioInputStore.setError(stream);
      return null;
    }
    if (audioInputStore.getState().deviceId === deviceId) return beginSession(stream, deviceId);
    // Another device was chosen meanwhile.
    stopStream(stream);
  }
}

const isWanted = (): boolean => holders.size > 0 && audioInputStore.getState().isEnabled;

function beginSession(stream: MediaStream, deviceId: string): MediaStream | null {
  try {
    sink?.attach(stream, audioInputStore.getState().channel);
  } catch (error) {
    console.error("[audioInput] the engine refused the input:", error);
    stopStream(stream);
    audioInputStore.setError("unknown");
    return null;
  }
  session = { stream, deviceId };
  // Stopping it ourselves doesn't end it in this sense: the device was unplugged, or taken away.
  for (const track of stream.getTracks())
    track.addEventListener("ended", () => {
      if (session?.stream !== stream) return;
      closeSession();
      audioInputStore.setError("not-found");
    });
  audioInputStore.setStatus("open");
  recordUsageOnce("feature:audioInput", { name: "feature.use", props: { feature: "audioInput" } });
  return stream;
}

function closeSession(): void {
  if (!session) return;
  sink?.detach();
  stopStream(session.stream);
  session = null;
  audioInputStore.setStatus("closed");
}

const TIMEOUT_MS = 10_000;

/** Opens a device, the system's default for an empty id. Rejects, too, when it doesn't answer in ten seconds. */
function openStream(deviceId: string): Promise<MediaStream> {
  const request = requestStream(deviceId);
  const { promise: timeout, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => {
    reject(new DOMException("audio input open timed out", "TimeoutError"));
    // If it answers yet, nobody waits for it any more.
    request.then(stopStream, () => {});
  }, TIMEOUT_MS);
  return Promise.race([request, timeout]).finally(() => clearTimeout(timer));
}

async function requestStream(deviceId: string): Promise<MediaStream> {
  await getIpcClient().audioInput.setEnabled(true);
  return navigator.mediaDevices.getUserMedia({
    // An instrument, not a voice: nothing may be taken out of it, nor made louder.
    audio: {
      echoCancellation: false,
      noiseSuppression: false,
      autoGainControl: false,
      ...(deviceId && { deviceId: { exact: deviceId } }),
    },
  });
}

function stopStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** What browsers call the reasons for which a device can't be had. */
const ERROR_KINDS: Readonly<Record<string, AudioInputErrorKind>> = {
  NotAllowedError: "denied",
  SecurityError: "denied",
  PermissionDeniedError: "denied",
  NotFoundError: "not-found",
  OverconstrainedError: "not-found",
  DevicesNotFoundError: "not-found",
  NotReadableError: "in-use",
  AbortError: "in-use",
  TrackStartError: "in-use",
  TimeoutError: "timeout",
};

const classifyAudioInputError = (error: unknown): AudioInputErrorKind =>
  (error instanceof Error && ERROR_KINDS[error.name]) || "unknown";
