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

/** The path with "~" for the user's own folder. */
export function shortPath(path: string): string {
  const { home } = document.documentElement.dataset;
  const isWithin = home && path.startsWith(home) && /^[\\/]/.test(path.slice(home.length));
  return isWithin ? `~${path.slice(home.length)}` : path;
}

/** The web site of whoever made this build, without a slash at its end; null when it knows none. */
export const makerSite = (): string | null => document.documentElement.dataset.site ?? null;

/** The site holds the manual, too. */
export const hasManual = (): boolean => makerSite() !== null;

/** Opens the manual's page on the topic in the system's browser. */
export const openManualTopic = (topic: ManualHelpTopic): void => {
  try {
    getIpcClient().manual.open(topic);
  } catch (error) {
    console.warn("manual: could not reach the main process", error);
  }
};
