import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { appTools } from "./app-tools.ts";
import { effectTools } from "./effect-tools.ts";
import { registerPing } from "./ping.ts";
import { readTools } from "./read-tools.ts";
import { registerResources } from "./resources.ts";
import { type RenderImage, registerScoreImageTool } from "./score-image.ts";
import { structureTools } from "./structure-tools.ts";
import { type CallWindow, registerWindowTools } from "./window-tools.ts";
import { writeTools } from "./write-tools.ts";

export interface McpCatalogDeps {
  appVersion: string;
  /** Asks the document window. */
  call: CallWindow;
  renderImage: RenderImage;
}

/** Tells a protocol server everything that AI clients can do. They see the tools in this order. */
export const registerCatalog = (server: McpServer, deps: McpCatalogDeps): void => {
  registerPing(server, deps.appVersion);
  registerResources(server, deps);
  registerWindowTools(server, deps.call, readTools);
  registerScoreImageTool(server, deps);
  registerWindowTools(server, deps.call, [...writeTools, ...structureTools, ...effectTools, ...appTools]);
};
