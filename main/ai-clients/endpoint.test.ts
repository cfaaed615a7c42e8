/*
 * Starts the endpoint on a free port before each test and speaks to it in two ways. Plain HTTP
 * requests check what is refused and with which status; an MCP client checks tools, defaults,
 * limits, results and resources. The window and the drawing are mocks shared by the tests, so the
 * endpoint's own part is seen through what they are called with and how their answers come back.
 */
import { once } from "node:events";
import { type RequestOptions, request } from "node:http";
import { text } from "node:stream/consumers";
import type { ToolPayload } from "@quavrelle/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import { connectClient, httpTransport } from "../test/mcp-client.ts";
import { createMcpServer, type McpEndpoint } from "./endpoint.ts";
import { McpPortInUseError, McpTimeoutError } from "./errors.ts";

const token = "the-token";
const call = vi.fn();
const image = { base64: "cG5n", width: 1400, height: 300, byteLength: 3, partials: 2 };
const renderImage = vi.fn(async () => image);

const refusedOldExtension = vi.fn();

let server: McpEndpoint;
let port: number;

beforeEach(async () => {
  // The reset drops recorded calls as well as answers set by an earlier test, such as a promise
  // that never settles. renderImage is not reset here, so a test that changes it affects those
  // after it.
  call.mockReset().mockResolvedValue({ text: "done" });
  server = createMcpServer({ port: 0, token, appVersion: "1.2.3", call, renderImage, refusedOldExtension });
  port = (await server.start()).port!;
  // Vitest runs the returned function after the test.
  return () => server.stop();
});

const connect = () => connectClient(httpTransport(`http://127.0.0.1:${port}/mcp`, token));

/**
 * The message that is taken without a session, so a 200 for it shows that a request passed the
 * checks before.
 */
const initialize = JSON.stringify({
  jsonrpc: "2.0",
  id: 1,
  method: "initialize",
  params: { protocolVersion: "2025-06-18", capabilities: {}, clientInfo: { name: "test", version: "1" } },
});

/** What a plain request is answered. The headers are those of a client that may ask, changed as given. */
const ask = async (
  headers: Record<string, string | string[] | undefined>,
  { body = "", ...options }: RequestOptions & { body?: string | Buffer } = {},
) => {
  // The host has to carry the port, or the request is refused with 403. The given headers come
  // last and replace these.
  const all = {
    Host: `127.0.0.1:${port}`,
    Authorization: `Bearer ${token}`,
    Accept: "application/json, text/event-stream",
    "Content-Type": "application/json",
    ...headers,
  };
  // Undefined takes a default header away, as the row without a token does.
  const given = Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined));
  const sent = request({ port, path: "/mcp", method: "POST", headers: given as never, ...options });
  // The server may close the connection while a large body is still going out. Once the response
  // has arrived nothing else listens for that error, and it would be thrown as uncaught.
  sent.on("error", () => {});
  sent.end(body);
  const [response] = await once(sent, "response");
  const answer = await text(response);
  // Refusals are JSON objects; an event stream doesn't start with a brace and gives no message.
  const message = answer.startsWith("{") ? JSON.parse(answer).error?.message : undefined;
  return { status: response.statusCode, headers: response.headers, message };
};

// Each row departs from a request that ask would send, and names the status and a part of the
// message. The first row lacks a token too and still gets 404, so the path is checked before the
// token.
test.each([
  ["another path", { Authorization: undefined }, { path: "/x" }, 404, "No endpoint is served"],
  ["a trailing slash", {}, { path: "/mcp/" }, 404, "No endpoint is served"],
  ["a query", {}, { path: "/mcp?a", body: initialize }, 200, undefined],
  ["a foreign host", { Host: "evil:4747" }, {}, 403, "Host / Origin"],
  ["a host without its port", { Host: "localhost" }, {}, 403, "Host / Origin"],
  ["a hidden origin", { Origin: "null" }, {}, 403, "Host / Origin"],
  ["no token", { Authorization: undefined }, {}, 401, "Invalid access token"],
  ["a longer token", { Authorization: `Bearer ${token}x` }, {}, 401, "Invalid access token"],
  ["a lower-case scheme", { Authorization: `bearer ${token}` }, {}, 401, "Invalid access token"],
  ["two spaces", { Authorization: `Bearer  ${token}` }, {}, 401, "Invalid access token"],
  ["an old session", { "Mcp-Session-Id": "old" }, { body: "{}" }, 404, "may have restarted"],
  ["an old session's stream", { "Mcp-Session-Id": "old" }, { method: "GET" }, 404, "Session not found"],
  ["no session", {}, { body: '{"jsonrpc":"2.0","id":1,"method":"tools/list"}' }, 400, "Only initialize"],
  ["a stream without session", {}, { method: "GET" }, 400, "Missing Mcp-Session-Id"],
  ["an empty body", {}, {}, 400, "not valid JSON"],
])("%s", async (_, headers, options, status, message) => {
  const answer = await ask(headers, options);
  expect(answer.status).toBe(status);
  if (message) expect(answer.message).toContain(message);
  // The header belongs to 401 alone; the other answers must not have it.
  expect(answer.headers["www-authenticate"]).toBe(status === 401 ? "Bearer" : undefined);
});

