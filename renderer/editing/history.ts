import type { CommandResult, EditState } from "@quavrelle/model";
import type { HistoryEntry, ScoreFields } from "../contracts/index.ts";

const MAX_UNDO_STEPS = 200;
/** Edits of one kind that follow each other within this time make one step. */
const MERGE_WINDOW_MS = 500;

/** The edits of one `scoreStore.group`: where they began, and whether their common step stands already. */
export interface EditGroup {
  readonly start: EditState;
  hasStep: boolean;
}

/** The undo stack after an edit. */
export function recordEdit(
  { model, selection, undoStack }: ScoreFields,
  { label, coalesceKey }: CommandResult,
  at: number,
  group: EditGroup | null,
): readonly HistoryEntry[] {
  if (group) {
    if (group.hasStep) return undoStack;
    group.hasStep = true;
    return push(undoStack, { ...group.start, label, at });
  }
  if (coalesceKey === undefined) return push(undoStack, { model, selection, label, at });
  const top = undoStack.at(-1);
  return top?.coalesceKey === coalesceKey && at - top.at <= MERGE_WINDOW_MS
    ? [...undoStack.slice(0, -1), { ...top, at }]
    : push(undoStack, { model, selection, label, at, coalesceKey });
}

const push = (stack: readonly HistoryEntry[], entry: HistoryEntry) =>
  [...stack, entry].slice(-MAX_UNDO_STEPS);

/**
 * Goes back to the last step of one stack and leaves the way there on the other. That step takes no key
 * along, so the next edit never merges into it. Null when there is no step.
 */
export function travel(
  { model, selection }: EditState,
  from: readonly HistoryEntry[],
  to: readonly HistoryEntry[],
): {
  readonly state: EditState;
  readonly from: readonly HistoryEntry[];
  readonly to: readonly HistoryEntry[];
} | null {
  const step = from.at(-1);
  if (!step) return null;
  return {
    state: { model: step.model, selection: step.selection },
    from: from.slice(0, -1),
    to: [...to, { model, selection, label: step.label, at: step.at }],
  };
}
