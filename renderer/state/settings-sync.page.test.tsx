import type { IpcClient } from "@quavrelle/bridge";
import type { Locale } from "@quavrelle/i18n";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createPageStore } from "./page-store.ts";
import { initializeSettingsSync, keptStore, whenSettingsHydrated } from "./settings-sync.ts";
import { getTranslator, publishLocale, useT } from "./translator.ts";
import { uiSettingsStore } from "./ui-settings-store.ts";

const Price = () => <p>{useT().format.number(1.5)}</p>;

const initial = uiSettingsStore.getState();
const getAll = vi.fn<IpcClient["settings"]["getAll"]>();
const set = vi.fn<IpcClient["settings"]["set"]>();
const setLocale = vi.fn<IpcClient["app"]["setLocale"]>();
const consoleError = vi.spyOn(console, "error").mockImplementation(() => {});
let stop = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  uiSettingsStore.setState(initial, true);
  getAll.mockResolvedValue({});
  set.mockResolvedValue();
  globalThis.quavrelle = { settings: { getAll, set }, app: { setLocale } } as unknown as IpcClient;
});

afterEach(() => {
  stop();
  stop = () => {};
  vi.useRealTimers();
  vi.clearAllMocks();
});

test("stored settings come in without being written back", async () => {
  getAll.mockResolvedValue({ theme: "dark", scoreZoom: 1.5, locale: "es" });
  stop = await initializeSettingsSync();
  await whenSettingsHydrated();
  expect(uiSettingsStore.getState()).toMatchObject({
    theme: "dark",
    displayScale: 1.5,
    localePreference: "es",
  });
  expect(getTranslator().locale).toBe("es");
  vi.runAllTimers();
  expect(set).not.toHaveBeenCalled();
});

test("changes are written once they pause: the last value of each key, in the order of the first", async () => {
  stop = await initializeSettingsSync();
  for (const zoom of [1.1, 1.2, 1.3]) {
    uiSettingsStore.setDisplayScale(zoom);
    uiSettingsStore.setTheme(zoom === 1.3 ? "light" : "dark");
    vi.advanceTimersByTime(400);
  }
  uiSettingsStore.requestInspectorFocus("text");
  expect(set).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  expect(set.mock.calls).toEqual([
    ["scoreZoom", 1.3],
    ["theme", "light"],
  ]);
});

test.each([
  ["the window asks whether it may close", () => dispatchEvent(new Event("beforeunload"))],
  ["the page goes away", () => dispatchEvent(new Event("pagehide"))],
  ["the application unmounts", () => stop()],
])("a change made just before is written when %s", async (_, close) => {
  stop = await initializeSettingsSync();
  uiSettingsStore.setTheme("dark");
  close();
  expect(set.mock.calls).toEqual([["theme", "dark"]]);
  vi.runAllTimers();
  expect(set).toHaveBeenCalledOnce();
});

test("the stores of other rooms take part with their own keys", async () => {
  const hydrateFromSettings = vi.fn();
  const pedalboardStore = createPageStore({ masterGain: 1, outputLevel: 0 }, () => ({
    hydrateFromSettings,
  }));
  getAll.mockResolvedValue({ "pedalboard.masterGain": 0.5 });
  stop = await initializeSettingsSync([keptStore(pedalboardStore, { masterGain: "pedalboard.masterGain" })]);
  expect(hydrateFromSettings).toHaveBeenCalledExactlyOnceWith({ "pedalboard.masterGain": 0.5 });
  pedalboardStore.setState({ masterGain: 0.25, outputLevel: 0.7 });
  vi.runAllTimers();
  expect(set.mock.calls).toEqual([["pedalboard.masterGain", 0.25]]);
});

test("without settings the window runs on its defaults, and keeps trying to save", async () => {
  getAll.mockRejectedValue(new Error("disk"));
  set.mockRejectedValueOnce(new Error("full"));
  stop = await initializeSettingsSync();
  uiSettingsStore.setTheme("dark");
  uiSettingsStore.toggleInspector();
  await vi.runAllTimersAsync();
  expect(set).toHaveBeenCalledTimes(2);
  expect(consoleError.mock.calls.map(([line]) => line)).toEqual([
    "[settings] failed to load (continuing with defaults):",
    '[settings] failed to save "theme":',
  ]);

  globalThis.quavrelle = undefined;
  (await initializeSettingsSync())();
  publishLocale("en");
  expect(consoleError.mock.calls.slice(2).map(([line]) => line)).toEqual([
    "[settings] the IPC bridge is unavailable; continuing with defaults:",
    "[i18n] could not notify the main process of the locale:",
  ]);
});

test("a change of language redraws what shows texts, and reaches document and main process", async () => {
  const host = document.createElement("div");
  const root = createRoot(host);
  await act(async () => root.render(<Price />));
  expect(host.textContent).toBe("1.5");
  // The first choice may be loaded last.
  await act(() =>
    Promise.all(["ja", "pt-BR"].map((locale) => uiSettingsStore.setLocalePreference(locale as Locale))),
  );
  expect(host.textContent).toBe("1,5");
  publishLocale(getTranslator().locale);
  expect(document.documentElement.lang).toBe("pt-BR");
  expect(setLocale).toHaveBeenCalledExactlyOnceWith("pt-BR");
  root.unmount();
});

test("each request for the inspector's focus is a new one", () => {
  uiSettingsStore.toggleInspector();
  uiSettingsStore.requestInspectorFocus("lyrics");
  uiSettingsStore.requestInspectorFocus("lyrics");
  expect(uiSettingsStore.getState()).toMatchObject({
    isInspectorOpen: true,
    inspectorFocusRequest: { field: "lyrics", seq: 2 },
  });
});
