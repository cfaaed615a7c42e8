/*
 * Runs the whole program and drives its server for AI clients from outside, as a real client
 * would. The helpers pick an unused port, start the server through the page's own bridge and wrap
 * a protocol client so that a tool call gives back its text and its structured data. The tests
 * then follow three paths: writing and exporting a tune, asking the user for consent, and
 * installing the exported extension. Calls that wait for the user are started without await, so
 * that the test can press the button they wait for.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { dirname, join } from "node:path";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import type { McpControlRequest } from "@quavrelle/bridge";
import { expect, test } from "vitest";
import { acceptName, beginSong } from "../../e2e/editor.ts";
import { type Program, startForTest } from "../../e2e/program.ts";
import { readZip } from "../../packages/gp/src/zip/read.ts";
import { connectClient, httpTransport } from "../test/mcp-client.ts";

const firstBeat = { trackIndex: 0, barIndex: 0, beatIndex: 0 };

/**
 * The callback runs inside the page, where quavrelle is a global, so the request is passed as an
 * argument instead of being captured from this scope.
 */
const control = ({ document }: Program, request: McpControlRequest) =>
  document.evaluate((given) => quavrelle!.mcp.control(given), request);

/**
 * Listening on port 0 lets the system choose an unused port. The promise resolves only after the
 * probe has closed, so the program can then listen there itself.
 */
const freePort = () =>
  new Promise<number>((resolve) => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const { port } = server.address() as { port: number };
      server.close(() => resolve(port));
    });
  });

const connect = async (transport: object) => {
  const client = await connectClient(transport);
  return {
    client,
    call: async (name: string, args = {}) => {
      const { content, structuredContent } = await client.callTool({ name, arguments: args });
      const data = structuredContent as { focus: typeof firstBeat; height: number };
      return { text: (content as { text: string }[])[0]!.text, data };
    },
    read: async (uri: string) => (await client.readResource({ uri })).contents[0] as { text: string },
  };
};

/** The program with its server on, and a client that may use it. */
const startWithClient = async () => {
  const program = await startForTest();
  // The port is set before the start, so the url returned by the start already carries it.
  await control(program, { action: "setPort", port: await freePort() });
  const { url, port, token } = await control(program, { action: "start" });
  const connection = await connect(httpTransport(url!, token));
  return { program, port, token, ...connection };
};

test("a client writes a tune in a program that has just started, sees it and exports it", async () => {
  const { program, call, read } = await startWithClient();
  let at = firstBeat;
  for (const fret of [3, 5, 7, 8, 12]) {
    // The first beat is there already; for later frets insertBeat returns the address of the new
    // beat in focus, and setFret writes to it.
    if (fret !== 3) at = (await call("insertBeat", at)).data.focus;
    expect((await call("setFret", { ...at, string: 2, fret, duration: "quarter" })).text).toMatch(/^applied/);
  }
  const { text } = await read("song://current/ascii?trackIndex=0&fromBar=0&toBar=7");
  // Four quarter notes fill the first bar, so the fifth, fret 12, lands in the second.
  expect(text).toContain("B|3-5-7-8-|12-|");
  await program.document.locator(".score-surface canvas").first().waitFor();

  expect((await call("getScoreImage")).data.height).toBeGreaterThan(100);

  const path = join(program.home, "tune.mid");
  expect((await call("exportMidi", { path })).text).toBe(`exported MIDI to ${path}`);
  const written = readFileSync(path);
  // The call leaves out overwrite, which defaults to false, so the second export must fail and
  // leave the bytes as they were.
  expect((await call("exportMidi", { path })).text).toContain("File already exists");
  expect(readFileSync(path)).toEqual(written);
});

test("edits wait for the user's consent, and end with the server", async () => {
  const { program, call, read } = await startWithClient();
  const { document } = program;
  await beginSong(program);
  await control(program, { action: "setRequireApproval", requireApproval: true });
  const setFret = (fret: number) => call("setFret", { ...firstBeat, string: 1, fret });
  // Without exact, "Approve" would also match the button "Don’t Approve".
  const answer = (name: string) => document.getByRole("button", { name, exact: true }).click();
  const song = async () => (await read("song://current")).text;
  const untouched = await song();

  // Awaiting here would block the test, as the reply comes only after the button is pressed.
  const refused = setFret(5);
  await answer("Don’t Approve");
  expect((await refused).text).toContain("the user did not approve the change");
  expect(await song()).toBe(untouched);

  await document.getByRole("textbox", { name: "Beat Text" }).pressSequentially("riff");
  const approved = setFret(7);
  await answer("Approve");
  expect((await approved).text).toMatch(/^applied/);
  const edited = await song();
  // Only fret 7 is there, so the refused fret 5 left no trace.
  expect(JSON.parse(edited).tracks[0].bars[0].voices[0].beats[0].notes).toEqual([{ string: 1, fret: 7 }]);

  const left = [1, 2, 3].map(setFret);
  await document.getByRole("button", { name: "Approve", exact: true }).waitFor();
  await control(program, { action: "stop" });
  // Promise.all keeps the order of the calls. The first already had its dialog open when the
  // server stopped, so its outcome is reported as uncertain; the two behind it are told just that
  // the server stopped.
  const [asked, ...waiting] = await Promise.all(left);
  expect(asked).toMatchObject({ text: expect.stringContaining("may have been made: read the song") });
  expect(asked!.data).not.toHaveProperty("applied");
  for (const { text } of waiting) expect(text).toBe("The MCP server stopped.");
  await document.getByRole("button", { name: "Approve", exact: true }).waitFor({ state: "detached" });
});

test("the saved extension gives Claude Desktop all tools", async () => {
  const { program, port, token } = await startWithClient();
  // Not awaited yet, because the export finishes only after acceptName has dealt with the file
  // name.
  const saved = program.document.evaluate(() => quavrelle!.mcp.exportExtension());
  await acceptName(program);
  const bundle = readFileSync((await saved)!.path);
  const folder = join(program.home, "extension");
  for (const { name, data } of await readZip(bundle)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), data);
  }
  // The keys are the names that the manifest writes inside ${…}, so ${user_config.port} becomes
  // the port of the running server.
  const typed: Record<string, unknown> = {
    __dirname: folder,
    "user_config.port": port,
    "user_config.token": token,
  };
  const manifest = readFileSync(join(folder, "manifest.json"), "utf8");
  const { icon, server } = JSON.parse(manifest.replaceAll(/\$\{(.+?)\}/g, (_, name) => String(typed[name])));
  expect([icon, server.entry_point].map((name) => existsSync(join(folder, name)))).toEqual([true, true]);

  // Starts the extension with the command from its own manifest, so the calls below pass through
  // it to the program.
  const { client, call } = await connect(new StdioClientTransport(server.mcp_config));
  expect((await client.listTools()).tools).toHaveLength(27);
  expect((await call("setFret", { ...firstBeat, string: 1, fret: 3 })).text).toMatch(/^applied/);
});
