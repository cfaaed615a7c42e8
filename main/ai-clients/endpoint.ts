import { createHash, createHmac, randomUUID, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import { isInitializeRequest, isJSONRPCRequest } from "@modelcontextprotocol/sdk/types.js";
import { McpPortInUseError } from "./errors.ts";
import { type McpCatalogDeps, registerCatalog } from "./register-tools.ts";

const listenAddress = "127.0.0.1";

const mcpUrl = (port: number): string => `http://${listenAddress}:${port}/mcp`;

export interface McpServerConfig extends McpCatalogDeps {
  port: number;
  /** What clients must present. */
  token: string;
  /** An extension that was saved by an earlier version asks for a proof that others could hand on. It gets none. */
  refusedOldExtension(): void;
}

/** Port and address are null while it doesn't run. */
interface McpServerStatus {
  running: boolean;
  port: number | null;
  url: string | null;
}

export type McpEndpoint = ReturnType<typeof createMcpServer>;

/** The server that AI clients on this computer connect to. It listens from `start` to `stop`. */
export const createMcpServer = ({
  port: configuredPort,
  token,
  refusedOldExtension,
  ...deps
}: McpServerConfig) => {
  let listener: Server | null = null;
  let boundPort: number | null = null;
  let starting: Promise<McpServerStatus> | null = null;

  const sessions = createSessions(() => {
    const server = new McpServer({ name: "quavrelle", version: deps.appVersion });
    registerCatalog(server, deps);
    return server;
  });

  /** The order matters: who may not ask learns nothing, not even which sessions there are. */
  const route = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { headers, headersDistinct, method, url = "/" } = request;
    const port = boundPort ?? configuredPort;
    if (url.split("?")[0] !== "/mcp")
      return sendError(response, 404, "No endpoint is served at paths other than /mcp");
    if (!isHostAllowed(headers.host, port) || !isOriginAllowed(headers.origin, port))
      return sendError(response, 403, "Host / Origin is not allowed");
    if (!isTokenValid(headers.authorization, token)) {
      response.setHeader("WWW-Authenticate", "Bearer");
      const challenge = headers["quavrelle-connection-challenge"];
      if (typeof challenge === "string")
        response.setHeader("Quavrelle-Connection-Proof", proofOf(challenge, token, request.socket));
      if (headers["quavrelle-challenge"] !== undefined) refusedOldExtension();
      return sendError(response, 401, "Invalid access token");
    }

    const sessionId = headersDistinct["mcp-session-id"]?.[0] ?? null;
    if (method !== "POST") {
      if (sessionId === null) return sendError(response, 400, "Missing Mcp-Session-Id header");
      const transport = sessions.find(sessionId);
      return transport
        ? transport.handleRequest(request, response)
        : sendError(response, 404, "Session not found");
    }

    const body = await readBody(request);
    if (!body.ok)
      return body.reason === "invalid"
        ? sendError(response, 400, "Request body is not valid JSON")
        : sendError(response, 413, "Request body is too large", { closeConnection: !body.drained });
    if (sessionId !== null) {
      const transport = sessions.find(sessionId);
      if (!transport) return sendError(response, 404, "Session not found (the server may have restarted)");
      response.once("close", () => {
        if (!response.writableFinished) cancelCalls(transport, body.value);
      });
      return transport.handleRequest(request, response, body.value);
    }
    if (!isInitializeRequest(body.value))
      return sendError(response, 400, "Only initialize is allowed without a session ID");
    const transport = await sessions.open();
    return transport.handleRequest(request, response, body.value);
  };

  const handle = (request: IncomingMessage, response: ServerResponse): void => {
    request.on("error", ({ message }) => console.error("[mcp] the request was aborted:", message));
    response.on("error", ({ message }) => console.error("[mcp] could not write the response:", message));
    route(request, response).catch((error) => {
      console.error("[mcp] request handling failed:", error);
      if (response.headersSent) response.end();
      else sendError(response, 500, "Internal server error");
    });
  };

  const status = (): McpServerStatus =>
    boundPort === null
      ? { running: false, port: null, url: null }
      : { running: true, port: boundPort, url: mcpUrl(boundPort) };

  const listen = async (): Promise<McpServerStatus> => {
    const server = createServer(handle);
    await new Promise<void>((resolve, reject) => {
      server.on("error", reject);
      server.listen(configuredPort, listenAddress, resolve);
    }).catch((error: NodeJS.ErrnoException) => {
      throw error.code === "EADDRINUSE" ? new McpPortInUseError(configuredPort) : error;
    });
    listener = server;
    boundPort = (server.address() as AddressInfo | null)?.port ?? configuredPort;
    return status();
  };

  return {
    status,

    /** Rejects with `McpPortInUseError` or another reason why it can't listen. */
    async start(): Promise<McpServerStatus> {
      if (listener) return status();
      starting ??= listen().finally(() => {
        starting = null;
      });
      return starting;
    },

    /** Ends all sessions and connections. */
    async stop(): Promise<void> {
      const server = listener;
      if (!server) return;
      listener = null;
      boundPort = null;
      await sessions.closeAll();
      await new Promise((resolve) => {
        server.close(resolve);
        server.closeAllConnections();
      });
    },
  };
};

