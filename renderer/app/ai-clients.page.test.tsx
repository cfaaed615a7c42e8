import type { ToolRequest, ToolResponse } from "@quavrelle/bridge";
import { song } from "@quavrelle/model/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { showDocument } from "../files/index.ts";
import { openDialog, playbackStore, windowStore } from "../state/index.ts";
import { type FakeHost, mountWindow } from "./testing/mount-window.tsx";

let host: FakeHost;
let unmount: () => Promise<void>;
beforeEach(async () => {
  ({ host, unmount } = await mountWindow(null));
  // Calls are answered, and drawn, when they are ready.
  waitForDrawing(false);
});
afterEach(() => {
  waitForDrawing(true);
  return unmount();
});
const waitForDrawing = (isOn: boolean) => Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: isOn });

const call = (
  id: number,
  tool: ToolRequest["tool"],
  args: object,
  more: Pick<ToolRequest, "requireApproval" | "approvalBudgetMs"> = {},
) => host.callTool({ id, client: "", tool, args: { ...args }, ...more });
const answerTo = (id: number) =>
  vi.waitFor(
    () => {
      const response = host.responses.find((other) => other.id === id);
      expect(response).toBeDefined();
      return response as Extract<ToolResponse, { ok: true }>;
    },
    { timeout: 20_000 },
  );

test("a client's first edit is approved over whatever is open, and shows the song", async () => {
  openDialog("about");
  const about = page.getByRole("dialog", { name: "About" });
  await expect.element(about).toBeVisible();
  const place = { trackIndex: 0, barIndex: 0, beatIndex: 0, string: 1, fret: 5 };
  call(1, "setFret", place, { requireApproval: true, approvalBudgetMs: 60_000 });
  const approve = page.getByRole("button", { name: "Approve", exact: true });
  await expect.element(approve).toBeEnabled();
  await expect.element(about).toBeVisible();
  expect(windowStore.getState().isStartScreen).toBe(true);
  await approve.click();
  expect((await answerTo(1)).result).toMatchObject({ isError: false });
  await vi.waitFor(() => expect(windowStore.getState().isStartScreen).toBe(false));
});

test("a title that a question interrupts is typed on where the caret was", async () => {
  showDocument(song("q q q q"));
  await page.getByRole("tab", { name: "Song" }).click();
  const title = page.getByLabelText("Title", { exact: true });
  await title.click();
  await userEvent.keyboard("Ode to ");
  const place = { trackIndex: 0, barIndex: 0, beatIndex: 0, string: 1, fret: 5 };
  call(1, "setFret", place, { requireApproval: true, approvalBudgetMs: 60_000 });
  const approve = page.getByRole("button", { name: "Approve", exact: true });
  await expect.element(approve).toBeEnabled();
  await approve.click();
  await expect.element(title).toHaveFocus();
  await userEvent.keyboard("Joy");
  await expect.element(title).toHaveValue("Ode to Joy");
});

test("a WAV without a muted track says so", async () => {
  const { file } = globalThis.quavrelle!;
  file.export = async ({ path }) => ({ path, viaDialog: false });
  showDocument(song("q\nq"));
  playbackStore.toggleTrackMute(1);
  call(1, "exportAudio", { path: "/a.wav" });
  expect((await answerTo(1)).result).toMatchObject({
    text: "exported WAV to /a.wav. It leaves out what the user doesn't hear at the moment: trackIndex 1, Guitar (muted). Only they can change that",
    data: { ok: true, unheardTracks: [1] },
  });
});

test("one song is rendered at a time, until nobody waits for it", async () => {
  showDocument(song(Array(60).fill("q q q q").join(" | ")));
  call(1, "exportAudio", { path: "/a.wav" });
  await vi.waitFor(() => expect(document.querySelector("iframe")).not.toBeNull(), { timeout: 20_000 });
  call(2, "exportAudio", { path: "/b.wav" });
  expect((await answerTo(2)).result).toMatchObject({ isError: true, data: { reason: "busy" } });
  host.withdrawCall({ id: 1, reason: "withdrawn" });
  expect((await answerTo(1)).result).toMatchObject({ isError: true, data: { reason: "cancelled" } });
});
