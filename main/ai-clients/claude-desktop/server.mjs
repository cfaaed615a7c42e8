/**
 * Runs inside Claude Desktop, which knows its extensions by standard input and output only. Each line that comes
 * in is a protocol message for Quavrelle's server, and what that answers goes out.
 */
import { createInterface } from "node:readline";

const { QUAVRELLE_PORT: port, QUAVRELLE_TOKEN: token } = process.env;

let session = null;
/** The client's first message. It opens a new session when Quavrelle was started again meanwhile. */
let greeting = null;

const post = async (message) => {
  const response = await fetch(`http://127.0.0.1:${port}/mcp`, {
    method: "POST",
    headers: {
      Authorization: `Bearer ${token}`,
      Accept: "application/json, text/event-stream",
      "Content-Type": "application/json",
      ...(session && { "Mcp-Session-Id": session }),
    },
    body: message,
  });
  session = response.headers.get("mcp-session-id") ?? session;
  return { status: response.status, text: await response.text() };
};

const greet = async () => {
  session = null;
  await post(greeting);
  await post('{"jsonrpc":"2.0","method":"notifications/initialized"}');
};

const deliver = async (message) => {
  const answer = await post(message);
  if (answer.status !== 404 || !greeting) return answer;
  await greet();
  return post(message);
};

const pass = async (line) => {
  const { id, method } = JSON.parse(line);
  if (method === "initialize") {
    greeting = line;
    session = null;
  }
  const fail = (message) => {
    if (id !== undefined) say(JSON.stringify({ jsonrpc: "2.0", id, error: { code: -32000, message } }));
  };
  try {
    const { status, text } = await deliver(line);
    if (status === 401)
      fail("Quavrelle does not accept the access token. Copy it from Quavrelle's settings again.");
    else if (status >= 400) fail(JSON.parse(text).error.message);
    else for (const [, answer] of text.matchAll(/^data: (.+)$/gm)) say(answer);
  } catch {
    fail(`Quavrelle does not answer on port ${port}. Open it and switch on the MCP server in its settings.`);
  }
};

const say = (message) => process.stdout.write(`${message}\n`);

createInterface({ input: process.stdin })
  .on("line", pass)
  .on("close", () => process.exit());
