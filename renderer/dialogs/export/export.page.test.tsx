/*
 * Mounts the export dialogs in a browser page and looks at them as a user would, by role and
 * visible text. Each test gets a React root of its own, and the helpers wrap rendering in `act`,
 * so that state and effects have settled before the next check.
 */
import type { PrintOptions } from "@quavrelle/bridge";
import { act, type ReactNode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { defaultPdfPreferences } from "../../settings/index.ts";
import { ExportGpDialog, PdfExportDialog } from "./index.ts";

let root: Root;
beforeEach(() => {
  // React warns about updates in `act` unless this flag marks the environment as a test.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  root = createRoot(document.body.appendChild(document.createElement("div")));
});
afterEach(async () => {
  // Unmounting first lets effects clean up while their elements are still in the page; only then
  // is the body emptied.
  await act(async () => root.unmount());
  document.body.replaceChildren();
});
/**
 * A second call within a test updates the same root, so a dialog of the same type keeps its state.
 */
const show = (dialog: ReactNode) => act(async () => root.render(dialog));
const button = (name: string) => page.getByRole("button", { name });

test("the PDF gets what was chosen, with the tracks that are visible by then", async () => {
  const onExport = vi.fn<(options: PrintOptions) => void>();
  const dialog = (visibleTrackIndexes: number[], isBusy: boolean) => (
    <PdfExportDialog
      initial={{ ...defaultPdfPreferences, tracks: "all" }}
      visibleTrackIndexes={visibleTrackIndexes}
      isBusy={isBusy}
      error={isBusy ? null : "PDF export failed: disk full"}
      onExport={onExport}
      onPrint={vi.fn()}
      onClose={vi.fn()}
    />
  );
  await show(dialog([0], false));
  await expect.element(page.getByRole("alert")).toHaveTextContent("disk full");
  await act(() => page.getByRole("radio", { name: "Landscape" }).click());
  await act(() => page.getByRole("radio", { name: "Visible tracks only" }).click());
  await show(dialog([1, 2], false));
  await act(() => button("Export PDF…").click());
  expect(onExport).toHaveBeenCalledExactlyOnceWith({
    ...defaultPdfPreferences,
    landscape: true,
    tracks: [1, 2],
  });
  await show(dialog([1, 2], true));
  for (const name of ["Cancel", "Print…", "Export PDF…"]) await expect.element(button(name)).toBeDisabled();
});

test("a .gp export says how much it would lose", async () => {
  // One warning with count 3 makes 1 kind and 3 in total. Being above 1, the count also appears at
  // the end of its list item.
  const warning = {
    category: "exportLoss",
    code: "repaired-system-breaks",
    count: 3,
    sampleLocations: [],
  } as const;
  await show(<ExportGpDialog warnings={[warning]} onConfirm={vi.fn()} onClose={vi.fn()} />);
  const dialog = page.getByRole("dialog");
  await expect.element(dialog).toHaveTextContent("(1 kind / 3 occurrences in total)");
  await expect.element(page.getByRole("listitem")).toHaveTextContent(/\(3 occurrences\)$/);
});
