/*
 * Draws the panel that runs the MCP server and prepares clients for it. Each control sends a
 * request through `control` and shows what `state` says afterwards, so the panel holds no copy of
 * the server's settings. Its own state is the chosen client, which picks the setup shown below,
 * and one notice shared with that setup, so a message from either replaces the one before.
 */
import { formatCombo, type McpControlError } from "@quavrelle/bridge";
import type { Translator } from "@quavrelle/i18n";
import { useState } from "react";
import { SegmentedControl, StepperInput, ToggleSwitch } from "../../../controls/index.ts";
import { useT } from "../../../i18n/index.ts";
import { Setting } from "../../frame/index.ts";
import { ChatGptSetup, ClaudeSetup, OtherSetup } from "./client-setups.tsx";
import { maskToken } from "./setup-texts.ts";
import { useMcpService } from "./use-mcp-service.ts";
import { useNotice } from "./use-notice.ts";

/**
 * The keys do three jobs: they are the values of the selector, its order, and the ends of the
 * message keys for its labels. A new client needs an entry here and a text under
 * dialog.mcp.client.
 */
const SETUPS = { claude: ClaudeSetup, chatgpt: ChatGptSetup, other: OtherSetup };
type Client = keyof typeof SETUPS;
const CLIENTS = Object.keys(SETUPS) as Client[];

/** Lets AI clients on this computer read and edit the open song, and says how to set them up. */
export function McpSettings() {
  const { t } = useT();
  const { state, isBusy, control } = useMcpService();
  const notice = useNotice();
  const [client, setClient] = useState<Client>("claude");
  // The token is an empty string until there is one. It then shows the pending hint, hides the
  // code and disables copying.
  const { token, configuredPort } = state;
  // The address that the server reports goes first, as its port may differ from the configured
  // one. With no address and port 5000 configured, the fallback ends in 5000/mcp.
  const url = state.url ?? `http://127.0.0.1:${configuredPort}/mcp`;
  // Needs the capital letter: JSX takes a lower-case name for an HTML element. Another client
  // means another component, so the state of the previous setup is dropped.
  const Setup = SETUPS[client];
  const regenerate = () => {
    // What was copied is of no use any more.
    notice.show(null);
    // Sent after the notice is cleared, so the old message does not stand while the request runs.
    void control({ action: "regenerateToken" });
  };
  return (
    <>
      <Setting
        label={t("dialog.mcp.title")}
        hint={t("dialog.mcp.enableHint", { undo: formatCombo("Mod+z") })}
      >
        <ToggleSwitch
          label={t("dialog.mcp.enableToggle")}
          checked={state.running}
          disabled={isBusy}
          onChange={(isOn) => control({ action: isOn ? "start" : "stop" })}
        />
      </Setting>
      <Setting label={t("dialog.mcp.approval")} hint={t("dialog.mcp.approvalHint")}>
        <ToggleSwitch
          label={t("dialog.mcp.approvalToggle")}
          checked={state.requireApproval}
          disabled={isBusy}
          onChange={(requireApproval) => control({ action: "setRequireApproval", requireApproval })}
        />
      </Setting>
      <Setting label={t("dialog.mcp.port")}>
        <StepperInput
          ariaLabel={t("dialog.mcp.portA11y")}
          min={1024}
          max={65535}
          value={configuredPort}
          disabled={isBusy}
          onCommit={(port) => control({ action: "setPort", port })}
        />
      </Setting>
      <Setting label={t("dialog.mcp.url")}>
        <code>{url}</code>
      </Setting>
      <Setting
        label={t("dialog.mcp.token")}
        hint={!token && t("dialog.mcp.tokenPending")}
        below={
          <p className="hint">
            <b>{t("dialog.mcp.tokenWarningLead")}</b> {t("dialog.mcp.tokenWarningBody")}{" "}
            <span role="status">{notice.textOf("dialog.mcp.copiedToken")}</span>
          </p>
        }
      >
        {token && <code>{maskToken(token)}</code>}
        <button
          type="button"
          className="btn"
          disabled={isBusy || !token}
          onClick={() => notice.copy(token, "dialog.mcp.copiedToken")}
        >
          {t("dialog.mcp.copy")}
        </button>
        <button type="button" className="btn" disabled={isBusy} onClick={regenerate}>
          {t("dialog.mcp.regenerate")}
        </button>
      </Setting>
      <Setting
        label={t("dialog.mcp.client")}
        below={
          <div className="client-setup">
            <Setup url={url} token={token} isBusy={isBusy} notice={notice} />
          </div>
        }
      >
        <SegmentedControl
          ariaLabel={t("dialog.mcp.clientA11y")}
          value={client}
          options={CLIENTS.map((value) => ({ value, label: t(`dialog.mcp.client.${value}`) }))}
          onChange={setClient}
        />
      </Setting>
      {state.error && (
        <p role="alert" className="dialog-error is-sticky">
          ⚠ {mcpControlErrorText(t, state.error)}
        </p>
      )}
    </>
  );
}

/**
 * Checking the kind narrows the type: a port in use carries the port to name in the message, and
 * the other case carries a detail text.
 */
const mcpControlErrorText = (t: Translator["t"], error: McpControlError): string =>
  error.kind === "port-in-use"
    ? t("dialog.mcp.portInUse", { port: error.port })
    : t("dialog.mcp.controlFailed", { detail: error.detail });
