import { getIpcClient, type McpControlRequest, type McpServiceState } from "@quavrelle/bridge";
import { useEffect, useEffectEvent, useState } from "react";
import { detailOf } from "../../../i18n/index.ts";
import { useBusy } from "../../frame/index.ts";

const UNKNOWN: McpServiceState = {
  enabled: false,
  running: false,
  configuredPort: 4747,
  port: null,
  url: null,
  token: "",
  requireApproval: false,
};

/** The server for AI clients as the main process last described it, and the way to ask for a change. */
export function useMcpService() {
  const [state, setState] = useState(UNKNOWN);
  const [isBusy, run] = useBusy();

  const control = (request: McpControlRequest) =>
    run(async () => {
      try {
        setState(await getIpcClient().mcp.control(request));
      } catch (error) {
        console.error("[mcp] control request failed:", error);
        setState((last) => ({ ...last, error: { kind: "failed", detail: detailOf(error) } }));
      }
    });
  const askForStatus = useEffectEvent(() => void control({ action: "status" }));
  useEffect(() => askForStatus(), []);
  return { state, isBusy, control };
}
