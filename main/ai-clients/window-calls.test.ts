/*
 * Runs the call queue against a fake shell and checks what the window is sent and how each promise
 * ends. Calls go in through `call`, what the window gets piles up in `window.sent`, and `respond`
 * plays the window's answer. The queue is built anew before each test, so ids start at 1 every
 * time and follow the order in which calls are sent. Time is faked: deadlines pass only when a
 * test moves the clock.
 */
import { ipcChannels } from "@quavrelle/bridge";
import type { ShellWindow } from "@quavrelle/shell/api";
import { beforeEach, expect, test, vi } from "vitest";
import { createDocumentChannels } from "../channels/channels.ts";
import { createFakeShell, type FakeWindow } from "../test/fake-shell.ts";
import { createWindowCalls } from "./window-calls.ts";

let window: FakeWindow;
let other: FakeWindow;
let ready: ShellWindow | null;
let respond: (response: unknown, from?: ShellWindow) => void;
let calls: ReturnType<typeof createWindowCalls>;

beforeEach(async () => {
  const { shell, notice } = createFakeShell();
  const options = { width: 1, height: 1 };
  window = (await shell.createWindow(options)) as FakeWindow;
  other = (await shell.createWindow(options)) as FakeWindow;
  ready = window;
  respond = (response, from = window) => notice(from, ipcChannels.mcpResponse, response);
  // Both windows count as document windows here, so an answer from `other` gets as far as the
  // queue's own check of the sender. `ready` is read afresh at each turn, which lets a test take
  // the window away midway.
  calls = createWindowCalls(
    createDocumentChannels(shell.channels, () => true),
    () => ready,
  );
  vi.useFakeTimers();
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => void vi.useRealTimers();
});

const call = (fret: number, terms = {}, more: { signal?: AbortSignal; needsConsent?: boolean } = {}) =>
  calls.callRenderer({
    client: "c",
    tool: "setFret",
    args: { fret },
    terms: () => ({ timeoutMs: 15_000, ...terms }),
    ...more,
  });
const request = (id: number, fret: number) => [
  "mcp:request",
  { id, client: "c", tool: "setFret", args: { fret } },
];
const cancel = (id: number, reason: string) => ["mcp:cancel", { id, reason: `withdrawn: ${reason}` }];
const done = (id: number) => ({ id, ok: true, result: { text: `done ${id}` } });

test("one call after the other, also when one is refused", async () => {
  const first = call(1);
  const second = call(2);
  // Without approval or `settle` nothing is awaited before the push, so the request is there as
  // soon as `call` returns.
  expect(window.sent).toEqual([request(1, 1)]);
  respond({ id: 1, ok: false, error: { code: "invalid-args", message: "no such beat" } });
  await expect(first).rejects.toMatchObject({ code: "invalid-args", message: "no such beat" });
  expect(window.sent).toEqual([request(1, 1), request(2, 2)]);
  respond(done(2));
  expect(await second).toEqual({ text: "done 2" });
});

test("only the window that was asked answers, in the agreed form", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const answer = call(1);
  respond(done(1), other);
  respond(done(7));
  for (const broken of [null, { id: 1, ok: true }, { id: "1", ok: true, result: {} }]) respond(broken);
  // Exactly three warnings: the wrong window and the unknown id 7 were well-formed answers, and
  // are passed over in silence.
  expect(warn.mock.calls).toEqual(Array(3).fill(["[mcp] received a malformed response from the renderer"]));
  respond({ id: 1, ok: true, result: { text: "yes" } });
  expect(await answer).toEqual({ text: "yes" });
});

test("a call that is given up is withdrawn, and one that still waits never starts", async () => {
  // The expectation is attached before the clock moves, so that the rejection finds a handler when
  // it comes.
  const slow = expect(call(1)).rejects.toThrow("Quavrelle did not respond within 15000ms.");
  const client = new AbortController();
  const cancelled = expect(call(2, {}, { signal: client.signal })).rejects.toBeDefined();
  client.abort();
  vi.advanceTimersByTime(15_000);
  await Promise.all([slow, cancelled]);
  // The second call never had an id, so there is nothing to withdraw and no cancel for it.
  expect(window.sent).toEqual([request(1, 1), cancel(1, "the response deadline passed")]);
});

test("each call has its whole time from its turn on, however long it waited", async () => {
  const answers = [1, 2, 3].map((fret) => call(fret));
  for (const id of [1, 2, 3]) {
    // The third call waits 28,000 ms and is answered at 42,000, yet only 14,000 of that count
    // against its 15,000.
    vi.advanceTimersByTime(14_000);
    respond(done(id));
    expect(await answers[id - 1]).toEqual({ text: `done ${id}` });
  }
});

