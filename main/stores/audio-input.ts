import { readAllSettings } from "./settings.ts";

let enabled = false;

/** Whether pages may record sound; off until the user switches it on. */
export const isAudioInputEnabled = (): boolean => enabled;

/** Gives whether that is a change. */
export const setAudioInputEnabled = (value: boolean): boolean => {
  const changed = value !== enabled;
  enabled = value;
  return changed;
};

export const loadAudioInputPermission = async (settingsFile: string): Promise<void> => {
  try {
    enabled = (await readAllSettings(settingsFile))["audioInput.enabled"] === true;
  } catch (error) {
    enabled = false;
    console.warn("[audioInput] could not read the stored setting; audio input stays off:", error);
  }
};

/** Grants sound alone, and only while audio input is on. Nothing else that a page could ask for is ever granted. */
export const audioInputPermissionDecision = (
  permission: string,
  mediaTypes: readonly string[] | undefined,
  isEnabled: boolean,
): boolean =>
  permission === "media" && isEnabled && !!mediaTypes?.length && mediaTypes.every((type) => type === "audio");
