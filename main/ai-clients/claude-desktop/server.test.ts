/*
 * Runs the extension's script as a child process against a real endpoint, whose window calls are
 * mocked, and speaks to it by standard input and output. The tests cover a server that is started
 * again, a wrong token, and another program on the port. For the last, a plain HTTP server records
 * the headers of each request, so that a test can show what the script has given away.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { expect, onTestFinished, test, vi } from "vitest";
import { connectClient } from "../../test/mcp-client.ts";
import { createMcpServer } from "../endpoint.ts";
import type { CallWindow } from "../window-calls.ts";

/**
 * Port 0 lets the system choose a free one; a given port lets a second server take the place of
 * the first.
 */
const startServer = async (port = 0) => {
  const call = vi.fn<CallWindow>(async () => ({ text: "done" }));
  const endpoint = createMcpServer({
    port,
    token: "T",
    appVersion: "",
    call,
    renderImage: vi.fn(),
    refusedOldExtension: vi.fn(),
  });
  await endpoint.start();
  // This runs also for a server that the test has stopped itself, so stop has to bear a second
  // call.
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
  // The number has to change with each tool that is added or removed.
  expect((await client.listTools()).tools).toHaveLength(27);
  // A name that starts with "get" makes the script note that the client has read, which is
  // expected again after the restart.
  await client.callTool({ name: "getValidation" });
  expect(first.call).toHaveBeenCalled();

  await first.stop();
  await expect(client.callTool({ name: "undo" })).rejects.toThrow("Open it and switch on the MCP server");
  // The script has its port from the environment it was started with, so the new server must
  // listen on the same one.
  const second = await startServer(first.port);
  // Some find the old session gone while others open a new one.
  const calls = Array.from({ length: 12 }, async (_, index) => {
    // The calls start 3 ms apart, from 0 to 33 ms, to spread them over the time in which the
    // session is renewed.
    await setTimeout(3 * index);
    return client.callTool({ name: "undo" });
  });
  for (const answer of await Promise.all(calls))
    expect(answer).toMatchObject({ content: [{ text: "done" }] });
  // A call answered with 404 is sent again, yet each has to reach the window exactly once.
  expect(second.call).toHaveBeenCalledTimes(calls.length);
  // It goes on as the same client, and says that it has read: the window may be another.
  const { client: name } = first.call.mock.lastCall![2];
  // The script draws its client name at random when it starts, so an equal name shows that it was
  // kept across sessions.
  for (const [, , options] of second.call.mock.calls)
    expect(options).toMatchObject({ client: name, hasRead: true });
});

test("a wrong token is named as such", async () => {
  const { port } = await startServer();
  // The script compares the server's proof with one made from its own token. With "old" they
  // differ, and it reports 401 before sending any token.
  await expect(connect(port, "old")).rejects.toThrow("does not accept the access token");
});

/** Another user's program on the port, with all that it has heard. */
const listenAsStranger = async (answer: (request: IncomingMessage, response: ServerResponse) => void) => {
  const heard: string[] = [];
  const stranger = createServer((request, response) => {
    heard.push(JSON.stringify(request.headers));
    answer(request, response);
  });
  stranger.listen(0, "127.0.0.1");
  await once(stranger, "listening");
  onTestFinished(() => void stranger.close());
  return { heard, stranger, port: (stranger.address() as AddressInfo).port };
};

test("a stranger on the port never hears the token", async () => {
  // Looks like a server that opens a session but gives no proof, at which the script stops.
  const { heard, port } = await listenAsStranger((_, response) =>
    response.setHeader("Mcp-Session-Id", "1").end("data: {}\n"),
  );
  await expect(connect(port, "T")).rejects.toThrow(`Another program answers on port ${port}`);
  // The one request is the challenge; the message itself never follows.
  expect(heard).toHaveLength(1);
  expect(heard[0]).not.toContain("Bearer");
});

test("a stranger who waits for the program, and hands its proof on, hears no token either", async () => {
  const { heard, stranger, port } = await listenAsStranger(async ({ headers }, response) => {
    // The port is free for the program, and the extension's connection stays.
    stranger.close();
    await startServer(port);
    // The server signs the challenge together with the ends of this fetch's connection. The script
    // expects the ends of its own connection, so the copied proof doesn't match.
    const proof = await fetch(`http://127.0.0.1:${port}/mcp`, { headers: headers as HeadersInit });
    for (const [name, value] of proof.headers)
      if (name.startsWith("quavrelle")) response.setHeader(name, value);
    response.end("data: {}\n");
  });
  await expect(connect(port, "T")).rejects.toThrow("does not accept the access token");
  expect(heard).toHaveLength(1);
  expect(heard[0]).not.toContain("Bearer");
});
