import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { delimiter, join, resolve } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium, type Frame, type Page } from "playwright";
import { onTestFinished } from "vitest";
import { startScreen } from "./screen.ts";

/** Tests and benches run in the project's folder. */
const main = resolve("dist/main/main.js");

interface StartOptions {
  args?: readonly string[];
  /** Added to the environment. */
  env?: Record<string, string>;
  /** Shell scripts that stand for programs of the system, by name. */
  fakes?: Record<string, string>;
  /** Added to the browser's. */
  flags?: readonly string[];
  /** Of an earlier program, to start where it ended. It is then not removed by `stop`. */
  home?: string;
}

/** The built program, running on a screen of its own with a home folder of its own. */
export interface Program {
  /** The shell's frame: menu bar and dialogs. */
  frame: Page;
  /** The document, with the bridge object `quavrelle`. */
  document: Frame;
  home: string;
  dataDirectory: string;
  process: ChildProcess;
  browserId: number;
  /** When the process was started, as from `Date.now`. */
  startedAt: number;
  /** Resolves with the exit code, null when it was killed. */
  ended: Promise<number | null>;
  /** What it has printed so far. */
  output(): string;
  /** Presses keys on the screen's keyboard, as in "ctrl+n". */
  press(...keys: string[]): void;
  /** Starts the program again on the same screen and home, and waits until that process ends. */
  startSecond(args: readonly string[], workingDirectory: string): Promise<number | null>;
  /** Kills the main process, as a crash would. Nothing may be asked of its pages afterwards. */
  kill(): Promise<void>;
  stop(): Promise<void>;
}

const exitOf = (child: ChildProcess) =>
  new Promise<number | null>((resolve) => child.once("exit", (code) => resolve(code)));

/** Asks again until there is an answer; fails with the description when there is none in time. */
export const eventually = async <T>(what: string, ask: () => T | Promise<T>, patience = 20_000) => {
  const end = Date.now() + patience;
  for (;;) {
    const answer = await ask();
    if (answer) return answer as NonNullable<T>;
    if (Date.now() > end) throw new Error(`Waited in vain: ${what}`);
    await sleep(50);
  }
};

export const isRunning = (id: number): boolean => {
  try {
    process.kill(id, 0);
    return true;
  } catch {
    return false;
  }
};

const isWindow = (url: string) => url.includes("/__shell/window/");

/**
 * Finds the window of the program that runs on this folder. The title comes last, when the page answers keys:
 * whoever attaches while the page still loads may wait for it for ever.
 */
export const attach = async (dataDirectory: string) => {
  const browser = await eventually("the window", async () => {
    try {
      const [port] = readFileSync(join(dataDirectory, "browser", "DevToolsActivePort"), "utf8").split("\n");
      const address = `http://127.0.0.1:${port}`;
      const pages = (await (await fetch(`${address}/json/list`)).json()) as { url: string; title: string }[];
      const isReady = pages.some(({ url, title }) => isWindow(url) && title.includes(" — "));
      return isReady ? address : null;
    } catch {
      // The file may still name an earlier browser.
      return null;
    }
  });
  const attached = await chromium.connectOverCDP(browser);
  const frame = attached
    .contexts()[0]!
    .pages()
    .find((page) => isWindow(page.url()))!;
  // The shell answers the browser's questions; without a listener they would be answered here.
  frame.on("dialog", () => {});
  const document = await eventually("the document", () => frame.frame({ url: /index\.html$/ }));
  return { attached, frame, document };
};

export const startProgram = async ({
  args = [],
  env = {},
  fakes = {},
  flags = [],
  home,
}: StartOptions = {}): Promise<Program> => {
  const screen = await startScreen();
  const ownHome = home ?? mkdtempSync(join(tmpdir(), "quavrelle-test-"));
  const programs = join(ownHome, "programs");
  mkdirSync(programs, { recursive: true });
  for (const [name, script] of Object.entries(fakes))
    writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const environment = {
    ...process.env,
    DISPLAY: screen.name,
    HOME: ownHome,
    PATH: `${programs}${delimiter}${process.env.PATH}`,
    XDG_CONFIG_HOME: join(ownHome, "config"),
    QUAVRELLE_BROWSER_FLAGS: ["--remote-debugging-port=0", ...flags].join(" "),
    ...env,
  };
  const start = (given: readonly string[], cwd: string) =>
    spawn(process.execPath, [main, ...given], { env: environment, cwd });

  const dataDirectory = join(ownHome, "config", "Quavrelle");
  const portFile = join(dataDirectory, "browser", "DevToolsActivePort");
  rmSync(portFile, { force: true });
  const startedAt = Date.now();
  const child = start(args, ownHome);
  const ended = exitOf(child);
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream.on("data", (text) => {
      output += text;
    });

  const reach = async () => {
    await eventually("the browser's port", () => {
      if (child.exitCode !== null) throw new Error(`The program has ended:\n${output}`);
      return existsSync(portFile);
    });
    const found = await attach(dataDirectory);
    return { ...found, browserId: await browserIdOf(found.attached) };
  };
  const { attached, frame, document, browserId } = await reach().catch((error) => {
    // Nobody could stop it later.
    child.kill("SIGKILL");
    screen.stop();
    throw error;
  });

  return {
    frame,
    document,
    home: ownHome,
    dataDirectory,
    process: child,
    browserId,
    startedAt,
    ended,
    output: () => output,
    press: (...keys) => {
      execFileSync("xdotool", ["key", "--delay", "50", ...keys], { env: environment });
    },
    startSecond: (given, cwd) => exitOf(start(given, cwd)),
    kill: async () => {
      // The browser would wait for whoever is attached.
      await attached.close();
      child.kill("SIGKILL");
      await ended;
    },
    stop: async () => {
      await attached.close().catch(() => {});
      child.kill();
      await ended;
      if (isRunning(browserId)) process.kill(browserId, "SIGKILL");
      screen.stop();
      if (!home) await removeFolder(ownHome);
    },
  };
};

/** Opens the file as a second start would, without the time that such a one takes. */
export const openIn = ({ home, dataDirectory }: Program, path: string) =>
  connect(join(dataDirectory, "instance.sock")).end(
    `${JSON.stringify({ args: [path], workingDirectory: home })}\n`,
  );

/** A program that is stopped when the test is over. */
export const startForTest = async (options?: StartOptions): Promise<Program> => {
  const program = await startProgram(options);
  onTestFinished(program.stop);
  return program;
};

/** The browser's helpers may still write for a moment after its end. */
const removeFolder = (folder: string) =>
  eventually("the folder to go", () => {
    try {
      rmSync(folder, { recursive: true, force: true });
      return true;
    } catch {
      return false;
    }
  });

const browserIdOf = async (browser: Awaited<ReturnType<typeof chromium.connectOverCDP>>) => {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  return processInfo.find(({ type }) => type === "browser")!.id;
};
