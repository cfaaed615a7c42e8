import { getIpcClient, type IpcClient } from "@quavrelle/bridge";
import { loadLanguage } from "@quavrelle/i18n";
import type { KeptInSettings, SettingsKeys } from "./page-store.ts";
import { readUiSettings, resolveLocale, uiSettingsKeys, uiSettingsStore } from "./ui-settings-store.ts";

/**
 * Sets the window up as the user left it, before it is drawn for the first time. Never fails: without settings it
 * speaks the system's language and keeps its defaults.
 */
export async function prepareUiSettings(): Promise<void> {
  try {
    uiSettingsStore.hydrateFromSettings(await readStored(getIpcClient().settings));
  } catch {
    // `initializeSettingsSync` tries again and reports it.
    await loadLanguage(resolveLocale("system"));
  }
}

/**
 * Loads the stored settings into the window's own store and the others, then writes every change back, half a second
 * after the last one or when the page goes away. Never fails: without settings the window runs on its defaults.
 * The returned function ends the sync and writes what is pending.
 */
export async function initializeSettingsSync(others: readonly KeptStore[] = []): Promise<() => void> {
  const stores = [keptStore(uiSettingsStore, uiSettingsKeys), ...others];
  let settings: IpcClient["settings"];
  try {
    settings = getIpcClient().settings;
  } catch (error) {
    console.error("[settings] the IPC bridge is unavailable; continuing with defaults:", error);
    markHydrated();
    return () => {};
  }

  try {
    const values = await readStored(settings);
    for (const store of stores) store.hydrateFromSettings(values);
  } catch (error) {
    console.error("[settings] failed to load (continuing with defaults):", error);
  }
  markHydrated();

  const writer = createSettingsWriter(settings);
  const unsubscribes = [
    ...stores.map((store) => store.watch(writer.schedule)),
    flushWhenPageCloses(writer.flush),
  ];
  return () => {
    for (const unsubscribe of unsubscribes) unsubscribe();
    writer.flush();
  };
}

/** A store whose settings outlive the window, as `keptStore` makes it. */
interface KeptStore extends KeptInSettings {
  /** Tells of each change of a kept field. Gives the function that ends this. */
  watch(write: WriteSetting): () => void;
}

/** The store, with those of its fields that are kept. */
export const keptStore = <Fields>(
  store: Subscribable<Fields> & KeptInSettings,
  keys: SettingsKeys<Fields>,
): KeptStore => ({
  hydrateFromSettings: (values) => store.hydrateFromSettings(values),
  watch: (write) => watch(store, keys, write),
});

/** Settles once the stored settings are in the stores, or can't be had, or keep the caller waiting too long. */
export const whenSettingsHydrated = (): Promise<void> =>
  Promise.race([
    hydrated,
    new Promise<void>((resolve) => setTimeout(resolve, SETTINGS_HYDRATION_TIMEOUT_MS)),
  ]);

let markHydrated: () => void;
const hydrated = new Promise<void>((resolve) => {
  markHydrated = resolve;
});

/** The stored settings. The texts of the language that they choose are loaded then. */
async function readStored(settings: IpcClient["settings"]) {
  const values = await settings.getAll();
  await loadLanguage(resolveLocale(readUiSettings(values).localePreference ?? "system"));
  return values;
}

const SETTINGS_WRITE_DEBOUNCE_MS = 500;
const SETTINGS_HYDRATION_TIMEOUT_MS = 3000;

type WriteSetting = (key: string, value: unknown) => void;

type Subscribable<Fields> = {
  subscribe(listener: (state: Fields, previous: Fields) => void): () => void;
};

function watch<Fields>(
  store: Subscribable<Fields>,
  keys: SettingsKeys<Fields>,
  write: WriteSetting,
): () => void {
  const watched = Object.entries(keys) as [keyof Fields, string][];
  return store.subscribe((state, previous) => {
    for (const [field, key] of watched) if (state[field] !== previous[field]) write(key, state[field]);
  });
}

/** Holds the last value of each key until the changes pause, then writes them in the order they came. */
function createSettingsWriter(settings: IpcClient["settings"]) {
  const pending = new Map<string, unknown>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const write = async (key: string, value: unknown) => {
    try {
      await settings.set(key, value);
    } catch (error) {
      console.error(`[settings] failed to save "${key}":`, error);
    }
  };
  const flush = () => {
    clearTimeout(timer);
    const entries = [...pending];
    pending.clear();
    for (const [key, value] of entries) void write(key, value);
  };
  const schedule = (key: string, value: unknown) => {
    pending.set(key, value);
    clearTimeout(timer);
    timer = setTimeout(flush, SETTINGS_WRITE_DEBOUNCE_MS);
  };
  return { schedule, flush };
}

/** A closing page takes its components down without unmounting them, so their clean-up never runs. */
function flushWhenPageCloses(flush: () => void): () => void {
  const moments = ["beforeunload", "pagehide"];
  for (const moment of moments) globalThis.addEventListener?.(moment, flush);
  return () => {
    for (const moment of moments) globalThis.removeEventListener?.(moment, flush);
  };
}
