/*
 * Checks usage counting from the inside out: rounding and event parsers as plain functions, the
 * backlog client with a fake Sender, the HTTP sender against a local server, and last a session
 * driven through a fake shell's channels. The client tests share createClient, which writes a
 * backlog file before the store loads it, so they begin with events left from an earlier run. In
 * the session test, events pass from the page's channels through startUsage to a Sender that
 * collects them.
 */
import { readFile, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { ipcChannels, type UsageEvent } from "@quavrelle/bridge";
import { expect, onTestFinished, test, vi } from "vitest";
import { dataFilesIn } from "../build.ts";
import { createDocumentChannels } from "../channels/channels.ts";
import { readAllSettings } from "../stores/settings.ts";
import { createFakeShell, temporaryFolder } from "../test/fake-shell.ts";
import { createBacklogStore, createHttpSender, createTelemetryClient, type Sender } from "./client.ts";
import { parseRendererUsageEvent, parseUsageEvent } from "./events.ts";
import { registerTelemetryChannels, roundCount, roundDurationSec, startUsage } from "./usage.ts";

test("counts and durations tell only their size", () => {
  // The largest of 5, 2 and 1 times a power of ten that still fits is taken: for 49 the power is
  // 10, 50 is too much and 20 fits. 10,000,000 is first cut to 1,000,000.
  const counts = [0, 1, 3, 7, 49, 999, 10_000_000, Number.NaN].map(roundCount);
  expect(counts).toEqual([0, 1, 2, 5, 20, 500, 1_000_000, 0]);
  // Half a step goes up, so 5 becomes 10 while 4 becomes 0. Infinity gives 0 and not the upper
  // limit, since it isn't finite.
  expect([4, 5, 1234.5, -1, Infinity].map(roundDurationSec)).toEqual([0, 10, 1230, 0, 0]);
});

// An extra prop fails by the number of keys, although kind is right. The schema object inherits
// toString, and with no props that name would fit if the parser looked beyond the schema's own
// keys.
test.each([
  [{ name: "file.open", props: { kind: "gp" } }, true, true],
  [{ name: "file.open", props: { kind: "gp", path: "/home" } }, false, false],
  [{ name: "file.open", props: { kind: "/home/song.gp" } }, false, false],
  [{ name: "session.end", props: { durationSec: 10, editsCount: 5 } }, true, false],
  [{ name: "session.end", props: { durationSec: 10, editsCount: 1_000_001 } }, false, false],
  [{ name: "toString", props: {} }, false, false],
  [null, false, false],
])("%j is an event: %s, of a page: %s", (value, isEvent, isPageEvent) => {
  expect([!!parseUsageEvent(value), !!parseRendererUsageEvent(value)]).toEqual([isEvent, isPageEvent]);
});

const opened: UsageEvent = { name: "file.open", props: { kind: "new" } };
const queued = (count: number) => Array.from({ length: count }, () => ({ ...opened, day: "2026-01-02" }));

const createClient = async (stored: unknown, send: Sender) => {
  const file = dataFilesIn(temporaryFolder()).usageBacklog;
  await writeFile(file, JSON.stringify(stored));
  const warn = vi.fn();
  const backlog = createBacklogStore(file, warn);
  await backlog.load();
  // An object, so that a test can withdraw permission later: isAllowed reads it at each call.
  const allowed = { now: true };
  const client = createTelemetryClient({
    send,
    backlog,
    warn,
    isAllowed: () => allowed.now,
    installId: () => "id",
  });
  // Awaits backlog.idle() before reading; a missing file counts as no events.
  const kept = async () => {
    await backlog.idle();
    return JSON.parse(await readFile(file, "utf8").catch(() => "[]")).length;
  };
  return { client, warn, allowed, kept };
};

test("a long backlog leaves in batches, and what a failure stops stays for the next time", async () => {
  const sizes: number[] = [];
  const send = vi.fn<Sender>(async ({ events }) => void sizes.push(events.length));
  const { client, kept, warn } = await createClient([...queued(1200), { day: "2026-01-02" }], send);
  // The two Once answers replace the recording function, so sizes shows the second flush alone.
  send.mockResolvedValueOnce().mockRejectedValueOnce(new Error("offline"));
  await client.flush();
  expect(warn).toHaveBeenCalledExactlyOnceWith("telemetry: send failed (300 events kept): Error: offline");
  // 300 fits a backlog cut to 500 with a first batch of 200 gone. The new event makes 301, sent as
  // 200 and 101.
  expect(await kept()).toBe(300);
  client.record(opened);
  await client.flush();
  expect(sizes).toEqual([200, 101]);
  expect(await kept()).toBe(0);
});

test("switched off while a batch is on its way: it is stopped, and nothing comes back", async () => {
  // Settles only when aborted, so the flush hangs until the discard below.
  const send: Sender = (_, signal) =>
    new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)));
  const { client, kept, allowed, warn } = await createClient(queued(3), send);
  const flushed = client.flush();
  await expect.poll(kept).toBe(3);
  // The same order as in setEnabled: permission goes first, then the discard.
  allowed.now = false;
  client.discard();
  await flushed;
  expect(await kept()).toBe(0);
  expect(warn).not.toHaveBeenCalled();
});

