import { useStore } from "zustand";
import { mcpApprovalStore } from "./approval-store.ts";

let dialog: typeof import("./approval-dialog.tsx") | null = null;

/** Loads what draws the question. One that appears later than it is asked would let the user change what it is about. */
export async function prepareQuestion(): Promise<void> {
  dialog = await import("./approval-dialog.tsx");
}

/** Asks the user about the request that waits. */
export function ApprovalQuestion() {
  const pending = useStore(mcpApprovalStore, (state) => state.pending);
  if (!pending || !dialog) return null;
  const { id } = pending;
  return (
    <dialog.McpApprovalDialog
      key={id}
      request={pending}
      onApprove={() => mcpApprovalStore.approve(id)}
      onReject={() => mcpApprovalStore.reject(id)}
      onExpire={() => mcpApprovalStore.expire(id)}
    />
  );
}
