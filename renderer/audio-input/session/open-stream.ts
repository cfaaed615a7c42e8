import { getIpcClient } from "@quavrelle/bridge";
import type { AudioInputErrorKind } from "../../contracts/index.ts";

const TIMEOUT_MS = 10_000;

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

export const classifyAudioInputError = (error: unknown): AudioInputErrorKind =>
  (error instanceof Error && ERROR_KINDS[error.name]) || "unknown";

export function stopStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Opens a device, the system's default for an empty id. Rejects, too, when it doesn't answer in ten seconds. */
export function openStream(deviceId: string): Promise<MediaStream> {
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
