import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { expect, onTestFinished, test, vi } from "vitest";
import { connectClient } from "../../test/mcp-client.ts";
import { createMcpServer } from "../endpoint.ts";

const startServer = async (port = 0) => {
  const call = vi.fn(async () => ({ text: "done" }));
  const endpoint = createMcpServer({ port, token: "T", appVersion: "", call, renderImage: vi.fn() });
  await endpoint.start();
  onTestFinished(endpoint.stop);
  return { ...endpoint, call, port: endpoint.status().port! };
};

/** Runs the extension as Claude Desktop does. */
const connect = (port: number, token: string) =>
  connectClient(
    new StdioClientTransport({
      command: process.execPath,
      args: [join(import.meta.dirname, "server.mjs")],
      env: { QUAVRELLE_PORT: String(port), QUAVRELLE_TOKEN: token },
    }),
  );

test("Claude Desktop has all tools, also after the program was started again", async () => {
  const first = await startServer();
  const client = await connect(first.port, "T");
  expect((await client.listTools()).tools).toHaveLength(27);
  await client.callTool({ name: "getValidation" });
  expect(first.call).toHaveBeenCalled();

  await first.stop();
  await expect(client.callTool({ name: "undo" })).rejects.toThrow("Open it and switch on the MCP server");
  const second = await startServer(first.port);
  // Some find the old session gone while others open a new one.
  const calls = Array.from({ length: 12 }, async (_, index) => {
    await setTimeout(3 * index);
    return client.callTool({ name: "undo" });
  });
  for (const answer of await Promise.all(calls))
    expect(answer).toMatchObject({ content: [{ text: "done" }] });
  expect(second.call).toHaveBeenCalledTimes(calls.length);
});

test("a wrong token is named as such", async () => {
  const { port } = await startServer();
  await expect(connect(port, "old")).rejects.toThrow("does not accept the access token");
});

test("a stranger on the port never hears the token", async () => {
  const heard: string[] = [];
  const stranger = createServer((request, response) => {
    heard.push(JSON.stringify(request.headers));
    response.setHeader("Mcp-Session-Id", "1").end("data: {}\n");
  });
  stranger.listen(0, "127.0.0.1");
  await once(stranger, "listening");
  onTestFinished(() => void stranger.close());
  const { port } = stranger.address() as AddressInfo;
  await expect(connect(port, "secret")).rejects.toThrow(`Another program answers on port ${port}`);
  expect(heard).toHaveLength(1);
  expect(heard[0]).not.toContain("secret");
});