test.each([
  ["a change that the window has may have been made", true, "may have been made: read the song"],
  ["a reading changes nothing", false, "The MCP server stopped."],
])("the server's stop ends what waits as well: %s", async (_, needsConsent, text) => {
  // Only the first call, with fret 0, has reached the window. The other two have no id, so their
  // message stays plain even when they need consent.
  const stopped = [text, "The MCP server stopped.", "The MCP server stopped."].map((message, fret) =>
    expect(call(fret, {}, { needsConsent })).rejects.toThrow(message),
  );
  calls.rejectPendingCalls();
  await Promise.all(stopped);
  expect(window.sent).toEqual([request(1, 0), cancel(1, "the MCP server stopped")]);
});

test.each([
  ["closed", () => window.destroy()],
  ["crashed", () => window.events.emit("page-gone")],
])("a %s window ends its call at once, and without a window none begins", async (_, end) => {
  const open = expect(call(1)).rejects.toMatchObject({ code: "window-closed" });
  const next = expect(call(2)).rejects.toMatchObject({ code: "no-window" });
  // Must come before `end()`: the end of the first call queues the next turn, which then finds no
  // window.
  ready = null;
  end();
  await Promise.all([open, next]);
  expect(window.sent).toEqual([request(1, 1)]);
});

test.each([
  ["timeout", () => vi.advanceTimersByTime(15_000)],
  ["window-closed", () => window.destroy()],
])("a change that ends with %s may have been made", async (code, end) => {
  const message = expect.stringContaining("may have been made: read the song");
  const answer = expect(call(1, {}, { needsConsent: true })).rejects.toMatchObject({ code, message });
  end();
  await answer;
});

test("the user's time begins when a question can be seen, and ends before the call's", async () => {
  let closeDialog = () => {};
  window.uncovered = () =>
    new Promise((resolve) => {
      closeDialog = resolve;
    });
  const answer = call(1, { timeoutMs: 120_000, requireApproval: true });
  // The async form lets promises run as well, so that the call gets to `uncovered` and
  // `closeDialog` is set.
  await vi.advanceTimersByTimeAsync(100_000);
  expect(window.sent).toEqual([]);
  closeDialog();
  await vi.advanceTimersByTimeAsync(0);
  // The 100,000 ms behind the dialog cost nothing: the limit starts again once it closes, and
  // 120,000 less the margin of 5,000 leaves 115,000.
  const approval = { requireApproval: true, approvalBudgetMs: 115_000 };
  expect(window.sent).toMatchObject([["mcp:request", approval]]);
  respond(done(1));
  await answer;
});

test("a dialog that nobody closes ends the call with the reason", async () => {
  window.uncovered = () => new Promise(() => {});
  const answer = expect(call(1, { requireApproval: true })).rejects.toThrow("Tell them to close it");
  vi.advanceTimersByTime(15_000);
  await answer;
  expect(window.sent).toEqual([]);
});

test("after a refusal the user is left in peace for ten seconds, and may end the calls", async () => {
  const ask = () => call(1, { timeoutMs: 120_000, requireApproval: true });
  const answers = [ask(), ask(), ask()];
  // A refusal by the user is a successful response whose data says "rejected", so the call
  // resolves with it.
  const refusal = { text: "", data: { reason: "rejected" }, isError: true };
  const settle = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
  await settle(0);
  respond({ id: 1, ok: true, result: refusal });
  expect(await answers[0]).toEqual(refusal);
  await settle(9_999);
  expect(window.sent).toHaveLength(1);
  await settle(1);
  expect(window.sent[1]).toMatchObject(["mcp:request", { id: 2, approvalBudgetMs: 115_000 }]);

  respond({ id: 2, ok: true, result: refusal });
  await settle(5_000);
  const stopped = expect(answers[2]).rejects.toThrow("The MCP server stopped.");
  calls.rejectPendingCalls();
  await stopped;
  // The second pause runs out here. The third call was waiting for it, but has ended by then and
  // must not be sent.
  await settle(10_000);
  expect(window.sent).toHaveLength(2);
});

test("approval that is switched on holds for calls that wait", async () => {
  const terms = { timeoutMs: 15_000, requireApproval: false };
  const first = call(1);
  const second = calls.callRenderer({ client: "c", tool: "setFret", args: {}, terms: () => terms });
  // Both calls exist already, but the second reads this same object only when its turn comes.
  Object.assign(terms, { timeoutMs: 120_000, requireApproval: true });
  respond(done(1));
  await first;
  // Well past the old limit of 15,000 ms, so the call survives only if the new timeout holds too.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(window.sent[1]).toMatchObject(["mcp:request", { requireApproval: true }]);
  respond(done(2));
  expect(await second).toEqual({ text: "done 2" });
});

test("what can't be sent fails alone", async () => {
  vi.spyOn(window, "send").mockImplementationOnce(() => {
    throw new RangeError("Maximum call stack size exceeded");
  });
  await expect(call(1)).rejects.toThrow("call stack");
  const next = call(2);
  // The failed call used up id 1, since the id is given before the push.
  respond(done(2));
  expect(await next).toEqual({ text: "done 2" });
});
