export { McpApprovalDialog } from "./approval-dialog.tsx";
