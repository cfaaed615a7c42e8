import { randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import {
  ipcChannels,
  type McpControlError,
  type McpControlRequest,
  type McpServiceState,
} from "@quavrelle/bridge";
import type { Shell } from "@quavrelle/shell/api";
import type { DocumentChannels } from "../channels/channels.ts";
import type { SaveDialog } from "../channels/file-channels.ts";
import { writeInTurn } from "../files/atomic-write.ts";
import { forUser } from "../files/refusals.ts";
import { mainTranslator } from "../locale.ts";
import { renderScoreImage } from "../print/print.ts";
import { readAllSettings, writeSetting } from "../stores/settings.ts";
import type { Usage } from "../telemetry/usage.ts";
import type { Delivery } from "../window/document-window.ts";
import type { McpEndpoint, McpServerConfig } from "./endpoint.ts";
import { McpPortInUseError } from "./errors.ts";
import { settleExport } from "./export-target.ts";
import { type CallWindow, createWindowCalls, serverStopped } from "./window-calls.ts";

interface McpParts {
  shell: Shell;
  channels: DocumentChannels;
  delivery: Pick<Delivery, "readyDeliveryWindow" | "whenReady">;
  settingsFile: string;
  saveDialog: SaveDialog;
  usage: Usage;
  sandboxed: boolean;
}

/**
 * Lets AI clients on this computer work on the open song, if the user has enabled that. Gives the function that
 * takes up again what a quit has ended, for when the user cancels the quit.
 */
export const initializeMcpService = ({
  shell,
  channels,
  delivery,
  settingsFile,
  saveDialog,
  usage,
  sandboxed,
}: McpParts) => {
  let isToldOfExtension = false;
  const tellOfOldExtension = () => {
    if (isToldOfExtension) return;
    isToldOfExtension = true;
    delivery.whenReady(() => {
      const { t } = mainTranslator();
      void shell.dialogs.message({
        type: "info",
        message: t("dialog.mcp.oldExtension"),
        detail: t("dialog.mcp.oldExtensionDetail"),
        buttons: [t("common.ok")],
        defaultButton: 0,
        closeButton: 0,
        isUnasked: true,
      });
    });
  };
  const service = createMcpService({
    settingsFile,
    sandboxed,
    appVersion: shell.app.version,
    windowCalls: createWindowCalls(channels, delivery.readyDeliveryWindow),
    renderImage: (modelJson, options) => renderScoreImage(shell, modelJson, options),
    refusedOldExtension: tellOfOldExtension,
    recordUse: () => usage.record({ name: "feature.use", props: { feature: "mcp" } }),
  });
  channels.answer(ipcChannels.mcpControl, service.runControl);
  channels.answer(ipcChannels.mcpExportExtension, async (_, window) => {
    const bundle = await readFile(join(shell.app.resourcesDirectory, "claude-desktop/quavrelle.mcpb"));
    const name = mainTranslator().t("dialog.mcp.extensionFileType");
    const chosen = await saveDialog(window, {
      defaultPath: "Quavrelle.mcpb",
      filters: [{ name, extensions: ["mcpb"] }],
    });
    if (chosen) await forUser(chosen.path, () => writeInTurn(chosen.path, bundle));
    return chosen;
  });
  shell.app.on("before-quit", service.suspend);
  void service.resume();
  return { resume: service.resume };
};

interface McpServiceParts extends Omit<McpServerConfig, "call" | "port" | "token"> {
  settingsFile: string;
  windowCalls: ReturnType<typeof createWindowCalls>;
  /** Files are written where the user chooses, which takes time. */
  sandboxed: boolean;
  /** The server has been started. */
  recordUse(): void;
}

const defaultPort = 4747;
const answerLimitMs = 15_000;
/** For calls that may wait for the user. */
const decisionLimitMs = 120_000;

/**
 * Switches the server for AI clients on and off as the user wants it, and remembers that in the settings. What is
 * asked of it happens in turn, so a stop also ends a start that is still under way.
 */
const createMcpService = ({ settingsFile, windowCalls, sandboxed, recordUse, ...deps }: McpServiceParts) => {
  let endpoint: McpEndpoint | null = null;
  let startFailure: McpControlError | null = null;
  let requireApproval = false;
  let lastTurn: Promise<unknown> = Promise.resolve();

  const inTurn = <Result>(task: () => Promise<Result>): Promise<Result> => {
    const result = lastTurn.then(task);
    lastTurn = result.catch(() => {});
    return result;
  };
  const write = (key: string, value: unknown) => writeSetting(settingsFile, `mcp.${key}`, value);
  /** Users know the program's folder, and not what lies in it. */
  const forSettings = <Result>(task: () => Promise<Result>) => forUser(dirname(settingsFile), task);

  const callTool: CallWindow = async (tool, args, { minTimeoutMs = 0, needsConsent = false, ...caller }) => {
    if (!endpoint) throw serverStopped();
    const terms = () => {
      const limit = requireApproval || sandboxed ? decisionLimitMs : answerLimitMs;
      const timeoutMs = Math.max(limit, minTimeoutMs);
      return { timeoutMs, requireApproval: requireApproval && needsConsent };
    };
    // In a sandboxed build the user chooses the file.
    const settle = sandboxed ? {} : { settle: settleExport };
    return windowCalls.callRenderer({ ...caller, needsConsent, tool, args, terms, ...settle });
  };

  const startMcp = async () => {
    if (endpoint) return;
    const settings = await readAllSettings(settingsFile);
    requireApproval = settings["mcp.requireApproval"] === true;
    const token = tokenOf(settings) || (await regenerateToken());
    // The protocol library is as large as the rest of the main process, and most users never need it.
    const { createMcpServer } = await import("./endpoint.ts");
    const started = createMcpServer({ ...deps, call: callTool, port: portOf(settings), token });
    try {
      await started.start();
    } catch (error) {
      startFailure = controlErrorOf(error);
      throw error;
    }
    startFailure = null;
    endpoint = started;
    recordUse();
  };

  const stopMcp = async () => {
    const running = endpoint;
    if (!running) return;
    endpoint = null;
    windowCalls.rejectPendingCalls();
    // The clients' answers need a moment to get out before their sessions end.
    await nextTurn();
    await running.stop();
  };

  const startIfEnabled = async () => {
    if ((await readAllSettings(settingsFile))["mcp.enabled"] === true) await startMcp();
  };

  /** A server that could not start before gets another try: it may be off only because its port was taken. */
  const restart = async () => {
    await stopMcp();
    await startIfEnabled();
  };

  const regenerateToken = async () => {
    const token = randomBytes(32).toString("base64url");
    await write("token", token);
    return token;
  };

  const actions: Record<McpControlRequest["action"], (request: McpControlRequest) => Promise<void>> = {
    async status() {},
    async start() {
      await startMcp();
      await write("enabled", true);
    },
    async stop() {
      await stopMcp();
      await write("enabled", false);
    },
    async setPort({ port }) {
      if (!isOpenToUsers(port)) throw new Error("Port must be an integer between 1024 and 65535");
      await write("port", port);
      await restart();
    },
    async regenerateToken() {
      await regenerateToken();
      await restart();
    },
    async setRequireApproval({ requireApproval: wanted }) {
      if (typeof wanted !== "boolean") throw new Error("requireApproval must be true or false");
      await write("requireApproval", wanted);
      requireApproval = wanted;
    },
  };

  const perform = async (request: McpControlRequest): Promise<McpControlError | null> => {
    if (!Object.hasOwn(actions, request.action))
      return { kind: "failed", detail: `Unknown action: ${request.action}` };
    try {
      await forSettings(() => actions[request.action](request));
      return null;
    } catch (error) {
      console.error("[mcp] control request failed:", error);
      return controlErrorOf(error);
    }
  };

  const currentState = async (): Promise<McpServiceState> => {
    const settings = await readAllSettings(settingsFile);
    return {
      enabled: settings["mcp.enabled"] === true,
      configuredPort: portOf(settings),
      token: tokenOf(settings),
      requireApproval: settings["mcp.requireApproval"] === true,
      ...(endpoint?.status() ?? { running: false, port: null, url: null }),
    };
  };

  return {
    /** Starts the server when the user has enabled it. Never rejects: the program runs on without it. */
    resume: (): Promise<void> =>
      inTurn(startIfEnabled).catch((error) =>
        console.error("[mcp] autostart failed (app startup continues):", error),
      ),

    /** Stops the server until the next `resume`. */
    suspend: (): Promise<void> => inTurn(stopMcp),

    /**
     * Does what the settings section asks for, and gives the state afterwards. Who only asks for the state learns why
     * a server that is enabled doesn't run: it may have failed when the program started, unseen.
     */
    runControl: (request: McpControlRequest): Promise<McpServiceState> =>
      inTurn(async () => {
        const failure = await perform(request);
        const state = await forSettings(currentState);
        const isDown = request.action === "status" && state.enabled && !state.running;
        const error = failure ?? (isDown ? startFailure : null);
        return { ...state, ...(error && { error }) };
      }),
  };
};

const isOpenToUsers = (port = 0) => Number.isInteger(port) && port >= 1024 && port <= 65535;

/** A port that somebody wrote into the file by hand is used as it is. */
const portOf = ({ "mcp.port": port }: Record<string, unknown>): number =>
  Number.isInteger(port) ? Number(port) : defaultPort;

/** Empty when there is none. */
const tokenOf = ({ "mcp.token": token }: Record<string, unknown>): string =>
  typeof token === "string" ? token : "";

const controlErrorOf = (error: unknown): McpControlError =>
  error instanceof McpPortInUseError
    ? { kind: "port-in-use", port: error.port }
    : {
        kind: "failed",
        detail: error instanceof Error ? error.message : "The MCP server control request failed.",
      };
