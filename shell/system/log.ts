import { appendFileSync, mkdirSync, statSync } from "node:fs";
import { dirname } from "node:path";
import { inspect } from "node:util";
import type { LogFacility } from "../api.ts";

/** Writes each line at once, so that the last ones before a crash are there. */
export const createLog = (): LogFacility => {
  let write = (_line: string) => {};

  const line =
    (level: string) =>
    (...parts: unknown[]) => {
      const text = parts.map((part) => (typeof part === "string" ? part : inspect(part))).join(" ");
      write(`${new Date().toISOString()} [${level}] ${text}\n`);
    };
  const error = line("error");

  return {
    start: ({ file, maxBytes, archive, captureUncaught }) => {
      write = (text) => {
        try {
          mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
          const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
          if (size > 0 && size + Buffer.byteLength(text) > maxBytes) archive(file);
          appendFileSync(file, text, { mode: 0o600 });
        } catch {
          // Neither a full disk nor a folder that can't be made may end the program.
        }
      };
      if (!captureUncaught) return;
      process.on("uncaughtException", (reason) => error("Uncaught:", reason));
      process.on("unhandledRejection", (reason) => error("Unhandled rejection:", reason));
    },
    info: line("info"),
    warn: line("warn"),
    error,
  };
};
