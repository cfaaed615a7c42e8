import { randomUUID } from "node:crypto";
import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";

interface McpSession {
  transport: StreamableHTTPServerTransport;
  server: McpServer;
}

const sessionLimit = 32;

/** The clients' sessions by their ids. A new one takes the place of the one that was not used for longest. */
export const createSessions = (createServer: () => McpServer) => {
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
