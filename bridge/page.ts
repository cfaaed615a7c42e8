import type { IpcClient } from "./client.ts";
import type { ManualHelpTopic } from "./manual.ts";

declare global {
  var quavrelle: IpcClient | undefined;
}

/** The page's bridge object. Throws where there is none, as in a plain browser. */
export const getIpcClient = (): IpcClient => {
  if (!globalThis.quavrelle)
    throw new Error("IPC bridge (window.quavrelle) is missing; preload failed to initialize");
  return globalThis.quavrelle;
};

/** Whether this build knows a site with a manual. */
export const hasManual = (): boolean => document.documentElement.dataset.manual !== undefined;

/** Opens the manual's page on the topic in the system's browser. */
export const openManualTopic = (topic: ManualHelpTopic): void => {
  try {
    getIpcClient().manual.open(topic);
  } catch (error) {
    console.warn("manual: could not reach the main process", error);
  }
};
