import { ipcChannels, type ToolPayload, type ToolResponse, type WindowTool } from "@quavrelle/bridge";
import type { Off, ShellWindow } from "@quavrelle/shell/api";
import { type DocumentChannels, push } from "../channels/channels.ts";
import { isRecord } from "../files/read.ts";
import {
  McpNoWindowError,
  McpTimeoutError,
  McpToolFailure,
  McpUnansweredError,
  McpWindowClosedError,
} from "./errors.ts";

export interface CallOptions {
  /** Tells the client from others, as long as it runs. */
  client: string;
  /** The client says that it has read of a song before, perhaps while the program last ran. */
  hasRead?: boolean;
  /** The call may take at least this long. */
  minTimeoutMs?: number;
  /** It changes the song or writes files: the user may want to be asked. */
  needsConsent?: boolean;
  /** The client no longer waits. */
  signal?: AbortSignal;
}

/** What the protocol library tells of a call. */
interface ProtocolCall {
  signal: AbortSignal;
  sessionId?: string;
  requestInfo?: { headers: Record<string, string | string[] | undefined> };
}

/** Who makes the call. Our own extension goes on as the same client when it has to open a new session. */
export const callerOf = ({
  signal,
  sessionId = "",
  requestInfo: { headers } = { headers: {} },
}: ProtocolCall) => ({
  client: String(headers["quavrelle-client"] ?? sessionId),
  ...(headers["quavrelle-has-read"] && { hasRead: true }),
  signal,
});

export type CallWindow = (
  tool: WindowTool,
  args: Record<string, unknown>,
  options: CallOptions,
) => Promise<ToolPayload>;

/** What the window is to do. */
interface WindowCall extends Pick<CallOptions, "client" | "hasRead" | "needsConsent"> {
  tool: WindowTool;
  args: Record<string, unknown>;
  /** Asked for when it is the call's turn: what the user has changed by then holds for it. */
  terms(): CallTerms;
  /** Gives the arguments as they hold by then, or rejects with what stands in the way. */
  settle?(args: Record<string, unknown>): Promise<Record<string, unknown>>;
  signal?: AbortSignal | undefined;
}

/** How the user wants calls to be carried out. */
interface CallTerms {
  /** Counts from when it is the call's turn. */
  timeoutMs: number;
  /** The user wants to see the edit before it is made. */
  requireApproval?: boolean;
}

/** Who has just refused an edit can switch the server off before the next question. */
const peaceAfterRefusalMs = 10_000;

/** An approval ends this much before the call does, so that the answer still arrives in time. */
const answerMarginMs = 5_000;

interface PendingCall extends WindowCall {
  /** Set when it is the call's turn: the window that is to answer. */
  window?: ShellWindow;
  listening: Off[];
  timer?: NodeJS.Timeout;
  /** Set when the window has it. */
  id?: number;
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
  /** Those that have not ended. It is the first one's turn. */
  const calls: PendingCall[] = [];
  let lastId = 0;
  let peace: Promise<unknown> = Promise.resolve();

  /** False when the call has ended before. */
  const end = (call: PendingCall): boolean => {
    const index = calls.indexOf(call);
    if (index < 0) return false;
    calls.splice(index, 1);
    clearTimeout(call.timer);
    for (const stopListening of call.listening) stopListening();
    queueMicrotask(sendNext);
    return true;
  };

  /** `withdrawal` tells the window, if it has the call already, why it should give it up. */
  const fail = (call: PendingCall, error: unknown, withdrawal?: string) => {
    if (!end(call)) return;
    if (withdrawal && call.window && call.id !== undefined)
      push(call.window, ipcChannels.mcpCancel, { id: call.id, reason: `withdrawn: ${withdrawal}` });
    call.reject(error);
  };