test("names of this computer are heard in any case", async () => {
  // The host is in capitals and the origin is the IPv6 loopback address; both count as this
  // computer.
  const headers = { Host: `LOCALHOST:${port}`, Origin: `http://[::1]:${port}` };
  expect((await ask(headers, { body: initialize })).status).toBe(200);
});

// The limit is 8 MiB, or 8,388,608 bytes, and that size is still taken. One byte more gives 413 on
// a connection that stays, while at 40 MiB the connection is closed too.
test.each([
  ["8 MiB", 8, 0, 400, "keep-alive"],
  ["one byte more", 8, 1, 413, "keep-alive"],
  ["40 MiB", 40, 0, 413, "close"],
])("a body of %s", async (_, mebibytes, more, status, connection) => {
  // JSON allows spaces after a value, so the padded body still parses as {}.
  const body = Buffer.alloc(mebibytes * 1024 * 1024 + more, " ");
  body.write("{}");
  const answer = await ask({}, { body });
  // Here 400 means that the size was accepted: the body was read, then refused because it neither
  // has a session nor opens one.
  expect([answer.status, answer.headers.connection]).toEqual([status, connection]);
});

test("the 33rd session takes the place of the one that was not used for longest", async () => {
  const clients = [];
  // Opened one after another, so the first client is the one unused for longest until it pings.
  for (let count = 0; count < 32; count += 1) clients.push(await connect());
  // This use moves the first client to the back of the queue, which leaves the second as the next
  // to go.
  await clients[0]!.ping();
  await connect();
  await expect(clients[1]!.ping()).rejects.toThrow("Session not found");
  // The first client is still served, so the session was chosen by last use and not by age.
  await clients[0]!.ping();
});

test("a taken port is named", async () => {
  // The port is held by the server that beforeEach started.
  const second = createMcpServer({ port, token, appVersion: "", call, renderImage, refusedOldExtension });
  await expect(second.start()).rejects.toEqual(new McpPortInUseError(port));
  // A failed start must leave no port or address behind in the status.
  expect(second.status()).toEqual({ running: false, port: null, url: null });
});

