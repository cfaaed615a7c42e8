import { runAction } from "../actions/index.ts";
import { askBeforeClosing, openPath } from "../documents/index.ts";
import type { End } from "./observe.ts";

/**
 * Listens to what the main process asks of the window, and then tells it that the window is ready. In a plain
 * browser there is none: then the window works without files.
 */
export function answerHost(): readonly End[] {
  if (!globalThis.quavrelle) return [];
  const { menu, file, window, app } = globalThis.quavrelle;
  const ends = [menu.onAction(runAction), file.onOpenPath(openPath), window.onCloseRequest(askBeforeClosing)];
  app.notifyReady();
  return ends;
}
