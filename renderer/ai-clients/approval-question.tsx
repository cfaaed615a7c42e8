import { lazy, Suspense } from "react";
import { useStore } from "zustand";
import { mcpApprovalStore } from "./approval-store.ts";

const McpApprovalDialog = lazy(async () => ({
  default: (await import("./approval-dialog.tsx")).McpApprovalDialog,
}));

/** Asks the user about the request that waits. Whatever else is open stays in sight while the question loads. */
export function ApprovalQuestion() {
  const pending = useStore(mcpApprovalStore, (state) => state.pending);
  if (!pending) return null;
  const { id } = pending;
  return (
    <Suspense fallback={null}>
      <McpApprovalDialog
        key={id}
        request={pending}
        onApprove={() => mcpApprovalStore.approve(id)}
        onReject={() => mcpApprovalStore.reject(id)}
        onExpire={() => mcpApprovalStore.expire(id)}
      />
    </Suspense>
  );
}