/** For a client that has gone: nobody hears the answers any more, so the user is not asked about its edits either. */
const cancelCalls = (transport: StreamableHTTPServerTransport, body: unknown): void => {
  for (const message of [body].flat())
    if (isJSONRPCRequest(message))
      transport.onmessage?.({
        jsonrpc: "2.0",
        method: "notifications/cancelled",
        params: { requestId: message.id, reason: "The connection was lost." },
      });
};

/** Answers in the form that protocol clients read errors in. */
const sendError = (
  response: ServerResponse,
  status: number,
  message: string,
  { closeConnection = false } = {},
): void => {
  if (closeConnection) response.setHeader("Connection", "close");
  response.writeHead(status, { "Content-Type": "application/json" });
  response.end(JSON.stringify({ jsonrpc: "2.0", error: { code: -32000, message }, id: null }));
};

interface McpSession {
  transport: StreamableHTTPServerTransport;
  server: McpServer;
}

const sessionLimit = 32;

/** The clients' sessions by their ids. A new one takes the place of the one that was not used for longest. */
const createSessions = (createServer: () => McpServer) => {
  /** The last used come last. */
  const sessions = new Map<string, McpSession>();

  const add = (id: string, session: McpSession) => {
    for (const [oldId, old] of sessions) {
      if (sessions.size < sessionLimit) break;
      sessions.delete(oldId);
      closeSession(old);
    }
    sessions.set(id, session);
  };

  return {
    find(id: string): StreamableHTTPServerTransport | null {
      const session = sessions.get(id);
      if (!session) return null;
      sessions.delete(id);
      sessions.set(id, session);
      return session.transport;
    },

    /** A transport for an initialize request. It counts as a session once that has succeeded. */
    async open(): Promise<StreamableHTTPServerTransport> {
      const server = createServer();
      const transport = new StreamableHTTPServerTransport({
        sessionIdGenerator: randomUUID,
        onsessioninitialized: (id) => add(id, { transport, server }),
      });
      // The server keeps this hook only when it is there first.
      transport.onclose = () => void sessions.delete(transport.sessionId ?? "");
      await server.connect(transport);
      return transport;
    },

    async closeAll(): Promise<void> {
      const open = [...sessions.values()];
      sessions.clear();
      await Promise.all(open.map(closeSession));
    },
  };
};

/** Never fails: whatever is left of it goes with the connection. */
const closeSession = async ({ transport, server }: McpSession): Promise<void> => {
  await Promise.allSettled([transport.close(), server.close()]);
};

const hostNames = [listenAddress, "localhost", "[::1]"];

/** Clients leave out the port that http has anyway. */
const allowedHosts = (port: number) => [
  ...hostNames.map((name) => `${name}:${port}`),
  ...(port === 80 ? hostNames : []),
];

const allowedOrigins = (port: number) =>
  hostNames.flatMap((name) => [`http://${name}:${port}`, `https://${name}:${port}`]);

/**
 * Whether the request names this computer. A web page can make its own name lead here, but its requests go on
 * naming it.
 */
const isHostAllowed = (host: string | undefined, port: number): boolean =>
  allowedHosts(port).includes(normalised(host));

/** Only web pages send an origin, and none but this server's own may ask. */
const isOriginAllowed = (origin: string | undefined, port: number): boolean =>
  normalised(origin) === "" || allowedOrigins(port).includes(normalised(origin));

const normalised = (header: string | undefined) => header?.trim().toLowerCase() ?? "";

/** Takes as long for a token that is nearly right as for any other. */
const isTokenValid = (authorization: string | undefined, token: string): boolean => {
  const presented = bearerTokenOf(authorization);
  return presented !== null && token !== "" && timingSafeEqual(sha256(presented), sha256(token));
};

/**
 * Shows a client that this server knows the token, so that it need not say it to whoever listens on the port. Both ends of the
 * connection are part of it, as the client sees them too: nobody can fetch the proof from here and give it on over another.
 */
const proofOf = (
  challenge: string,
  token: string,
  { remoteAddress, remotePort, localAddress, localPort }: Socket,
): string => {
  const ends = `${remoteAddress}:${remotePort} ${localAddress}:${localPort}`;
  return createHmac("sha256", token).update(`${challenge} ${ends}`).digest("base64url");
};

const bearerTokenOf = (authorization: string | undefined): string | null =>
  /^Bearer ([^ ].*)$/.exec(authorization?.trim() ?? "")?.[1] ?? null;

const sha256 = (text: string) => createHash("sha256").update(text).digest();

const bodyLimit = 8 * 1024 * 1024;
const drainLimit = 4 * bodyLimit;

type Body =
  | { ok: true; value: unknown }
  /** Drained: it was read to its end all the same, so the connection can serve further requests. */
  | { ok: false; reason: "too-large"; drained: boolean }
  | { ok: false; reason: "invalid" };

/**
 * Reads a request's JSON, up to 8 MiB. Of a longer one nothing is kept, but clients hear the answer only when
 * they may send it to its end: that goes up to 32 MiB. Never rejects.
 */
const readBody = async (request: IncomingMessage): Promise<Body> => {
  let chunks: Buffer[] = [];
  let length = 0;
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      length += chunk.length;
      if (length > drainLimit) return { ok: false, reason: "too-large", drained: false };
      if (length > bodyLimit) chunks = [];
      else chunks.push(chunk);
    }
    if (length > bodyLimit) return { ok: false, reason: "too-large", drained: true };
    return { ok: true, value: JSON.parse(Buffer.concat(chunks).toString()) };
  } catch {
    return { ok: false, reason: "invalid" };
  }
};
