/*
 * Connects the service for AI clients to the rest of the app. It builds the service from the
 * shell, the document channels and the drawing and usage functions, and answers two channels: one
 * hands control requests to the service, the other saves a copy of the bundled extension where the
 * user chooses.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { ipcChannels } from "@quavrelle/bridge";
import type { Shell } from "@quavrelle/shell/api";
import type { SaveDialog } from "../channels/file-channels.ts";
import type { DocumentChannels } from "../channels/page-channels.ts";
import { writeInTurn } from "../files/atomic-write.ts";
import { mainTranslator } from "../locale.ts";
import { renderScoreImage } from "../print/score-image.ts";
import type { Usage } from "../telemetry/usage.ts";
import type { Delivery } from "../window/delivery.ts";
import { createMcpService } from "./service.ts";
import { createWindowCalls } from "./window-calls.ts";

interface McpParts {
  shell: Shell;
  channels: DocumentChannels;
  delivery: Pick<Delivery, "readyDeliveryWindow">;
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
  const service = createMcpService({
    settingsFile,
    sandboxed,
    appVersion: shell.app.version,
    windowCalls: createWindowCalls(channels, delivery.readyDeliveryWindow),
    // Binds the shell here, so that the tools can draw with just the model and the options.
    renderImage: (modelJson, options) => renderScoreImage(shell, modelJson, options),
    recordUse: () => usage.record({ name: "feature.use", props: { feature: "mcp" } }),
  });
  channels.answer(ipcChannels.mcpControl, service.runControl);
  channels.answer(ipcChannels.mcpExportExtension, async (_, window) => {
    // Read before the dialog opens: if the bundle can't be read, the request fails before the user
    // has picked a place.
    const bundle = await readFile(join(shell.app.resourcesDirectory, "claude-desktop/quavrelle.mcpb"));
    const name = mainTranslator().t("dialog.mcp.extensionFileType");
    const chosen = await saveDialog(window, {
      defaultPath: "Quavrelle.mcpb",
      filters: [{ name, extensions: ["mcpb"] }],
    });
    // Without a choice nothing is written, and the page gets the dialog's empty answer. A failed
    // write rejects instead of returning the choice.
    if (chosen) await writeInTurn(chosen.path, bundle);
    return chosen;
  });
  // Passed on without its object, like runControl and resume, so none of them may rely on `this`.
  shell.app.on("before-quit", service.suspend);
  void service.resume();
  return { resume: service.resume };
};
