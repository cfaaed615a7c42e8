import { existsSync, renameSync } from "node:fs";
import { join, parse } from "node:path";
import type { LogFacility, Off } from "@quavrelle/shell/api";

const maxBytes = 1024 * 1024;
const archives = 7;

/** Starts the log file; errors that nobody catches go there too. */
export const initializeFileLogging = (log: LogFacility, folder: string): void => {
  log.start({ file: join(folder, "main.log"), maxBytes, archive: rotateLogFile, captureUncaught: true });
  log.info("[main] app started");
};

/** Moves the full log file into the archives; the oldest is overwritten. Never fails. */
export const rotateLogFile = (file: string): void => {
  try {
    for (const { from, to } of computeLogRotations(file, archives))
      if (existsSync(from)) renameSync(from, to);
  } catch (error) {
    console.error("[log] rotation failed:", error);
  }
};

/** The renames that make room for a new log file, in order: main.6.log becomes main.7.log first. */
const computeLogRotations = (file: string, count: number): { from: string; to: string }[] => {
  const { dir, name, ext } = parse(file);
  const archive = (number: number) => join(dir, `${name}.${number}${ext}`);
  const older = Array.from({ length: count - 1 }, (_, index) => count - 1 - index);
  return [
    ...older.map((number) => ({ from: archive(number), to: archive(number + 1) })),
    { from: file, to: archive(1) },
  ];
};

interface ConsoleSource {
  on(event: "console", listener: (level: string, text: string) => void): Off;
}

/** Copies what a page prints to the process console and into the log. */
export const forwardRendererConsole = (page: ConsoleSource, log: LogFacility): void => {
  page.on("console", (level, text) => {
    const line = `[renderer:${level}] ${text}`;
    console.log(line);
    if (level === "error") log.error(line);
    else if (level === "warning") log.warn(line);
    else log.info(line);
  });
};
