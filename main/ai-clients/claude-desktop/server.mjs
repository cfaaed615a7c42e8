import { createInterface } from "node:readline";

/**
 * Runs inside Claude Desktop, which knows its extensions by standard input and output only. Each line that comes
 * in is a protocol message for Quavrelle's server, and what that answers goes out.
 */

const { QUAVRELLE_PORT: port, QUAVRELLE_TOKEN: token } = process.env;

/** The client's first message. It opens a new session when Quavrelle was started again meanwhile. */
let greeting = null;
/** The session's id, or the promise of one. */
let session = null;

const post = async (message, id) => {
  const response = await fetch(`http://127.0.0.1:${port}/mcp`, {
    method: "POST",
    headers: {
      Authorization: `Bearer ${token}`,
      Accept: "application/json, text/event-stream",
      "Content-Type": "application/json",
      ...(id && { "Mcp-Session-Id": id }),
    },
    body: message,
  });
  const { status, headers } = response;
  return { status, text: await response.text(), id: headers.get("mcp-session-id") };
};

const greetAgain = async () => {
  const { id } = await post(greeting);
  await post('{"jsonrpc":"2.0","method":"notifications/initialized"}', id);
  return id;
};

const deliver = async (message) => {
  const used = session;
  const answer = await post(message, await used);
  if (answer.status !== 404 || !greeting) return answer;
  // Of several calls that find their session gone, the first opens the new one for all.
  if (session === used)
    session = greetAgain().catch((error) => {
      session = used;
      throw error;
    });
  return post(message, await session);
};

const begin = async (message) => {
  greeting = message;
  const answer = await post(message);
  session = answer.id;
  return answer;
};

const pass = async (line) => {
  const { id, method } = JSON.parse(line);
  const fail = (message) => {
    if (id !== undefined) say(JSON.stringify({ jsonrpc: "2.0", id, error: { code: -32000, message } }));
  };
  try {
    const { status, text } = await (method === "initialize" ? begin : deliver)(line);
    if (status === 401)
      fail("Quavrelle does not accept the access token. Copy it from Quavrelle's settings again.");
    else if (status >= 400) fail(JSON.parse(text).error.message);
    else for (const [, answer] of text.matchAll(/^data: (.+)$/gm)) say(answer);
  } catch {
    fail(
      `Quavrelle does not answer on port ${port}. Open it and switch on the MCP server in its settings, ` +
        "where the port must be the same.",
    );
  }
};

const say = (message) => process.stdout.write(`${message}\n`);

createInterface({ input: process.stdin })
  .on("line", pass)
  .on("close", () => process.exit());
