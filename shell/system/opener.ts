import { spawn } from "node:child_process";
import type { Opener } from "../api.ts";
import { inWindows } from "./windows.ts";

const openers: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "open",
  win32: inWindows("explorer.exe"),
};

/** An opener that still runs after this has found a program, and some stay as long as that one does. */
const FOUND_MS = 3000;

/**
 * Hands a path or an address to the system as one argument. Rejects when the system has no opener, or one
 * that finds no program for it.
 */
export const openWithSystem = (target: string): Promise<void> =>
  new Promise((resolve, reject) => {
    const child = spawn(openers[process.platform] ?? "xdg-open", [target], {
      stdio: "ignore",
      detached: true,
    });
    child.once("error", reject);
    child.once("spawn", () => setTimeout(resolve, FOUND_MS).unref());
    // Explorer ends with 1 also when all went well.
    child.once("exit", (code) =>
      code && process.platform !== "win32"
        ? reject(new Error("The system found no program to open it with."))
        : resolve(),
    );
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