test("a batch is one POST, and any answer but success fails", async () => {
  const seen: unknown[] = [];
  const server = createServer(async (request, response) => {
    const body = (await request.toArray()).join("");
    seen.push([
      request.method,
      request.headers["content-type"],
      request.headers["user-agent"],
      JSON.parse(body),
    ]);
    // The request is already in seen here, so the first gets 204 and later ones 503.
    response.writeHead(seen.length === 1 ? 204 : 503).end();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  const send = createHttpSender(`http://127.0.0.1:${(server.address() as AddressInfo).port}/api/usage`, 5000);
  const batch = { installId: "id", events: queued(1) };
  await send(batch, new AbortController().signal);
  expect(seen).toEqual([["POST", "application/json", "Quavrelle", batch]]);
  await expect(send(batch, new AbortController().signal)).rejects.toThrow("usage endpoint answered 503");
});

test("a session: counted once for each feature, told to the page, ended with its size", async () => {
  const { shell, request, notice } = createFakeShell();
  const files = dataFilesIn(shell.app.dataDirectory());
  const sent: UsageEvent[] = [];
  const send: Sender = async ({ events }) => void sent.push(...events);
  const usage = startUsage({ files, log: shell.log, send });
  registerTelemetryChannels(
    createDocumentChannels(shell.channels, () => true),
    usage,
    shell.log,
  );
  const window = await shell.createWindow({ width: 1, height: 1 });
  const control = (action: string, enabled?: boolean) =>
    request(window, ipcChannels.telemetryControl, { action, enabled });

  for (let time = 0; time < 3; time += 1)
    notice(window, ipcChannels.telemetryRecord, { name: "feature.use", props: { feature: "pedalboard" } });
  notice(window, ipcChannels.telemetryRecord, {
    name: "session.end",
    props: { durationSec: 0, editsCount: 0 },
  });
  expect(shell.log.warn).toHaveBeenCalledWith("telemetry: dropped a malformed event from the renderer");
  // Control answers only after the start has ended. Edits counted before that are dropped, as they
  // have no buffer, so the loop below must come after this await.
  expect(await control("status")).toEqual({ available: true, enabled: true, showNotice: true });
  expect(await control("dismissNotice")).toMatchObject({ showNotice: false });
  for (let edit = 0; edit < 7; edit += 1) notice(window, ipcChannels.telemetryCountEdit);
  await usage.endSession();
  expect(sent.map(({ name }) => name)).toEqual(["session.start", "feature.use", "session.end"]);
  expect(sent[0]?.props).toMatchObject({ version: "1.1.1", firstLaunch: true });
  // Seven edits round down to 5; the duration is 0 as long as the session lasts under five
  // seconds.
  expect(sent[2]?.props).toEqual({ durationSec: 0, editsCount: 5 });

  expect(await control("setEnabled", false)).toMatchObject({ enabled: false });
  expect(await readAllSettings(files.settings)).toEqual({ "telemetry.enabled": false });
  await usage.endSession();
  expect(sent).toHaveLength(3);
});
