import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import type { ToolPayload } from "@quavrelle/bridge";
import { errorCodeOf, messageOf, refusal } from "./errors.ts";
import { type RenderImage, registerPing, registerResources, registerScoreImageTool } from "./resources.ts";
import {
  appTools,
  effectTools,
  readTools,
  structureTools,
  type WindowToolEntry,
  writeTools,
} from "./tools.ts";
import type { CallWindow } from "./window-calls.ts";

export interface McpCatalogDeps {
  appVersion: string;
  /** Asks the document window. */
  call: CallWindow;
  renderImage: RenderImage;
}

/** Tells a protocol server everything that AI clients can do. They see the tools in this order. */
export const registerCatalog = (server: McpServer, deps: McpCatalogDeps): void => {
  registerPing(server, deps.appVersion);
  registerResources(server, deps);
  registerWindowTools(server, deps.call, readTools);
  registerScoreImageTool(server, deps);
  registerWindowTools(server, deps.call, [...writeTools, ...structureTools, ...effectTools, ...appTools]);
};

const registerWindowTools = (
  server: McpServer,
  call: CallWindow,
  tools: readonly WindowToolEntry[],
): void => {
  for (const { name, title, description, input = {}, ...options } of tools)
    server.registerTool(name, { title, description, inputSchema: input }, (args, { signal }) =>
      callTool(call, name, args, { ...options, signal }),
    );
};

/** Clients get a result in any case: models read why a call failed, and protocol errors they never see. */
const callTool = async (call: CallWindow, ...args: Parameters<CallWindow>): Promise<CallToolResult> => {
  try {
    return toToolResult(await call(...args));
  } catch (error) {
    const message = messageOf(error);
    return refusal(message, { applied: false, error: errorCodeOf(error), message });
  }
};

const toToolResult = ({ text, data, isError }: ToolPayload): CallToolResult => ({
  content: [{ type: "text", text }],
  ...(data && { structuredContent: data }),
  ...(isError && { isError: true }),
});
