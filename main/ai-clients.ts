import { ipcChannels, type McpServiceState } from "@quavrelle/bridge";
import type { DocumentChannels } from "./channels/page-channels.ts";

const missing = "This build has no server for AI clients.";

const stopped: McpServiceState = {
  enabled: false,
  running: false,
  configuredPort: 4747,
  port: null,
  url: null,
  token: "",
  requireApproval: false,
};

/** Tells pages the truth about the server for AI clients: this build has none. */
export const registerAiClientChannels = ({ answer }: DocumentChannels): void => {
  answer(ipcChannels.mcpControl, ({ action }) =>
    action === "status" ? stopped : { ...stopped, error: { kind: "failed", detail: missing } },
  );
  answer(ipcChannels.mcpExportExtension, () => {
    throw new Error(missing);
  });
};
