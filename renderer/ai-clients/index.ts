export { ApprovalQuestion } from "./approval/approval-question.tsx";
export { mcpApprovalStore } from "./approval/approval-store.ts";
export { startMcpBridge } from "./bridge.ts";
export type { WindowServices } from "./window-services.ts";
