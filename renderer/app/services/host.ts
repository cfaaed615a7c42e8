import { runAction } from "../actions/index.ts";
import { askBeforeClosing, openPath } from "../documents/index.ts";

/**
 * Listens to what the main process asks of the window, and then tells it that the window is ready. In a plain
 * browser there is none: then the window works without files.
 */
export function answerHost(): () => void {
  if (!globalThis.quavrelle) return () => {};
  const { menu, file, window, app } = globalThis.quavrelle;
  // One after another, so that the file asked for last is the one that stays open.
  let opening = Promise.resolve();
  const ends = [
    menu.onAction(runAction),
    file.onOpenPath((path) => {
      opening = opening.then(() => openPath(path));
    }),
    window.onCloseRequest(askBeforeClosing),
  ];
  app.notifyReady();
  return () => {
    for (const end of ends) end();
  };
}
