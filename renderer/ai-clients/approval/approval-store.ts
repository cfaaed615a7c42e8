/*
 * Holds at most one question for the user and settles its promise exactly once, by answer, cancel
 * or timer. Every ending goes through one guarded step that clears the timer, empties the state
 * and then resolves.
 */
import {
  type ApprovalActions,
  type ApprovalOutcome,
  type ApprovalRequest,
  type ApprovalStore,
  createPageStore,
} from "../../contracts/index.ts";

/** How long the user has at most. */
const MAX_BUDGET_MS = 90_000;

interface ApprovalFields {
  readonly pending: ApprovalRequest | null;
}

/** The window's approval store. */
export const mcpApprovalStore: ApprovalStore = createPageStore<ApprovalFields, ApprovalActions>(
  { pending: null },
  ({ getState, setState }) => {
    let lastId = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let answer: (outcome: ApprovalOutcome) => void = () => {};

    const settle = (id: number | undefined, outcome: ApprovalOutcome) => {
      // An id that is no longer pending does nothing, so a late click or timer can't end the
      // question that came after.
      if (id === undefined || getState().pending?.id !== id) return;
      clearTimeout(timer);
      setState({ pending: null });
      answer(outcome);
    };

    return {
      request: (info, budgetMs = MAX_BUDGET_MS) => {
        // A new request ends the open one as "rejected" first, since `answer` and `timer` hold
        // only one question.
        settle(getState().pending?.id, "rejected");
        const budget = Number.isFinite(budgetMs) ? Math.min(MAX_BUDGET_MS, budgetMs) : MAX_BUDGET_MS;
        lastId += 1;
        const id = lastId;
        return new Promise((resolve) => {
          answer = resolve;
          timer = setTimeout(settle, Math.max(0, budget), id, "timeout");
          setState({ pending: { ...info, id, expiresAt: Date.now() + budget } });
        });
      },
      approve: (id) => {
        // An answer at or past the deadline counts as a timeout, even if the timer hasn't fired
        // yet.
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
  },
);
