import type { AudioInputDevice } from "../../contracts/index.ts";

/** Parts of what systems call the microphone in the computer itself, in the languages that they speak. */
const BUILT_IN = /built-?in|internal|内蔵|内建|integrad[oa]|intern[oa]|macbook|imac/i;

/** The device that sound comes from. With the empty id the system chooses: the one it lists as "default". */
export const selectedAudioInputDevice = (
  devices: readonly AudioInputDevice[],
  deviceId: string,
): AudioInputDevice | undefined =>
  devices.find((device) => device.deviceId === (deviceId || "default")) ??
  (deviceId ? undefined : devices[0]);

/** A microphone that hears the loudspeakers. */
export const isLikelyBuiltInMicrophone = (label: string): boolean => BUILT_IN.test(label);
