import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import type { ToolPayload } from "@quavrelle/bridge";

/** What a client gets. Many show their model either the words or the data, so each of them says everything. */
export const toToolResult = ({ text, data, isError }: ToolPayload): CallToolResult => ({
  content: [{ type: "text", text }, ...(data ? [{ type: "text" as const, text: JSON.stringify(data) }] : [])],
  ...(data && { structuredContent: { message: text, ...data } }),
  ...(isError && { isError: true }),
});
