/*
 * Checks which dialog is left once a PDF export succeeds. The bridge is replaced by a stub, while
 * the stores and the print functions are the real ones.
 */
import type { IpcClient } from "@quavrelle/bridge";
import { afterEach, expect, test, vi } from "vitest";
import { defaultPdfPreferences } from "../../settings/index.ts";
import { openDialog } from "../dialogs.ts";
import { windowStore } from "../window-store.ts";
import { exportToPdf, openPrintDialog } from "./print.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each([
  ["pdf", null],
  ["about", "about"],
] as const)("a finished export closes its own dialog only: %s", async (openAtTheEnd, left) => {
  const pdf: Partial<IpcClient["pdf"]> = {
    export: async () => {
      // Changes the dialog while the job still runs: "pdf" is closed afterwards and leaves null,
      // "about" stays.
      openDialog(openAtTheEnd);
      return { path: "/song.pdf", pageCount: 1 };
    },
  };
  vi.stubGlobal("quavrelle", { pdf });
  vi.spyOn(console, "info").mockImplementation(() => {});

  openPrintDialog();
  await exportToPdf({ ...defaultPdfPreferences, tracks: "all" });
  expect(windowStore.getState()).toMatchObject({ dialog: left, printError: null, isPrinting: false });
});
