import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import { isInitializeRequest, isJSONRPCRequest } from "@modelcontextprotocol/sdk/types.js";
import { isHostAllowed, isOriginAllowed, isTokenValid, listenAddress, mcpUrl } from "./access.ts";
import { type McpCatalogDeps, registerCatalog } from "./catalogue/index.ts";
import { McpPortInUseError } from "./errors.ts";
import { readBody } from "./read-body.ts";
import { createSessions } from "./sessions.ts";

interface McpServerConfig extends McpCatalogDeps {
  port: number;
  /** What clients must present. */
  token: string;
}

/** Port and address are null while it doesn't run. */
export interface McpServerStatus {
  running: boolean;
  port: number | null;
  url: string | null;
}

export type McpEndpoint = ReturnType<typeof createMcpServer>;

/** The server that AI clients on this computer connect to. It listens from `start` to `stop`. */
export const createMcpServer = ({ port: configuredPort, token, ...deps }: McpServerConfig) => {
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
