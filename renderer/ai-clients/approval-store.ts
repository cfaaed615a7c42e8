import { createPageStore, type PageStore } from "../state/index.ts";
import type { EditDiff } from "./edit-diff.ts";

/** What an AI client asks to do. */
interface ApprovalInfo {
  readonly requestId: number;
  readonly tool: string;
  readonly title: string;
  readonly summary: string;
  readonly diff: EditDiff | null;
  /** What the user must not miss. */
  readonly warning: string | null;
}

export interface ApprovalRequest extends ApprovalInfo {
  readonly id: number;
  /** Milliseconds of the wall clock. */
  readonly expiresAt: number;
}

export type ApprovalOutcome = "approved" | "rejected" | "timeout";

interface ApprovalActions {
  /** Shows the request and settles with the answer. A request that still waits is rejected first. */
  request(info: ApprovalInfo, budgetMs?: number): Promise<ApprovalOutcome>;
  /** Counts as a timeout when it comes too late. Answers to a request that no longer waits are ignored. */
  approve(id: number): void;
  reject(id: number): void;
  expire(id: number): void;
  /** The client withdrew the request. */
  cancel(requestId: number): void;
}

interface ApprovalFields {
  readonly pending: ApprovalRequest | null;
}

/** The one request of an AI client that waits for the user's answer. */
export const mcpApprovalStore: PageStore<ApprovalFields, ApprovalActions> = createPageStore<
  ApprovalFields,
  ApprovalActions
>({ pending: null }, ({ getState, setState }) => {
  let lastId = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let answer: (outcome: ApprovalOutcome) => void = () => {};

  const settle = (id: number | undefined, outcome: ApprovalOutcome) => {
    if (id === undefined || getState().pending?.id !== id) return;
    clearTimeout(timer);
    setState({ pending: null });
    answer(outcome);
  };

  return {
    request: (info, budgetMs = MAX_BUDGET_MS) => {
      settle(getState().pending?.id, "rejected");
      const budget = Number.isFinite(budgetMs) ? Math.min(MAX_BUDGET_MS, budgetMs) : MAX_BUDGET_MS;
      if (budget <= 0) return Promise.resolve("timeout");
      lastId += 1;
      const id = lastId;
      return new Promise((resolve) => {
        answer = resolve;
        timer = setTimeout(settle, budget, id, "timeout");
        setState({ pending: { ...info, id, expiresAt: Date.now() + budget } });
      });
    },
    approve: (id) => {
      const isLate = Date.now() >= (getState().pending?.expiresAt ?? 0);
      settle(id, isLate ? "timeout" : "approved");
    },
    reject: (id) => settle(id, "rejected"),
    expire: (id) => settle(id, "timeout"),
    cancel: (requestId) => {
      const { pending } = getState();
      if (pending?.requestId === requestId) settle(pending.id, "timeout");
    },
  };
});

/** How long the user has at most. */
export const MAX_BUDGET_MS = 90_000;
