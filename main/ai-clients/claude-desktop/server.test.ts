import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { expect, onTestFinished, test, vi } from "vitest";
import { createMcpServer } from "../endpoint.ts";
import { server } from "./manifest.json";

const startServer = async (port = 0) => {
  const call = vi.fn(async () => ({ text: "done" }));
  const endpoint = createMcpServer({ port, token: "T", appVersion: "", call, renderImage: vi.fn() });
  await endpoint.start();
  onTestFinished(endpoint.stop);
  return { ...endpoint, call, port: endpoint.status().port! };
};

/** Runs the extension as Claude Desktop does, with what the user has typed in. */
const connect = async (port: number, token: string) => {
  const typed: Record<string, string> = {
    "${__dirname}/server/index.mjs": join(import.meta.dirname, "server.mjs"),
    "${user_config.port}": String(port),
    "${user_config.token}": token,
  };
  const { args, env } = server.mcp_config;
  const transport = new StdioClientTransport({
    command: process.execPath,
    args: args.map((text) => typed[text]!),
    env: Object.fromEntries(Object.entries(env).map(([name, text]) => [name, typed[text]!])),
  });
  const client = new Client({ name: "test", version: "1" });
  onTestFinished(() => client.close());
  await client.connect(transport);
  return client;
};

test("Claude Desktop has all tools, also after the program was started again", async () => {
  const first = await startServer();
  const client = await connect(first.port, "T");
  expect((await client.listTools()).tools).toHaveLength(27);
  await client.callTool({ name: "getValidation" });
  expect(first.call).toHaveBeenCalled();

  await first.stop();
  await expect(client.callTool({ name: "undo" })).rejects.toThrow("Open it and switch on the MCP server");
  const second = await startServer(first.port);
  expect(await client.callTool({ name: "undo" })).toMatchObject({ content: [{ text: "done" }] });
  expect(second.call).toHaveBeenCalledTimes(1);
});

test("a wrong token is named as such", async () => {
  const { port } = await startServer();
  await expect(connect(port, "old")).rejects.toThrow("does not accept the access token");
});
