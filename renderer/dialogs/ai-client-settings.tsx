import {
  formatCombo,
  getIpcClient,
  hasManual,
  type McpControlError,
  type McpControlRequest,
  type McpServiceState,
  openManualTopic,
} from "@quavrelle/bridge";
import type { MessageKey, MessageParams, Translator } from "@quavrelle/i18n";
import { useEffect, useEffectEvent, useState } from "react";
import { SegmentedControl, Setting, StepperInput, ToggleSwitch, useBusy } from "../controls/index.ts";
import { detailOf, useT } from "../state/index.ts";

/** Lets AI clients on this computer read and edit the open song, and says how to set them up. */
export function McpSettings() {
  const { t } = useT();
  const { state, isBusy, control } = useMcpService();
  const notice = useNotice();
  const [client, setClient] = useState<Client>("claude");
  const { token, configuredPort } = state;
  const url = state.url ?? `http://127.0.0.1:${configuredPort}/mcp`;
  const Setup = SETUPS[client];
  const regenerate = () => {
    // What was copied is of no use any more.
    notice.show(null);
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

const SETUPS = { claude: ClaudeSetup, chatgpt: ChatGptSetup, other: OtherSetup };
type Client = keyof typeof SETUPS;
const CLIENTS = Object.keys(SETUPS) as Client[];

const mcpControlErrorText = (t: Translator["t"], error: McpControlError): string =>
  error.kind === "port-in-use"
    ? t("dialog.mcp.portInUse", { port: error.port })
    : t("dialog.mcp.controlFailed", { detail: error.detail });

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
function useMcpService() {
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

interface SetupProps {
  url: string;
  /** Empty until there is one. */
  token: string;
  isBusy: boolean;
  notice: Notice;
}

/** An extension for Claude Desktop, or a command for Claude Code. */
function ClaudeSetup({ notice, ...server }: SetupProps) {
  const { t } = useT();
  const [isSaving, run] = useBusy();
  const saveExtension = () =>
    run(async () => {
      try {
        const saved = await getIpcClient().mcp.exportExtension();
        notice.show(saved && "dialog.mcp.exported", { path: saved?.path ?? "" });
      } catch (error) {
        console.error("[mcp] failed to save the Claude Desktop extension:", error);
        notice.show("dialog.mcp.exportFailed", { detail: detailOf(error) });
      }
    });
  const failure = notice.textOf("dialog.mcp.exportFailed");
  return (
    <>
      <p>{t("dialog.mcp.desktopWhere")}</p>
      <p>
        <button type="button" className="btn" disabled={isSaving} onClick={saveExtension}>
          {t("dialog.mcp.exportExtension")}
        </button>{" "}
        <span role="status">{notice.textOf("dialog.mcp.exported")}</span>
      </p>
      {failure && (
        <p role="alert" className="dialog-error">
          {failure}
        </p>
      )}
      <ol>
        <li>{t("dialog.mcp.desktopStep1")}</li>
        <li>{t("dialog.mcp.desktopStep2")}</li>
        <li>{t("dialog.mcp.desktopStep3")}</li>
      </ol>
      <p className="hint">{t("dialog.mcp.desktopNewSession")}</p>
      <p className="hint">{t("dialog.mcp.desktopWarning")}</p>
      <details>
        <summary>{t("dialog.mcp.advanced")}</summary>
        <Snippet
          {...server}
          notice={notice}
          textFor={claudeCodeCommand}
          copyKey="dialog.mcp.copyCommand"
          copiedKey="dialog.mcp.copiedCommand"
        />
        <p className="hint">{t("dialog.mcp.codeHint")}</p>
      </details>
    </>
  );
}

/** Lines for the configuration file that the ChatGPT desktop app shares with Codex. */
function ChatGptSetup(props: SetupProps) {
  const { t } = useT();
  return (
    <>
      <p>{t("dialog.mcp.chatgptWhere")}</p>
      <Snippet
        {...props}
        textFor={codexConfigToml}
        copyKey="dialog.mcp.copyToml"
        copiedKey="dialog.mcp.copiedToml"
      />
      <ol>
        <li>{t("dialog.mcp.chatgptStep1")}</li>
        <li>{t("dialog.mcp.chatgptStep2")}</li>
        <li>{t("dialog.mcp.chatgptStep3")}</li>
      </ol>
    </>
  );
}

function OtherSetup() {
  const { t } = useT();
  return (
    <>
      <p>{t("dialog.mcp.otherHint")}</p>
      {hasManual() && (
        <p>
          <button type="button" className="btn" onClick={() => openManualTopic("mcp-clients")}>
            {t("dialog.mcp.otherManual")}
          </button>
        </p>
      )}
      <p className="hint">{t("dialog.mcp.cloudNote")}</p>
    </>
  );
}

interface SnippetProps extends SetupProps {
  textFor: (url: string, token: string) => string;
  copyKey: "dialog.mcp.copyCommand" | "dialog.mcp.copyToml";
  copiedKey: "dialog.mcp.copiedCommand" | "dialog.mcp.copiedToml";
}

/** A text to copy. It is shown without the token, and copied with it. */
function Snippet({ url, token, isBusy, notice, textFor, copyKey, copiedKey }: SnippetProps) {
  const { t } = useT();
  return (
    <>
      <pre>{textFor(url, token ? maskToken(token) : "…")}</pre>
      <p>
        <button
          type="button"
          className="btn"
          disabled={isBusy || !token}
          onClick={() => notice.copy(textFor(url, token), copiedKey)}
        >
          {t(copyKey)}
        </button>{" "}
        <span role="status">{notice.textOf(copiedKey)}</span>
      </p>
    </>
  );
}

/** What the last press on "Copy" or "Save" led to: one message at a time, beside its button. */
interface Notice {
  /** The message's text while it is the last one; else empty. */
  textOf(key: MessageKey): string;
  show(key: MessageKey | null, params?: MessageParams): void;
  /** Copies a text and then shows the message. */
  copy(text: string, done: MessageKey): Promise<void>;
}

function useNotice(): Notice {
  const { t } = useT();
  const [last, setLast] = useState<{ key: MessageKey; params: MessageParams } | null>(null);
  const show: Notice["show"] = (key, params = {}) => setLast(key && { key, params });
  return {
    textOf: (key) => (last?.key === key ? t(key, last.params) : ""),
    show,
    copy: async (text, done) => {
      try {
        await getIpcClient().clipboard.writeText(text);
        show(done);
      } catch (error) {
        console.error("[mcp] failed to copy to the clipboard:", error);
      }
    },
  };
}

/*
 * The texts that set the clients up.
 */

/** The command that makes the server known to Claude Code, in every project of the user. */
export const claudeCodeCommand = (url: string, token: string): string =>
  `claude mcp add --transport http -s user quavrelle ${url} -H "Authorization: Bearer ${token}"`;

/** What the ChatGPT desktop app and Codex need in their configuration file. */
export const codexConfigToml = (url: string, token: string): string =>
  [
    "[mcp_servers.quavrelle]",
    `url = ${tomlString(url)}`,
    `http_headers = { Authorization = ${tomlString(`Bearer ${token}`)} }`,
  ].join("\n");

/** The text as a TOML basic string. */
export const tomlString = (text: string): string => {
  const escaped = text
    .replace(/["\\]/g, "\\$&")
    // biome-ignore lint/suspicious/noControlCharactersInRegex: those are what TOML doesn't take as they are
    .replace(/[\x00-\x1f\x7f]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`);
  return `"${escaped}"`;
};

/** As much of a token as tells it from another. Short ones, written by hand, are not shown at all. */
export const maskToken = (token: string): string =>
  token.length < 16 ? BULLETS : `${token.slice(0, 4)}${BULLETS}${token.slice(-4)}`;

const BULLETS = "•".repeat(12);
