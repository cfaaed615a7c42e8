export { ApprovalQuestion } from "./approval-question.tsx";
export { startMcpBridge } from "./bridge.ts";
