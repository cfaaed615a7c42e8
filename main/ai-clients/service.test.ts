import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { ipcChannels, type McpServiceState } from "@quavrelle/bridge";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createDocumentChannels } from "../channels/channels.ts";
import { createFakeShell, type FakeShell, type FakeWindow, temporaryFolder } from "../test/fake-shell.ts";
import { connectClient, httpTransport } from "../test/mcp-client.ts";
import { initializeMcpService } from "./service.ts";

let folder: string;
let settingsFile: string;
let fake: FakeShell;
let window: FakeWindow;
let service: ReturnType<typeof initializeMcpService>;
const usage = { record: vi.fn(), countEdit: vi.fn(), control: vi.fn(), endSession: vi.fn() };

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  folder = temporaryFolder();
  settingsFile = join(folder, "settings.json");
});

/** Starts the service on these settings. It ends with the test. */
const start = async (settings: object) => {
  await writeFile(settingsFile, JSON.stringify({ version: 1, values: settings }));
  fake = createFakeShell();
  const { shell } = fake;
  window = (await shell.createWindow({ width: 1, height: 1 })) as FakeWindow;
  const saveDialog = vi.fn(async () => ({ path: join(folder, "saved.mcpb") }));
  service = initializeMcpService({
    settingsFile,
    usage,
    saveDialog,
    sandboxed: false,
    shell: { ...shell, app: { ...shell.app, resourcesDirectory: folder } },
    channels: createDocumentChannels(shell.channels, () => true),
    delivery: { readyDeliveryWindow: () => window, whenReady: (act) => act() },
  });
  onTestFinished(async () => {
    await control("stop");
  });
  return control("status");
};

const control = (action: string, more = {}): Promise<McpServiceState> =>
  fake.request(window, ipcChannels.mcpControl, { action, ...more }) as Promise<McpServiceState>;

const stored = async () => JSON.parse(await readFile(settingsFile, "utf8")).values;

const freePort = async () => {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  return { port, release: () => new Promise((resolve) => server.close(resolve)) };
};

const connect = ({ url, token }: McpServiceState) => connectClient(httpTransport(url!, token));

test("off until the user enables it, with a token that is made and kept before anybody can connect", async () => {
  expect(await start({})).toEqual({
    enabled: false,
    running: false,
    configuredPort: 4747,
    port: null,
    url: null,
    token: "",
    requireApproval: false,
  });
  const { port, release } = await freePort();
  await release();
  await control("setPort", { port });
  const state = await control("start");
  expect(state).toMatchObject({ enabled: true, running: true, url: `http://127.0.0.1:${port}/mcp` });
  expect(state.token).toMatch(/^[\w-]{43}$/);
  expect(await stored()).toEqual({ "mcp.enabled": true, "mcp.port": port, "mcp.token": state.token });
  expect(usage.record).toHaveBeenCalledWith({ name: "feature.use", props: { feature: "mcp" } });
  expect(await control("stop")).toMatchObject({ enabled: false, running: false, token: state.token });
});

test.each([
  ["setPort", { port: 1023 }, "Port must be an integer between 1024 and 65535"],
  ["setPort", { port: 65_536 }, "Port must be an integer between 1024 and 65535"],
  ["setPort", { port: "4747" }, "Port must be an integer between 1024 and 65535"],
  ["setRequireApproval", { requireApproval: "true" }, "requireApproval must be true or false"],
  ["restart", {}, "Unknown action: restart"],
])("%s with %j is refused", async (action, more, detail) => {
  const before = await start({ "mcp.port": 80 });
  expect(before.configuredPort).toBe(80);
  expect(await control(action, more)).toEqual({ ...before, error: { kind: "failed", detail } });
});

test("a taken port is named, and another one brings the server up", async () => {
  const { port, release } = await freePort();
  onTestFinished(async () => void (await release()));
  const taken = { enabled: true, running: false, error: { kind: "port-in-use", port } };
  expect(await start({ "mcp.enabled": true, "mcp.port": port })).toMatchObject(taken);
  expect(await control("start")).toMatchObject(taken);
  const other = await freePort();
  await other.release();
  expect(await control("setPort", { port: other.port })).toMatchObject({ running: true, port: other.port });
  expect(await control("status")).not.toHaveProperty("error");
});

