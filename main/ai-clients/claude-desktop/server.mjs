import { createHmac, randomBytes } from "node:crypto";
import { Agent, request } from "node:http";
import { createInterface } from "node:readline";
import { text as readText } from "node:stream/consumers";

/**
 * Runs inside Claude Desktop, which knows its extensions by standard input and output only. Each line that comes
 * in is a protocol message for Quavrelle's server, and what that answers goes out.
 */

const { QUAVRELLE_PORT: port, QUAVRELLE_TOKEN: token } = process.env;

/** The client's first message. It opens a new session when Quavrelle was started again meanwhile. */
let greeting = null;
/** The session's id, or the promise of one. */
let session = null;

/** Who this is for Quavrelle, whichever session it has. */
const client = randomBytes(16).toString("base64url");
/** The client has read of a song, which a Quavrelle that was started since doesn't know. */
let hasRead = false;

/** While Quavrelle is closed, anybody on this computer can listen on its port. */
class Stranger extends Error {}

/** One request over the agent's connection; where `connection` is given, over no other. */
const ask = (agent, { body, connection, ...options }) =>
  new Promise((resolve, reject) => {
    const sent = request({ host: "127.0.0.1", port, path: "/mcp", agent, ...options });
    sent.on("error", reject);
    // Nothing leaves before `end`, the token neither.
    sent.on("socket", (socket) => {
      if (connection && socket !== connection) sent.destroy(new Error("The connection was lost"));
      else sent.end(body);
    });
    sent.on("response", (response) => {
      const { statusCode: status, headers, socket: connection } = response;
      const { localAddress, localPort, remoteAddress, remotePort } = connection;
      const ends = `${localAddress}:${localPort} ${remoteAddress}:${remotePort}`;
      readText(response).then((text) => resolve({ status, headers, text, connection, ends }), reject);
    });
  });

/** Who keeps a connection longer may wait for the real server, to hand its words on. */
const proofLimitMs = 10_000;

/**
 * Says the token only to a server that has shown that it knows it, over the same connection. The proof names both ends of that:
 * nobody can fetch it over another one.
 */
const post = async (message, id) => {
  const agent = new Agent({ keepAlive: true, maxSockets: 1 });
  try {
    const challenge = randomBytes(32).toString("base64url");
    const {
      headers: shown,
      connection,
      ends,
    } = await ask(agent, {
      headers: { "Quavrelle-Connection-Challenge": challenge },
      signal: AbortSignal.timeout(proofLimitMs),
    });
    const proof = shown["quavrelle-connection-proof"];
    if (!proof) throw new Stranger();
    const expected = createHmac("sha256", token).update(`${challenge} ${ends}`).digest("base64url");
    if (proof !== expected) return { status: 401 };

    const { status, headers, text } = await ask(agent, {
      method: "POST",
      headers: {
        Authorization: `Bearer ${token}`,
        Accept: "application/json, text/event-stream",
        "Content-Type": "application/json",
        "Quavrelle-Client": client,
        ...(hasRead && { "Quavrelle-Has-Read": "true" }),
        ...(id && { "Mcp-Session-Id": id }),
      },
      body: message,
      connection,
    });
    return { status, text, id: headers["mcp-session-id"] };
  } finally {
    agent.destroy();
  }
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
  const { id, method, params } = JSON.parse(line);
  const fail = (message) => {
    if (id !== undefined) say(JSON.stringify({ jsonrpc: "2.0", id, error: { code: -32000, message } }));
  };
  try {
    const { status, text } = await (method === "initialize" ? begin : deliver)(line);
    if (status === 401)
      fail(
        "Quavrelle does not accept the access token, or another program stands between it and this one. Copy the token from " +
          "Quavrelle's settings again, and connect to Quavrelle directly.",
      );
    else if (status >= 400) fail(JSON.parse(text).error.message);
    else {
      hasRead ||= method === "resources/read" || (method === "tools/call" && /^get/.test(params?.name));
      for (const [, answer] of text.matchAll(/^data: (.+)$/gm)) say(answer);
    }
  } catch (error) {
    if (error instanceof Stranger)
      fail(
        `Another program answers on port ${port}, or an older Quavrelle: choose another port in its settings and here, ` +
          "or update it.",
      );
    else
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
