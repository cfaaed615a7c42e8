import type { IpcClient, PdfExportResult, PdfRequest } from "@quavrelle/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { documentViewStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { dialogStore, openDialog, uiSettingsStore } from "../state/index.ts";
import { ExportGpDialog, PdfExportDialog } from "./export.tsx";

startAfresh();
const button = (name: string) => page.getByRole("button", { name });

let answer: (result: PdfExportResult | Error) => void;
const exportPdf = vi.fn(
  (_: PdfRequest) =>
    new Promise<PdfExportResult>((resolve, reject) => {
      answer = (result) => (result instanceof Error ? reject(result) : resolve(result));
    }),
);
const preparePdf = vi.fn((_: PdfRequest | null) => {});
let showNext: ReturnType<typeof show>;
beforeEach(() => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  exportPdf.mockClear();
  preparePdf.mockClear();
  vi.stubGlobal("quavrelle", { pdf: { prepare: preparePdf, export: exportPdf } } as unknown as IpcClient);
  open("q\nbass: q\ndrums: q");
  documentViewStore.setScoreViewMode("single");
  openDialog("pdf");
  showNext = show(<PdfExportDialog />);
});

test("the PDF gets what was chosen, and the tracks in sight", async () => {
  await page.getByRole("radio", { name: "Landscape" }).click();
  await button("Export PDF…").click();
  expect(exportPdf.mock.calls[0]?.[0].options).toEqual({
    ...uiSettingsStore.getInitialState().pdfPreferences,
    landscape: true,
    tracks: [0],
  });
  for (const name of ["Cancel", "Print…", "Export PDF…"]) await expect.element(button(name)).toBeDisabled();
  await userEvent.keyboard("{Escape}");
  expect(dialogStore.getState().open?.id).toBe("pdf");
  answer({ path: "/song.pdf", pageCount: 1 });
  await vi.waitFor(() => expect(dialogStore.getState().open).toBeNull());
});

test("the PDF is begun while the dialog stands open: the very one that is then asked for", async () => {
  await page.getByRole("radio", { name: "Landscape" }).click();
  await vi.waitFor(() => expect(preparePdf.mock.lastCall?.[0]?.options.landscape).toBe(true));
  await button("Export PDF…").click();
  expect(exportPdf.mock.lastCall).toEqual(preparePdf.mock.lastCall);
  showNext(null);
  expect(preparePdf).toHaveBeenLastCalledWith(null);
});

test("staves that nobody could read are announced, with what makes them larger", async () => {
  open(Array(14).fill("guitar: q q h").join("\n"));
  await page.getByRole("radio", { name: "Landscape" }).click();
  await page.getByRole("radio", { name: "All tracks" }).click();
  await expect.element(page.getByText(/^Each staff is only 2\.\d mm high/)).toBeVisible();
  await page.getByRole("radio", { name: "Portrait" }).click();
  await expect.element(page.getByText(/^Each staff is only/)).not.toBeInTheDocument();
});

test.each([
  ["cancelled", { path: null, pageCount: 0 }],
  ["failed", new Error("disk full")],
])("an export that was %s leaves the dialog open, and the focus where it was", async (_, result) => {
  await button("Export PDF…").click();
  answer(result);
  await expect.element(button("Export PDF…")).toHaveFocus();
  expect(dialogStore.getState().open?.id).toBe("pdf");
  const alert = page.getByRole("alert");
  if (result instanceof Error) await expect.element(alert).toHaveTextContent("PDF export failed: disk full");
  else expect(alert.query()).toBeNull();
});

test("a finished export leaves a dialog alone that was opened meanwhile", async () => {
  await button("Export PDF…").click();
  openDialog("about");
  answer({ path: "/song.pdf", pageCount: 1 });
  await expect.element(button("Export PDF…")).toBeEnabled();
  expect(dialogStore.getState().open?.id).toBe("about");
});

test("a .gp export says how much it would lose", async () => {
  const warning = {
    category: "exportLoss",
    code: "repaired-system-breaks",
    count: 3,
    sampleLocations: [],
  } as const;
  show(<ExportGpDialog warnings={[warning]} onConfirm={vi.fn()} />);
  const dialog = page.getByRole("dialog", { name: "Export as .gp" });
  await expect.element(dialog).toHaveTextContent("(1 kind / 3 occurrences in total)");
  await expect.element(dialog.getByRole("listitem")).toHaveTextContent(/\(3 occurrences\)$/);
});