test("clients see 27 tools, whose defaults are filled in and whose limits hold", async () => {
  const client = await connect();
  const { tools } = await client.listTools();
  // The snapshot fixes the order as well as the names. A new tool changes it, and also the count
  // that the extension's test expects.
  expect(tools.map(({ name }) => name)).toMatchInlineSnapshot(`
    [
      "ping",
      "getSongMetadata",
      "getTracksSummary",
      "getValidation",
      "getBarRange",
      "getExportWarnings",
      "getScoreImage",
      "setSongInfo",
      "addTrack",
      "setFret",
      "addPitchedNote",
      "addPercussionNote",
      "insertBeat",
      "undo",
      "redo",
      "setTimeSignature",
      "setKeySignature",
      "insertBar",
      "deleteBar",
      "setTuning",
      "setNoteEffects",
      "setBend",
      "save",
      "exportGp",
      "exportMidi",
      "exportAudio",
      "replaceDocument",
    ]
  `);
  // Leaves voiceIndex out, which the schema fills in with 0.
  const beat = { trackIndex: 0, barIndex: 0, beatIndex: 0 };
  // Each entry has the tool, the arguments sent, and the defaults that the window must receive in
  // addition.
  const accepted: [string, object, object][] = [
    ["setFret", { ...beat, string: 1, fret: 3 }, { voiceIndex: 0 }],
    ["setKeySignature", { trackIndex: 0, barIndex: 0, accidentals: 1 }, { mode: "major" }],
    ["setTuning", { trackIndex: 0, tuning: [40, 45, 50] }, { outOfRange: "delete" }],
    ["exportMidi", { path: "/a.mid" }, { overwrite: false }],
    ["setNoteEffects", { ...beat, string: 1, harmonic: null, tie: false }, {}],
    ["setBend", { ...beat, string: 1, type: null }, {}],
    ["undo", {}, {}],
  ];
  for (const [name, args, defaults] of accepted) {
    await client.callTool({ name, arguments: { ...args } });
    const options = { client: expect.any(String), needsConsent: true, signal: expect.any(AbortSignal) };
    // Compares the options exactly but lets the arguments have further keys, such as defaults that
    // are not listed above.
    expect(call).toHaveBeenLastCalledWith(name, expect.objectContaining({ ...args, ...defaults }), options);
  }
  await client.callTool({ name: "exportAudio", arguments: { path: "/a.wav" } });
  // Writing audio may take longer than other calls, so this one waits at least three minutes.
  expect(call.mock.lastCall![2]).toMatchObject({ minTimeoutMs: 180_000 });

  // Forgets the calls so far but keeps the answer, so that the last line of the test can show that
  // no refused call reached the window.
  call.mockClear();
  // Each entry breaks one rule, often next to a case accepted above: three strings pass and two
  // don't, harmonic may be null and tie may not, and setBend takes a null type but not a missing
  // one.
  const refused: [string, object][] = [
    ["setFret", { ...beat, voiceIndex: 4, string: 1, fret: 3 }],
    ["setTimeSignature", { trackIndex: 0, barIndex: 0, numerator: 4, denominator: 3 }],
    ["setTuning", { trackIndex: 0, tuning: [40, 45] }],
    ["setNoteEffects", { ...beat, string: 1, tie: null }],
    ["setBend", { ...beat, string: 1 }],
    ["replaceDocument", { song: {}, confirm: false }],
    ["replaceDocument", { song: [], confirm: true }],
    ["getScoreImage", { scale: 3 }],
    // What a tool doesn't know would be passed over in silence.
    ["setSongInfo", { title: "Blues", tempo: 160 }],
    ["insertBar", { trackIndex: 0, barIndex: 0, count: 4 }],
    ["undo", { steps: 2 }],
  ];
  for (const [name, args] of refused) {
    const result = await client.callTool({ name, arguments: { ...args } });
    // A refusal is a result with isError, not a rejected promise. The second argument of expect
    // names the tool when the check fails.
    expect(result, name).toMatchObject({ isError: true });
  }
  expect(call).not.toHaveBeenCalled();
});

test("a song reaches the window with every key that it has", async () => {
  const client = await connect();
  // JSON.parse makes "__proto__" an ordinary key. In an object literal it would set the prototype,
  // and the test would have nothing to look for.
  const song = JSON.parse('{"__proto__":1,"tracks":[{"__proto__":2}]}');
  await client.callTool({ name: "replaceDocument", arguments: { song, confirm: true } });
  // The text holds own keys only, so a key lost on the way at either depth would show as a
  // difference.
  expect(JSON.stringify(call.mock.lastCall![1].song)).toBe(JSON.stringify(song));
});

