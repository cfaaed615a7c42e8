/** A tool call of an AI client, for the document window to carry out. */
export interface ToolRequest {
  id: number;
  tool: string;
  args: Record<string, unknown>;
  /** The user wants to approve edits first. */
  requireApproval?: true;
  /** Comes with `requireApproval`: the approval must settle within this many milliseconds. */
  approvalBudgetMs?: number;
}

export interface ToolPayload {
  text: string;
  data?: Record<string, unknown>;
  /** A refusal that is still a normal answer. */
  isError?: boolean;
}

export interface ToolErrorDetail {
  code: string;
  message: string;
}

export type ToolResponse =
  { id: number; ok: true; result: ToolPayload } | { id: number; ok: false; error: ToolErrorDetail };

export interface ToolCancel {
  id: number;
  reason: string;
}

export interface McpControlRequest {
  action: "start" | "stop" | "setPort" | "regenerateToken" | "setRequireApproval" | "status";
  /** For "setPort". */
  port?: number;
  /** For "setRequireApproval". */
  requireApproval?: boolean;
}

export interface McpServiceState {
  enabled: boolean;
  running: boolean;
  configuredPort: number;
  /** The port it listens on; null while it doesn't. */
  port: number | null;
  url: string | null;
  token: string;
  requireApproval: boolean;
  /** Set only when the request failed. */
  error?: McpControlError;
}

export type McpControlError = { kind: "port-in-use"; port: number } | { kind: "failed"; detail: string };
