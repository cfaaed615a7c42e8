import { spawn } from "node:child_process";
import type { Opener } from "../api.ts";

const openers: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer.exe" };

/** Hands a path or an address to the system as one argument. Rejects when the system has no opener. */
export const openWithSystem = (target: string): Promise<void> =>
  new Promise((resolve, reject) => {
    const child = spawn(openers[process.platform] ?? "xdg-open", [target], {
      stdio: "ignore",
      detached: true,
    });
    child.once("error", reject);
    child.once("spawn", resolve);
    child.unref();
  });

export const opener: Opener = {
  url: async (url) => {
    const { protocol, href } = new URL(url);
    if (!["http:", "https:"].includes(protocol)) throw new Error(`Not a web address: ${url}`);
    await openWithSystem(href);
  },
  folder: openWithSystem,
};