test("answers and failures both arrive as results", async () => {
  const client = await connect();
  const payload: ToolPayload = { text: "nothing changed", data: { applied: false }, isError: true };
  // The answers are used up in order: the first for undo, the rejection for getValidation.
  call.mockResolvedValueOnce(payload).mockRejectedValueOnce(new McpTimeoutError(15_000));
  // The window's text becomes message beside the fields of data, and data is repeated as JSON text
  // for clients that read content alone.
  expect(await client.callTool({ name: "undo" })).toEqual({
    content: [
      { type: "text", text: "nothing changed" },
      { type: "text", text: '{"applied":false}' },
    ],
    structuredContent: { message: "nothing changed", applied: false },
    isError: true,
  });
  // The number is the limit given to the error above. The client gets it as a result with the code
  // "timeout".
  const message = "Quavrelle did not respond within 15000ms.";
  expect(await client.callTool({ name: "getValidation" })).toEqual({
    content: [
      { type: "text", text: message },
      { type: "text", text: '{"applied":false,"error":"timeout"}' },
    ],
    structuredContent: { applied: false, error: "timeout", message },
    isError: true,
  });
  // Ping answers without the window. The empty message leaves the sentence as it is but is kept as
  // echo.
  expect(await client.callTool({ name: "ping", arguments: { message: "" } })).toEqual({
    content: [{ type: "text", text: "Connected to the Quavrelle 1.2.3 MCP server." }],
    structuredContent: { ok: true, appVersion: "1.2.3", echo: "" },
  });
});

test("a client that has gone no longer waits for its calls", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const client = await connect();
  // Never settles, so nothing but the abort signal can end the wait.
  call.mockReturnValue(new Promise(() => {}));
  // Not awaited, because it can't finish before the client closes; the catch keeps its rejection
  // from being reported as unhandled.
  client.callTool({ name: "undo" }).catch(() => {});
  await expect.poll(() => call).toHaveBeenCalled();
  // Taken before the client closes, to watch the signal of exactly this call.
  const { signal } = call.mock.lastCall![2];
  await client.close();
  await expect.poll(() => signal.aborted).toBe(true);
});

// In the last row the first toBar counts, 2.5 is no integer and trackIndex is blank, so just toBar
// 7 is left.
test.each([
  ["", {}],
  ["?toBar=7&fromBar=0&trackIndex=1", { trackIndex: 1, fromBar: 0, toBar: 7 }],
  ["?toBar=7&toBar=9&fromBar=2.5&trackIndex=", { toBar: 7 }],
])("parameters of a resource: %j", async (query, range) => {
  const client = await connect();
  const uri = `song://current/ascii${query}`;
  // The address comes back as it was asked for, query included.
  expect(await client.readResource({ uri })).toEqual({
    contents: [{ uri, mimeType: "text/plain", text: "done" }],
  });
  expect(call).toHaveBeenLastCalledWith("readSongAscii", range, expect.anything());
});

test("the score as a picture, by tool and by address", async () => {
  const client = await connect();
  const render = {
    tracks: "all",
    startBar: 1,
    barCount: 8,
    scale: 1,
    caption: "Song — all tracks, bars 1-8",
  };
  // The same eight bars are counted in two ways: render starts at bar 1 and takes 8, while scope
  // runs from 0 to 7.
  const scope = { trackIndex: null, fromBar: 0, toBar: 7, scale: 1, songBarCount: 8, truncated: false };
  call.mockResolvedValue({ text: "{}", data: { render, scope } });
  // The tool itself gives the sentence and the picture; the third part repeats the structured
  // result, with the scope, as text.
  expect(await client.callTool({ name: "getScoreImage" })).toEqual({
    content: [
      { type: "text", text: "Song — all tracks, bars 1-8(1400×300px)" },
      { type: "image", data: "cG5n", mimeType: "image/png" },
      { type: "text", text: expect.stringContaining(JSON.stringify(scope)) },
    ],
    structuredContent: expect.objectContaining({
      rendered: true,
      width: 1400,
      height: 300,
      partials: 2,
      scope,
    }),
  });
  // The window's text has to reach the drawing unchanged, as the song to draw.
  expect(renderImage).toHaveBeenLastCalledWith("{}", render);
  const uri = "song://current/image";
  expect(await client.readResource({ uri })).toEqual({
    contents: [{ uri, mimeType: "image/png", blob: "cG5n" }],
  });

  // From here on the drawing fails, while the window still answers. The tool reports that as a
  // result with the error's own message.
  renderImage.mockRejectedValue(new Error("The score image is too tall"));
  const failure = { rendered: false, error: "internal", message: "The score image is too tall" };
  expect(await client.callTool({ name: "getScoreImage" })).toMatchObject({ structuredContent: failure });
  call.mockResolvedValue({ text: "the song has no bars", isError: true });
  // The same kind of failure rejects when a resource is read, with the window's text as the
  // message.
  await expect(client.readResource({ uri })).rejects.toThrow("the song has no bars");
});
