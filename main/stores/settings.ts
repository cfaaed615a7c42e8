import { chmod, copyFile } from "node:fs/promises";
import { join, parse } from "node:path";
import type { SettingsFile, SettingValues } from "@quavrelle/bridge";
import { atomicWriteFile, withFileLock } from "../files/atomic-write.ts";
import { isRecord, parseJson, readTextOrNull, toJson } from "../files/read.ts";

/** Keys that the main process alone writes; the page sees all of them but the token. */
const hostKeys = ["windowBounds", "telemetry.enabled"];
const isHostKey = (key: string) => hostKeys.includes(key) || key.startsWith("mcp.");

/**
 * The settings as they stand; a missing or damaged file holds none. Each reader checks its own keys.
 * Other read errors reach the caller.
 */
export const readAllSettings = async (file: string): Promise<SettingValues> =>
  valuesOf(parseJson(await readTextOrNull(file))) ?? {};

/**
 * Changes one key and leaves the others as they are; a value that JSON can't hold removes the key.
 * A damaged file is first kept beside the new one.
 */
export const writeSetting = (file: string, key: string, value: unknown): Promise<void> =>
  withFileLock(file, async () => {
    const text = await readTextOrNull(file);
    const values = valuesOf(parseJson(text));
    if (!values && text?.trim()) await keepDamaged(file);
    const changed: SettingsFile = { version: 1, values: { ...values, [key]: value } };
    await atomicWriteFile(file, toJson(changed));
  });

/** What a page may know: the AI clients' access token stays here. */
export const settingsForPage = async (file: string): Promise<SettingValues> => {
  const { "mcp.token": _, ...values } = await readAllSettings(file);
  return values;
};

/** Writes a key for a page; rejects for the keys that are not the page's to set. */
export const writePageSetting = async (file: string, key: unknown, value: unknown): Promise<void> => {
  if (typeof key !== "string" || isHostKey(key)) throw new Error(`Not a setting of the page: ${key}`);
  await writeSetting(file, key, value);
};

const valuesOf = (stored: unknown): SettingValues | null =>
  isRecord(stored) && isRecord(stored.values) ? stored.values : null;

const keepDamaged = async (file: string) => {
  const { dir, name, ext } = parse(file);
  const time = new Date().toISOString().replaceAll(":", "-");
  const kept = join(dir, `${name}.damaged-${time}${ext}`);
  await copyFile(file, kept);
  await chmod(kept, 0o600);
  console.warn(`[settings] the settings could not be read; starting afresh and keeping them as ${kept}`);
};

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
