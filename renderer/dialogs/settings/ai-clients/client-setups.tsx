/*
 * Tells how to connect each kind of AI client to the server, with a component per kind. The
 * address, token, busy flag and notice all come from the parent through SetupProps, and a shared
 * snippet turns address and token into a text to copy. The notice is shared as well: a component
 * shows a message under a key and reads it back by the same key, so each message appears beside
 * the button it belongs to.
 */
import { getIpcClient, openManualTopic } from "@quavrelle/bridge";
import { detailOf, useT } from "../../../i18n/index.ts";
import { useBusy } from "../../frame/index.ts";
import { claudeCodeCommand, codexConfigToml, maskToken } from "./setup-texts.ts";
import type { Notice } from "./use-notice.ts";

export interface SetupProps {
  url: string;
  /** Empty until there is one. */
  token: string;
  isBusy: boolean;
  notice: Notice;
}

/** An extension for Claude Desktop, or a command for Claude Code. */
export function ClaudeSetup({ notice, ...server }: SetupProps) {
  const { t } = useT();
  // Separate from the isBusy of the props: saving the extension disables its own button, and a
  // request to the server does not.
  const [isSaving, run] = useBusy();
  const saveExtension = () =>
    run(async () => {
      // Errors are caught within the job, so the promise of `run` does not reject and the click
      // handler needs no catch of its own.
      try {
        const saved = await getIpcClient().mcp.exportExtension();
        // When nothing was saved, `&&` passes the empty answer on in place of a key, so no success
        // is reported. The fallback for the path serves that case.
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
export function ChatGptSetup(props: SetupProps) {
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

export function OtherSetup() {
  const { t } = useT();
  return (
    <>
      <p>{t("dialog.mcp.otherHint")}</p>
      <p>
        <button type="button" className="btn" onClick={() => openManualTopic("mcp-clients")}>
          {t("dialog.mcp.otherManual")}
        </button>
      </p>
      <p className="hint">{t("dialog.mcp.cloudNote")}</p>
    </>
  );
}

interface SnippetProps extends SetupProps {
  /**
   * Called twice for each snippet, once with a masked token to show and once with the real one to
   * copy, so it must depend on its arguments alone.
   */
  textFor: (url: string, token: string) => string;
  copyKey: "dialog.mcp.copyCommand" | "dialog.mcp.copyToml";
  copiedKey: "dialog.mcp.copiedCommand" | "dialog.mcp.copiedToml";
}

/** A text to copy. It is shown without the token, and copied with it. */
function Snippet({ url, token, isBusy, notice, textFor, copyKey, copiedKey }: SnippetProps) {
  const { t } = useT();
  // Before there is a token the text shows an ellipsis in its place, and the button is disabled,
  // so a text without a token cannot be copied.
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
