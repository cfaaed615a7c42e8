import type { Catalogue } from "../catalogue.ts";
import { app } from "./app.ts";
import { command } from "./command.ts";
import { common } from "./common.ts";
import { dialogs } from "./dialogs.ts";
import { audioInputDialogs } from "./dialogs-audio-input.ts";
import { mcpDialogs } from "./dialogs-mcp.ts";
import { settingsDialog } from "./dialogs-settings.ts";
import { diff } from "./diff.ts";
import { drums } from "./drums.ts";
import { gmPrograms } from "./gm-programs.ts";
import { inspector } from "./inspector.ts";
import { instruments } from "./instruments.ts";
import { key } from "./key.ts";
import { mcp } from "./mcp.ts";
import { menu } from "./menu.ts";
import { music } from "./music.ts";
import { panel } from "./panel.ts";
import { pedal } from "./pedal.ts";
import { unsupported } from "./unsupported.ts";
import { update } from "./update.ts";
import { validation } from "./validation.ts";
import { warning } from "./warning.ts";
import { welcome } from "./welcome.ts";

export { desktop } from "./desktop.ts";

export const catalogue = {
  ...app,
  ...command,
  ...common,
  ...dialogs,
  ...settingsDialog,
  ...audioInputDialogs,
  ...mcpDialogs,
  ...mcp,
  ...drums,
  ...gmPrograms,
  ...music,
  ...inspector,
  ...key,
  ...diff,
  ...menu,
  ...panel,
  ...pedal,
  ...instruments,
  ...unsupported,
  ...update,
  ...validation,
  ...warning,
  ...welcome,
} satisfies Catalogue;
