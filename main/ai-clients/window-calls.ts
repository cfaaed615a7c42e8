import { ipcChannels, type ToolPayload, type ToolResponse, type WindowTool } from "@quavrelle/bridge";
import type { Off, ShellWindow } from "@quavrelle/shell/api";
import { type DocumentChannels, push } from "../channels/channels.ts";
import { isRecord } from "../files/read.ts";
import { McpNoWindowError, McpTimeoutError, McpToolFailure, McpWindowClosedError } from "./errors.ts";

export interface CallOptions {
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

/** How the user wants calls to be carried out. */
interface CallTerms {
  /** Counts from the moment of the call, so it includes the wait for earlier calls. */
  timeoutMs: number;
  /** The user wants to see the edit before it is made. */
  requireApproval?: boolean;
}

/** An approval ends this much before the call does, so that the answer still arrives in time. */
const answerMarginMs = 5_000;

interface PendingCall {
  tool: WindowTool;
  args: Record<string, unknown>;
  terms(): CallTerms;
  madeAt: number;
  deadline: number;
  timer?: NodeJS.Timeout;
  /** Set when it is the window's turn to answer. */
  sent?: { id: number; window: ShellWindow; listening: Off[] };
  resolve(payload: ToolPayload): void;
  reject(error: unknown): void;
}

/**
 * Carries tool calls to the document window, one at a time and in the order in which they were made. A call that
 * ends early, for whatever reason, is withdrawn: the window carries it out no more, and what still waits never
 * gets there.
 */
export const createWindowCalls = (
  { listen }: Pick<DocumentChannels, "listen">,
  readyDeliveryWindow: () => ShellWindow | null,
) => {
  /** Those that have not ended. Only the first has been sent. */
  const calls: PendingCall[] = [];
  let lastId = 0;

  /** False when the call has ended before. */
  const end = (call: PendingCall): boolean => {
    const index = calls.indexOf(call);
    if (index < 0) return false;
    calls.splice(index, 1);
    clearTimeout(call.timer);
    for (const stopListening of call.sent?.listening ?? []) stopListening();
    queueMicrotask(sendNext);
    return true;
  };

  /** `withdrawal` tells the window, if it has the call already, why it should give it up. */
  const fail = (call: PendingCall, error: unknown, withdrawal?: string) => {
    if (!end(call)) return;
    if (withdrawal && call.sent)
      push(call.sent.window, ipcChannels.mcpCancel, {
        id: call.sent.id,
        reason: `withdrawn: ${withdrawal}`,
      });
    call.reject(error);
  };

  /** Never takes away time that the call had before. */
  const limitTime = (call: PendingCall) => {
    const { timeoutMs } = call.terms();
    if (call.madeAt + timeoutMs <= call.deadline) return;
    call.deadline = call.madeAt + timeoutMs;
    clearTimeout(call.timer);
    call.timer = setTimeout(
      () => fail(call, new McpTimeoutError(timeoutMs), "the response deadline passed"),
      call.deadline - Date.now(),
    );
  };

  const sendNext = () => {
    const [call] = calls;
    if (!call || call.sent) return;
    const window = readyDeliveryWindow();
    if (!window) {
      fail(call, new McpNoWindowError());
      return;
    }
    lastId += 1;
    limitTime(call);
    const { tool, args, deadline } = call;
    const lose = () => fail(call, new McpWindowClosedError());
    const listening = [window.on("closed", lose), window.on("page-gone", lose)];
    call.sent = { id: lastId, window, listening };
    try {
      push(window, ipcChannels.mcpRequest, {
        id: lastId,
        tool,
        args,
        ...(call.terms().requireApproval && {
          requireApproval: true,
          approvalBudgetMs: Math.max(0, deadline - Date.now() - answerMarginMs),
        }),
      });
    } catch (error) {
      // Lists nested thousands deep can be read, but not sent.
      const message = `The call could not be handed to the window: ${error}`;
      fail(call, new McpToolFailure({ code: "internal", message }));
    }
  };

  listen(ipcChannels.mcpResponse, (response, from) => {
    if (!isToolResponse(response)) {
      console.warn("[mcp] received a malformed response from the renderer");
      return;
    }
    const [call] = calls;
    if (!call || call.sent?.id !== response.id || call.sent.window !== from) return;
    if (!response.ok) fail(call, new McpToolFailure(response.error));
    else if (end(call)) call.resolve(response.result);
  });

  return {
    /**
     * Resolves with the window's answer, also when that is a refusal; rejects with an error of `errors.ts`. The terms
     * are asked for again when it is the call's turn: what the user has changed by then holds for it.
     */
    callRenderer: (
      tool: WindowTool,
      args: Record<string, unknown>,
      terms: () => CallTerms,
      signal?: AbortSignal,
    ): Promise<ToolPayload> =>
      new Promise((resolve, reject) => {
        signal?.throwIfAborted();
        const call: PendingCall = { tool, args, terms, madeAt: Date.now(), deadline: 0, resolve, reject };
        limitTime(call);
        signal?.addEventListener("abort", () => fail(call, signal.reason, "the client cancelled the call"));
        calls.push(call);
        sendNext();
      }),

    /** Ends every call, those that wait too: nobody who is shut out edits the song any more. */
    rejectPendingCalls(): void {
      for (const call of [...calls]) fail(call, serverStopped(), "the MCP server stopped");
    },
  };
};

export const serverStopped = () =>
  new McpToolFailure({ code: "internal", message: "The MCP server stopped." });

const isToolResponse = (value: unknown): value is ToolResponse =>
  isRecord(value) &&
  typeof value.id === "number" &&
  ((value.ok === true && isRecord(value.result)) || (value.ok === false && isRecord(value.error)));
