import type { ToolRequest, ToolResponse } from "@quavrelle/bridge";
import { loadLanguage } from "@quavrelle/i18n";
import { mcpApprovalStore } from "./approval-store.ts";
import { errorCodeOf, messageOf } from "./tool-error.ts";

/**
 * Answers what AI clients ask of the window, each request once. What carries them out is loaded with the first.
 * Gives the function that ends this.
 */
export function startMcpBridge(): () => void {
  // A plain browser has no clients.
  if (!globalThis.quavrelle) return () => {};
  const { onRequest, onCancel, respond } = globalThis.quavrelle.mcp;
  const running = new Map<number, AbortController>();

  const handleRequest = async (request: ToolRequest) => {
    const { id } = request;
    const call = new AbortController();
    running.set(id, call);
    respond(await answer(request, call.signal));
    running.delete(id);
  };
  const ends = [
    onRequest(handleRequest),
    onCancel(({ id, reason }) => {
      running.get(id)?.abort(new Error(reason));
      mcpApprovalStore.cancel(id);
    }),
  ];
  return () => {
    for (const end of ends) end();
  };
}

async function answer(request: ToolRequest, signal: AbortSignal): Promise<ToolResponse> {
  const { id } = request;
  try {
    const [{ runTool }] = await Promise.all([
      import("./run-tool.ts"),
      loadLanguage("en"),
      // After a busy time the word that nobody waits any more may stand in line right behind the request.
      new Promise((resolve) => setTimeout(resolve)),
    ]);
    signal.throwIfAborted();
    return { id, ok: true, result: await runTool(request, signal) };
  } catch (error) {
    return { id, ok: false, error: { code: errorCodeOf(error), message: messageOf(error) } };
  }
}