  /** For a call whose answer nobody waits for any more: a change that the window has may still be made. */
  const giveUp = (call: PendingCall, reason: Error, withdrawal?: string) => {
    const mayBeDone = call.needsConsent && call.id !== undefined;
    fail(call, mayBeDone ? new McpUnansweredError(reason) : reason, withdrawal);
  };

  const sendNext = () => {
    const [call] = calls;
    if (!call || call.window) return;
    const window = readyDeliveryWindow();
    if (!window) {
      fail(call, new McpNoWindowError());
      return;
    }
    const lose = () => giveUp(call, new McpWindowClosedError());
    call.window = window;
    call.listening = [window.on("closed", lose), window.on("page-gone", lose)];
    send(call, window).catch((error) => fail(call, error));
  };

  const send = async (call: PendingCall, window: ShellWindow) => {
    const { client, hasRead, tool, terms, settle } = call;
    const limit = (timeoutMs: number, error: Error) => {
      clearTimeout(call.timer);
      call.timer = setTimeout(() => giveUp(call, error, "the response deadline passed"), timeoutMs);
    };
    const hasEnded = () => !calls.includes(call);
    // A question beneath a dialog of the window's frame would run out unseen.
    if (terms().requireApproval) {
      limit(terms().timeoutMs, new McpToolFailure(covered));
      await peace;
      await window.uncovered();
      if (hasEnded()) return;
    }
    const { timeoutMs, requireApproval } = terms();
    const deadline = Date.now() + timeoutMs;
    limit(timeoutMs, new McpTimeoutError(timeoutMs));
    const args = settle ? await settle(call.args) : call.args;
    if (hasEnded()) return;
    lastId += 1;
    call.id = lastId;
    const approvalBudgetMs = Math.max(0, deadline - Date.now() - answerMarginMs);
    try {
      push(window, ipcChannels.mcpRequest, {
        id: lastId,
        client,
        ...(hasRead && { hasRead }),
        tool,
        args,
        ...(requireApproval && { requireApproval, approvalBudgetMs }),
      });
    } catch (error) {
      // Lists nested thousands deep can be read, but not sent.
      const message = `The call could not be handed to the window: ${error}`;
      throw new McpToolFailure({ code: "internal", message });
    }
  };

  listen(ipcChannels.mcpResponse, (response, from) => {
    if (!isToolResponse(response)) {
      console.warn("[mcp] received a malformed response from the renderer");
      return;
    }
    const [call] = calls;
    if (!call || call.id !== response.id || call.window !== from) return;
    if (!response.ok) return fail(call, new McpToolFailure(response.error));
    if (response.result.data?.reason === "rejected")
      peace = new Promise((resolve) => setTimeout(resolve, peaceAfterRefusalMs));
    if (end(call)) call.resolve(response.result);
  });

  return {
    /** Resolves with the window's answer, also when that is a refusal; rejects with an error of `errors.ts`. */
    callRenderer: (asked: WindowCall): Promise<ToolPayload> =>
      new Promise((resolve, reject) => {
        const { signal } = asked;
        signal?.throwIfAborted();
        const call: PendingCall = { ...asked, listening: [], resolve, reject };
        signal?.addEventListener("abort", () => fail(call, signal.reason, "the client cancelled the call"));
        calls.push(call);
        sendNext();
      }),

    /** Ends every call, those that wait too: nobody who is shut out edits the song any more. */
    rejectPendingCalls(): void {
      for (const call of [...calls]) giveUp(call, serverStopped(), "the MCP server stopped");
    },
  };
};

const covered = {
  code: "timeout",
  message:
    "A file dialog or a message is open in Quavrelle, so the user could not be asked. Tell them to close it, then call again.",
};

export const serverStopped = () =>
  new McpToolFailure({ code: "internal", message: "The MCP server stopped." });

const isToolResponse = (value: unknown): value is ToolResponse =>
  isRecord(value) &&
  typeof value.id === "number" &&
  ((value.ok === true && isRecord(value.result)) || (value.ok === false && isRecord(value.error)));
