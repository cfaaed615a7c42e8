/*
 * Registers one MCP tool that answers from its arguments and the given version without asking a
 * window, so a client can test the connection by itself.
 */
import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { z } from "zod";

/** Answers also while no document window is open. */
export const registerPing = (server: McpServer, appVersion: string): void => {
  server.registerTool(
    "ping",
    {
      title: "Ping",
      description: "Checks that the server responds. Never touches song data.",
      inputSchema: {
        message: z.string().optional().describe("Any string to echo back, to confirm the round trip"),
      },
    },
    ({ message }) => {
      // An empty message adds no echo to the sentence, yet comes back as "" in the structured
      // result, where ?? turns just a missing one into null.
      const echo = message ? ` echo: ${message}` : "";
      return {
        content: [{ type: "text", text: `Connected to the Quavrelle ${appVersion} MCP server.${echo}` }],
        structuredContent: { ok: true, appVersion, echo: message ?? null },
      };
    },
  );
};
