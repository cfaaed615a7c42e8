/*
 * Drives the settings dialog in a browser, tab by tab, and checks the stores, the clipboard and
 * the requests that come of it. The bridge is a stub on the global `quavrelle`: its `mcp.control`
 * answers with the current value of `service` whatever the action, unless a test queues a
 * rejection, and its clipboard collects texts in `copied`. Both are set afresh before each test,
 * so a test changes what the main process says by assigning `service` before it clicks.
 */
import type { IpcClient, McpControlRequest, McpServiceState } from "@quavrelle/bridge";
import { DEFAULT_PRIMARY_DRUM_MIDIS } from "@quavrelle/model";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { startAfresh } from "../editing/testing/open-song.ts";
import { pedalboardStore } from "../sound/index.ts";
import { type SettingsTab, type UiSettingsFields, uiSettingsStore } from "../state/index.ts";
import { SettingsDialog } from "./settings.tsx";

startAfresh();

/**
 * Looked for in two places: the copied texts must hold it whole, the text of the page must not.
 */
const TOKEN = "abcd-a-token-as-the-main-process-makes-it_wxyz";
let service: McpServiceState;
let copied: string[];
const control = vi.fn(async (_: McpControlRequest) => service);

beforeEach(() => {
  // Forgets the recorded calls but keeps the implementation, so that the exact list of calls
  // checked below starts empty.
  control.mockClear();
  copied = [];
  service = {
    enabled: false,
    running: false,
    configuredPort: 5000,
    port: null,
    url: null,
    token: "",
    requireApproval: false,
  };
  // Telemetry answers that it is not available, so its row in the General tab draws nothing.
  vi.stubGlobal("quavrelle", {
    mcp: { control },
    clipboard: { writeText: async (text: string) => void copied.push(text) },
    telemetry: { control: async () => ({ available: false, enabled: false, showNotice: false }) },
  } as unknown as IpcClient);
});

const openTab = (tab: SettingsTab) => show(<SettingsDialog tab={tab} />);

test("every tab begins at its top", async () => {
  openTab("shortcuts");
  // Looked up anew at each use, as changing the tab may replace the element. The test starts from
  // the shortcuts because a box can be scrolled only when its content is taller than itself.
  const body = () => document.querySelector(".dialog-body")!;
  body().scrollTop = 300;
  await page.getByRole("tab", { name: "Display" }).click();
  expect(body().scrollTop).toBe(0);
});

const press = (role: "switch" | "radio" | "checkbox" | "button", name: string) =>
  page.getByRole(role, { name, exact: true }).click();

// Each row gives the tab, a name for the title, the change made by hand, and the fields that the
// store must hold after it. The two rows for marks expect false, since one press turns off what
// starts switched on.
test.each<[SettingsTab, string, () => Promise<void>, Partial<UiSettingsFields>]>([
  [
    "general",
    "a number off the steps",
    async () => {
      await page.getByRole("spinbutton").fill("33");
      await userEvent.keyboard("{Enter}");
    },
    { autosaveIntervalSeconds: 33 },
  ],
  [
    "general",
    "overflow",
    () => press("switch", "Move notes that no longer fit into the next bar"),
    { isAutoReflowEnabled: true },
  ],
  [
    "general",
    "short bars",
    () => press("switch", "Pad short bars with rests at the end"),
    { isRestFillEnabled: true },
  ],
  ["display", "the theme", () => press("radio", "Dark"), { theme: "dark" }],
  ["display", "the layout", () => press("radio", "Horizontal"), { layoutMode: "horizontal" }],
  ["display", "the frets", () => press("radio", "True Scale"), { fretSpacingMode: "scale" }],
  [
    "display",
    "moving strings",
    () => press("switch", "String Vibration (experimental)"),
    { stringVibration: true },
  ],
  [
    "display",
    "marks on bars",
    () => press("switch", "Mark bars whose length does not add up"),
    { showBarFillMarks: false },
  ],
  [
    "display",
    "marks on breaks",
    () => press("switch", "Show a mark where a system break is forced"),
    { showSystemBreakMarks: false },
  ],
  [
    "display",
    "a drum more",
    () => press("checkbox", "Hand Clap"),
    { primaryDrumMidis: [...DEFAULT_PRIMARY_DRUM_MIDIS, 39] },
  ],
])("the %s tab sets %s", async (tab, _, change, expected) => {
  openTab(tab);
  await change();
  // Compares just the fields named in the row, but an array must match in length and order: the
  // added drum, 39, has to come last.
  expect(uiSettingsStore.getState()).toMatchObject(expected);
});

test("a sound's own default board goes back to the factory's", async () => {
  // An empty board is still a default, because an empty array is truthy, so the row with its
  // button appears.
  pedalboardStore.setSoundDefault("cleanGuitar", []);
  openTab("audio");
  await press("button", "Reset to factory");
  await expect.element(page.getByText("No app defaults.")).toBeVisible();
  expect(pedalboardStore.getState().soundDefaults).toEqual({});
});

test("the shortcuts list names each action once, with all its keys, and scrolls by keys at once", async () => {
  openTab("shortcuts");
  const row = page.getByText("Switch or Add Voice").element().parentElement;
  expect(row?.querySelectorAll("kbd")).toHaveLength(2);
  // Keys go to the focused element, so End would scroll nothing before the body has the focus.
  await expect.poll(() => document.activeElement?.className).toContain("dialog-body");
  await userEvent.keyboard("{End}");
  await expect.element(page.getByText("Number keys enter fret numbers")).toBeInViewport();
});

test("AI clients: what the main process answers is shown, and the token only copied", async () => {
  openTab("integration");
  const copy = page.getByRole("button", { name: "Copy", exact: true });
  const server = page.getByRole("switch", { name: "Enable the MCP server" });
  // The stub gives no url yet, so this one is made from the configured port, 5000. After the start
  // the answer names 5001, and that one must win.
  await expect.element(page.getByText("http://127.0.0.1:5000/mcp", { exact: true })).toBeVisible();
  await expect.element(copy).toBeDisabled();

  service = { ...service, running: true, url: "http://127.0.0.1:5001/mcp", token: TOKEN };
  await server.click();
  expect(control.mock.calls.flat()).toEqual([{ action: "status" }, { action: "start" }]);
  await expect.element(server).toBeChecked();
  // The switch is disabled while a request runs and would lose the focus by it.
  await expect.element(server).toHaveFocus();
  await expect.element(page.getByText("http://127.0.0.1:5001/mcp", { exact: true })).toBeVisible();

  await page.getByRole("radio", { name: "ChatGPT" }).click();
  await page.getByRole("button", { name: "Copy Settings" }).click();
  await expect.element(page.getByText("(settings copied)")).toBeVisible();
  await copy.click();
  await expect.element(page.getByText("(token copied)")).toBeVisible();
  // A new notice takes the place of the last, so the two never stand together.
  expect(page.getByText("(settings copied)").query()).toBeNull();
  expect(copied).toEqual([expect.stringContaining(`Bearer ${TOKEN}`), TOKEN]);
  expect(document.body.textContent).not.toContain(TOKEN);
});

test("AI clients: a refused request leaves the last state, and says why", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  openTab("integration");
  const approval = page.getByRole("switch", { name: "Confirm AI edits before applying them" });
  // Waits for the status request of the opening to end. Otherwise that request could take the
  // rejection queued on the next line, and the click would succeed.
  await expect.element(approval).toBeEnabled();
  control.mockRejectedValueOnce(new Error("no such port"));
  await approval.click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("no such port");
  await expect.element(approval).not.toBeChecked();
});
