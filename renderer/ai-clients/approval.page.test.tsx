/*
 * Draws the approval dialog in a real browser and checks which keys, clicks and waits count as an
 * answer. `ask` shows one request with defaults that a test can override, and the dialog's
 * callbacks write to `answers`, which is emptied before each test. Tests about the pause stop the
 * timeouts first and then move them on by hand.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CALM_MS } from "../controls/index.ts";
import { show } from "../controls/testing/controls-testing.tsx";
import { McpApprovalDialog } from "./approval-dialog.tsx";
import type { ApprovalRequest } from "./approval-store.ts";
import type { EditDiff } from "./edit-diff.ts";

const answers: string[] = [];
beforeEach(() => void answers.splice(0));

const ask = (request: Partial<ApprovalRequest> = {}) =>
  show(
    <McpApprovalDialog
      request={{
        id: 1,
        requestId: 1,
        tool: "set_fret",
        title: "Enter a fret",
        summary: "Fret 5",
        diff: null,
        warning: null,
        expiresAt: Date.now() + 60_000,
        ...request,
      }}
      onApprove={() => answers.push("approved")}
      onReject={() => answers.push("rejected")}
      onExpire={() => answers.push("expired")}
    />,
  );
/** The user's pauses last as long as the test says, however busy the machine is. */
const stopTime = () => {
  // Only timeouts are faked. The countdown uses `setInterval` and `Date.now`, which stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
};
const approve = page.getByRole("button", { name: "Approve", exact: true });
const reject = page.getByRole("button", { name: "Don’t Approve" });

test("what was typed into the score is no answer; after a pause it is", async () => {
  stopTime();
  ask();
  await expect.element(reject).toHaveFocus();
  vi.advanceTimersByTime(600);
  // By the next check 1200 ms have passed since the question appeared, but only 600 since this
  // key.
  await userEvent.keyboard("5");
  vi.advanceTimersByTime(600);
  await expect.element(approve).toBeDisabled();
  // Space and Enter would press the focused reject button and Escape would close the dialog; all
  // three end in `reject`, which does nothing before the pause is over.
  await userEvent.keyboard(" {Enter}{Escape}");
  expect(answers).toEqual([]);
  vi.advanceTimersByTime(CALM_MS);
  await expect.element(approve).toBeEnabled();
  // The focus has stayed on the reject button, so Enter now rejects.
  await userEvent.keyboard("{Enter}");
  expect(answers).toEqual(["rejected"]);
});

test("after a pause the keyboard can approve", async () => {
  ask();
  // Waits for the pause in real time; a disabled button would be skipped by Tab.
  await expect.element(approve).toBeEnabled();
  await userEvent.keyboard("{Tab}{Enter}");
  expect(answers).toEqual(["approved"]);
});

test("a click beside a question that has just appeared was meant for something else", async () => {
  stopTime();
  ask({ warning: "This file already exists" });
  await expect.element(page.getByText("This file already exists")).toBeVisible();
  const pressBeside = () => userEvent.click(document.body, { position: { x: 5, y: 5 } });
  await pressBeside();
  vi.advanceTimersByTime(CALM_MS);
  await expect.element(approve).toBeEnabled();
  expect(answers).toEqual([]);
  await pressBeside();
  expect(answers).toEqual(["rejected"]);
});

test("a request without an answer expires", async () => {
  // 1200 ms round up to 2 s. The ticks come each second: the first finds 200 ms left and shows 1,
  // the second finds none and expires the request.
  ask({ expiresAt: Date.now() + 1200 });
  await expect.element(page.getByText("2s left")).toBeVisible();
  await expect.poll(() => answers, { timeout: 5000 }).toEqual(["expired"]);
});

test("each change is shown with its place", async () => {
  // Paths count from 0 and labels from 1, so `tracks[2]` is shown as Track 3. A label without a
  // key shows its fallback.
  const diff: EditDiff = {
    entries: [
      {
        path: "title",
        location: [],
        field: { key: null, fallback: "title" },
        before: { kind: "empty" },
        after: { kind: "text", value: "Riff" },
      },
      {
        path: "tracks[2].bars[1].isFreeTime",
        location: [
          { key: "diff.container.tracks", fallback: "tracks", index: 3 },
          { key: "diff.container.bars", fallback: "bars", index: 2 },
        ],
        field: { key: null, fallback: "isFreeTime" },
        before: { kind: "none" },
        after: { kind: "boolean", value: true },
      },
    ],
    truncated: true,
    omittedDetail: false,
    changed: true,
  };
  ask({ diff });
  await expect.element(page.getByText(/undoes it/)).toBeVisible();
  const changes = page.getByRole("listitem").elements();
  expect(changes.map(({ textContent }) => textContent)).toEqual([
    "title(empty) → Riff",
    "Track 3 / Bar 2 isFreeTime(none) → on",
  ]);
  await expect.element(page.getByText("showing only the first 2")).toBeVisible();
});

test("an undo is taken back by Redo", async () => {
  // An empty diff still isn't null, so the hint about taking it back appears.
  ask({ tool: "undo", diff: { entries: [], truncated: false, omittedDetail: false, changed: false } });
  await expect.element(page.getByText(/(Shift\+|⇧)Z undoes it/)).toBeVisible();
});

test("nothing promises to take back what has no history", async () => {
  ask({ tool: "exportMidi" });
  await expect.element(page.getByText(/writes to a file/)).toBeVisible();
  expect(page.getByText(/undoes it/).elements()).toEqual([]);
});
