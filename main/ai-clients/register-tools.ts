import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import type { ToolPayload, WindowTool } from "@quavrelle/bridge";
import type { ZodType } from "zod";
import { errorCodeOf } from "./errors.ts";
import { type RenderImage, registerPing, registerResources, registerScoreImageTool } from "./resources.ts";
import { appTools, effectTools, readTools, structureTools, writeTools } from "./tools.ts";

interface CallOptions {
  /** The call may take at least this long. */
  minTimeoutMs?: number;
  /** The client no longer waits. */
  signal?: AbortSignal;
}

export type CallWindow = (
  tool: WindowTool,
  args: Record<string, unknown>,
  options?: CallOptions,
) => Promise<ToolPayload>;

/** A tool that the document window carries out, under the same name and with the arguments as they were checked. */
export interface WindowToolEntry extends Pick<CallOptions, "minTimeoutMs"> {
  name: WindowTool;
  title: string;
  description: string;
  input?: Record<string, ZodType>;
}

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

export const messageOf = (error: unknown, otherwise = "The tool call failed."): string =>
  error instanceof Error ? error.message : otherwise;

export const refusal = (text: string, structuredContent: Record<string, unknown>): CallToolResult => ({
  content: [{ type: "text", text }],
  structuredContent,
  isError: true,
});

const toToolResult = ({ text, data, isError }: ToolPayload): CallToolResult => ({
  content: [{ type: "text", text }],
  ...(data && { structuredContent: data }),
  ...(isError && { isError: true }),
});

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
