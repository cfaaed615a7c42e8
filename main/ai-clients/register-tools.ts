/*
 * Puts the whole catalog of tools and resources on a protocol server and carries the window tools'
 * calls. Each entry of the tool tables gets a handler that passes its arguments through callTool
 * to the document window. Replies and errors both come back as tool results.
 */
import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import { errorCodeOf, McpUnansweredError, messageOf } from "./errors.ts";
import { type RenderImage, registerPing, registerResources, registerScoreImageTool } from "./resources.ts";
import { toToolResult } from "./tool-result.ts";
import {
  appTools,
  effectTools,
  readTools,
  structureTools,
  type WindowToolEntry,
  writeTools,
} from "./tools.ts";
import { type CallOptions, type CallWindow, callerOf } from "./window-calls.ts";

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
  // A tool's table decides whether needsConsent is set: one that changes something belongs in
  // these, not in readTools.
  const changingTools = [...writeTools, ...structureTools, ...effectTools, ...appTools];
  registerWindowTools(server, deps.call, changingTools, { needsConsent: true });
};

const registerWindowTools = (
  server: McpServer,
  call: CallWindow,
  tools: readonly WindowToolEntry[],
  options: Pick<CallOptions, "needsConsent"> = {},
): void => {
  // What is left of an entry, `own`, becomes call options. Later spreads win, so an entry can
  // override the group's options, and the caller's values override both. The strict schema refuses
  // arguments that the tool doesn't declare.
  for (const { name, title, description, input = {}, ...own } of tools)
    server.registerTool(name, { title, description, inputSchema: z.strictObject(input) }, (args, made) =>
      callTool(call, name, args, { ...options, ...own, ...callerOf(made) }),
    );
};

const callTool = async (call: CallWindow, ...args: Parameters<CallWindow>): Promise<CallToolResult> => {
  try {
    return toToolResult(await call(...args));
  } catch (error) {
    // An unanswered call may have been carried out, so `applied` is left out instead of claiming
    // false. No open window gives { applied: false, error: "no-window" }; a timeout wrapped in
    // McpUnansweredError gives just { error: "timeout" }.
    const isKnown = !(error instanceof McpUnansweredError);
    const data = { ...(isKnown && { applied: false }), error: errorCodeOf(error) };
    return toToolResult({ text: messageOf(error), data, isError: true });
  }
};
