import { afterEach, expect, test, vi } from "vitest";
import { readUiSettings } from "./ui-settings-store.ts";

afterEach(() => vi.unstubAllGlobals());

const defaultPdf = {
  paper: "a4",
  scale: 0.9,
  landscape: false,
  includeHeader: true,
  includePageNumbers: true,
};
const defaultDrums = [36, 38, 37, 42, 46, 44, 48, 45, 41, 49, 51];

test.each([
  [{ scoreZoom: 1.234 }, { displayScale: 1.2 }],
  [{ scoreZoom: 5 }, { displayScale: 2 }],
  [{ scoreZoom: "1", displayScale: 1.2 }, { displayScale: 1 }],
  [{ scoreZoom: 1.5, displayScale: 1.2 }, { displayScale: 1.5 }],
  [{ autosaveIntervalSeconds: 7.6 }, { autosaveIntervalSeconds: 10 }],
  [{ autosaveIntervalSeconds: 130 }, { autosaveIntervalSeconds: 120 }],
  [{ autosaveIntervalSeconds: 44.5 }, { autosaveIntervalSeconds: 45 }],
  [{ "pedalboard.isDrawerOpen": true }, { isBottomPanelOpen: true }],
  [{ "pedalboard.isDrawerOpen": true, isBottomPanelOpen: false }, { isBottomPanelOpen: false }],
  [{ primaryDrumMidis: [38, 38, 200, 36.5] }, { primaryDrumMidis: [38] }],
  [{ primaryDrumMidis: [] }, { primaryDrumMidis: defaultDrums }],
  [{ pdfOptions: { paper: "legal", scale: 2 } }, { pdfPreferences: { ...defaultPdf, scale: 1.2 } }],
  [
    { pdfOptions: { paper: "letter", scale: "1", landscape: true } },
    { pdfPreferences: { ...defaultPdf, paper: "letter", landscape: true } },
  ],
  [{ pdfOptions: null }, { pdfPreferences: defaultPdf }],
  [{ pdfOptions: ["letter"] }, { pdfPreferences: defaultPdf }],
  [{ visibleFrets: 99 }, { visibleFrets: 24 }],
  [{ theme: "dark", locale: "fr", layoutMode: "scroll", isInspectorOpen: "no" }, { theme: "dark" }],
])("%j is read as %j", (stored, fields) => {
  expect(readUiSettings({ isAudioOutputOpen: true, ...stored })).toEqual({
    isAudioOutputOpen: true,
    ...fields,
  });
});

test.each([
  [800, false],
  [860, true],
  [undefined, true],
])("in a window %s px high the audio output section starts open: %s", (innerHeight, isOpen) => {
  vi.stubGlobal("innerHeight", innerHeight);
  expect(readUiSettings({})).toEqual({ isAudioOutputOpen: isOpen });
});