test("a new token ends all sessions and the old token", async () => {
  const old = await start({ "mcp.enabled": true, "mcp.port": 0, "mcp.token": "old" });
  const client = await connect(old);
  const state = await control("regenerateToken");
  expect(state.token).not.toBe("old");
  await expect(connect({ ...state, token: "old" })).rejects.toThrow("Invalid access token");
  await connect(state);
  await expect(client.ping()).rejects.toThrow();
});

test("whoever waits when the server stops is told so, and nothing more reaches the song", async () => {
  const state = await start({ "mcp.enabled": true, "mcp.port": 0, "mcp.requireApproval": true });
  const client = await connect(state);
  const calls = [1, 2, 3].map(() => client.callTool({ name: "undo" }));
  // Answered once the calls before it have been taken in.
  await client.ping();
  expect(window.sent[0]).toMatchObject(["mcp:request", { tool: "undo", requireApproval: true }]);
  await control("stop");
  const answers = await Promise.all(calls);
  const stopped = { message: "The MCP server stopped.", applied: false, error: "internal" };
  expect(answers.map(({ structuredContent }) => structuredContent)).toEqual([
    { message: expect.stringContaining("may have been made: read the song"), error: "internal" },
    stopped,
    stopped,
  ]);
  expect(window.sent.map(([channel]) => channel)).toEqual(["mcp:request", "mcp:cancel"]);
});

test("a stop that is asked for during a start holds", async () => {
  await start({ "mcp.port": 0 });
  const states = await Promise.all([control("start"), control("start"), control("stop")]);
  expect(states.map(({ running }) => running)).toEqual([true, true, false]);
  expect(states[0]!.port).toBe(states[1]!.port);
  expect(await control("status")).toMatchObject({ enabled: false, running: false });
});

test("approval that the settings ask for holds, also when they could not be read at first", async () => {
  await start({});
  await rm(settingsFile);
  await mkdir(settingsFile);
  await service.resume();
  await rm(settingsFile, { recursive: true });
  await writeFile(settingsFile, '{"values":{"mcp.port":0,"mcp.requireApproval":true}}');
  const client = await connect(await control("start"));
  client.callTool({ name: "undo" }).catch(() => {});
  await expect.poll(() => window.sent[0]).toMatchObject([{}, { requireApproval: true }]);
});

test("a quit stops it, and a cancelled quit starts it again", async () => {
  await start({ "mcp.enabled": true, "mcp.port": 0 });
  for (const _ of [1, 2]) {
    fake.emit("before-quit");
    expect(await control("status")).toMatchObject({ enabled: true, running: false });
    await service.resume();
    expect(await control("status")).toMatchObject({ enabled: true, running: true });
  }
});

test("an extension of an earlier version gets no proof, and the user hears of it once", async () => {
  const { url } = await start({ "mcp.enabled": true, "mcp.port": 0 });
  for (const _ of [1, 2]) {
    const { status, headers } = await fetch(url!, { headers: { "Quavrelle-Challenge": "c" } });
    expect(status).toBe(401);
    expect([...headers.keys()].filter((name) => name.includes("proof"))).toEqual([]);
  }
  expect(fake.shell.dialogs.message).toHaveBeenCalledOnce();
});

test("the extension for Claude Desktop is copied as it is", async () => {
  await start({});
  await expect(fake.request(window, ipcChannels.mcpExportExtension)).rejects.toThrow("ENOENT");
  await mkdir(join(folder, "claude-desktop"));
  await writeFile(join(folder, "claude-desktop/quavrelle.mcpb"), "zip");
  const path = join(folder, "saved.mcpb");
  expect(await fake.request(window, ipcChannels.mcpExportExtension)).toEqual({ path });
  expect(await readFile(path, "utf8")).toBe("zip");
});
