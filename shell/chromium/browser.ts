import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { existsSync, mkdirSync, readlinkSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { createConnection } from "node:net";
import { hostname } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { findBrowser, sandboxFlags } from "../system/find-browser.mjs";
import { preferredLanguages } from "../system/languages.ts";
import { type Connection, connect, type Session } from "./cdp.ts";
import { type Answerer, serveOrigin } from "./origin.ts";

interface BrowserOptions {
  /** The folder for the browser's own data, for one browser at a time. */
  profile: string;
  /** Without windows; pages paint all the same. */
  hidden: boolean;
  /** Groups the windows in task bars. */
  windowClass: string;
  /** Added to the browser's own, as "--remote-debugging-port=0" for test programs that want to attach. */
  flags: readonly string[];
  /** Asked in turn for every page and file. */
  answerers: readonly Answerer[];
}

export interface Browser {
  readonly session: Session;
  /** Resolves when the process has ended: with true when it did so in good order, as when the user quits it. */
  readonly ended: Promise<boolean>;
  /** Speaks with a page of this browser. */
  attach(targetId: string): Promise<Session>;
  /** Opens a window without tabs or address bar. */
  openWindow(url: string): void;
  /** Ends the process, and waits until it has. */
  close(): Promise<void>;
}

const OLDEST_VERSION = 140;

/** Pages get their files from us. What else they could open, as for calls, finds no way out. */
const offline = [
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--proxy-server=127.0.0.1:9",
  "--proxy-bypass-list=<-loopback>",
];

const quiet = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-quic",
  "--disable-pinch",
  "--password-store=basic",
  "--use-mock-keychain",
  "--hide-crash-restore-bubble",
  "--autoplay-policy=no-user-gesture-required",
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
  // Room for the garbage of many keys, and none taken back when nobody types: the next key would wait for its collection.
  "--js-flags=--min-semi-space-size=16 --no-memory-reducer",
];

/** We open few pages: none needs a process that waits for it, and the first one would wait for that. */
const unneeded = ["Translate", "SpareRendererForSitePerProcess"];
/** The hidden browser has an address bar, and would load pages for its suggestions: a second of the processor's time. */
const suggestions = ["WebUIOmniboxPopup", "WebUIOmniboxAimPopup"];

/**
 * From an administrator's terminal the browser would start itself again without those rights, and lose the pipe to us.
 */
const keepsRights = process.platform === "win32" ? ["--do-not-de-elevate"] : [];

/** What a browser offers its users and a program's window should not. */
const preferences = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { custom_chrome_frame: false },
  credentials_enable_service: false,
  spellcheck: { dictionaries: [] },
  translate: { enabled: false },
};

export const launchBrowser = async (options: BrowserOptions): Promise<Browser> => {
  const { profile, hidden, flags, windowClass } = options;
  const executable = findBrowser();
  if (!executable)
    throw new Error(
      "Quavrelle needs Chromium, Chrome or Edge. Install one, or name it in QUAVRELLE_BROWSER.",
    );

  await prepareProfile(profile);
  const languages = await preferredLanguages();
  const shared = [`--user-data-dir=${profile}`, `--class=${windowClass}`, ...keepsRights, ...sandboxFlags];
  const args = [
    "--remote-debugging-pipe",
    ...shared,
    ...quiet,
    ...offline,
    `--disable-features=${[...unneeded, ...(hidden ? suggestions : [])]}`,
    ...flags,
    // Pages see what the user prefers, and not what the browser was built for.
    ...(languages.length > 0 ? [`--accept-lang=${languages.join()}`] : []),
    ...(hidden ? ["--headless", "--hide-scrollbars", "about:blank"] : ["--no-startup-window"]),
  ];
  const start = async () => {
    await freeProfile(profile);
    return startProcess(executable, args);
  };
  let started = await start();
  // After an update Chrome on Windows starts itself anew and ends, and the new one lacks the pipe to us. Until it holds the
  // folder, ours may hand over to it, and end as well.
  for (let retries = 2; retries > 0 && started.product === null && (await started.ended); retries -= 1)
    started = await start();
  const { child, ended, connection, product } = started;
  const { browser: session } = connection;
  if (product === null) {
    if (child.pid === undefined)
      throw new Error(`There is no browser “${executable}”. QUAVRELLE_BROWSER must name a program.`);
    const fault = !hidden && (await faultOfDisplay());
    if (fault) throw new Error(fault);
    throw new Error(`${executable} did not start. QUAVRELLE_BROWSER can name another browser.`);
  }
  const version = Number(/\/(\d+)/.exec(product)?.[1]);
  if (version < OLDEST_VERSION) {
    child.kill();
    throw new Error(
      `${executable} is too old: Quavrelle needs version ${OLDEST_VERSION}, this is ${version}.`,
    );
  }
  await serveOrigin(session, options.answerers);

  return {
    session,
    ended,
    attach: (targetId) => attach(connection, targetId),
    openWindow: (url) => openWindow(profile, executable, [...shared, `--app=${url}`]),
    close: () => close(session, child, ended),
  };
};

/** Starts the browser, and asks for its name and version: null when it has ended instead. */
const startProcess = async (executable: string, args: readonly string[]) => {
  const child = spawn(executable, args, {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    // A terminal's Ctrl+C ends a whole group of processes: ours says goodbye to the pages first.
    detached: process.platform !== "win32",
  });
  const ended = new Promise<boolean>((resolve) => {
    child.once("exit", (code) => resolve(code === 0));
    child.once("error", () => resolve(false));
  });
  const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const product = await connection.browser.send("Browser.getVersion").then(
    (answer) => answer.product,
    () => null,
  );
  return { child, ended, connection, product };
};

/** Why no window can open: there is no display, or nothing answers on that of this computer. Null when it isn't that. */
const faultOfDisplay = async () => {
  const { DISPLAY = "", WAYLAND_DISPLAY } = process.env;
  const [, number] = /^(?:unix)?:(\d+)/.exec(DISPLAY) ?? [];
  if (WAYLAND_DISPLAY) return null;
  if (!DISPLAY && process.platform === "linux") return "There is no display to open a window on.";
  if (!number) return null;
  const path = `/tmp/.X11-unix/X${number}`;
  const answers = (address: string) =>
    new Promise<boolean>((resolve) => {
      const socket = createConnection(address, () => resolve(true));
      socket.once("error", () => resolve(false)).once("connect", () => socket.destroy());
    });
  // Some servers listen under a name alone, without a file.
  const isServed = (await answers(path)) || (await answers(`\0${path}`));
  return isServed ? null : `The display “${DISPLAY}” can't be reached.`;
};

/**
 * Only a second start of the browser can open a window without tabs: it hands its arguments to the
 * running one and ends. Where that one listens on a socket, we say the same without starting anything,
 * which is a quarter of a second faster.
 */
const openWindow = (profile: string, executable: string, args: readonly string[]) => {
  const startAgain = () => spawn(executable, args, { stdio: "ignore" }).once("error", () => {});
  const socket = createConnection(join(profile, "SingletonSocket"));
  socket.on("error", startAgain);
  socket.on("connect", () => socket.write(["START", process.cwd(), executable, ...args].join("\0")));
  socket.on("data", () => socket.end());
};

const attach = async ({ browser, page }: Connection, targetId: string) => {
  const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true });
  return page(sessionId);
};

const close = async (session: Session, child: ChildProcess, ended: Promise<unknown>) => {
  session.send("Browser.close").catch(() => {});
  const patience = setTimeout(() => child.kill("SIGKILL"), 3000);
  await ended;
  clearTimeout(patience);
};

/**
 * On a full disk it fails and leaves no folder, so that the next start makes it whole. On Windows a virus scanner may hold
 * the new file for a moment, and its folder with it.
 */
const prepareProfile = async (profile: string) => {
  const folder = join(profile, "Default");
  if (existsSync(folder)) return;
  const part = `${folder}.part`;
  mkdirSync(part, { recursive: true, mode: 0o700 });
  writeFileSync(join(part, "Preferences"), JSON.stringify(preferences));
  for (let patience = 20; ; patience -= 1) {
    try {
      return renameSync(part, folder);
    } catch (error) {
      if (process.platform !== "win32" || patience === 0) throw error;
      await sleep(100);
    }
  }
};

/**
 * A browser whose program was killed ends a moment later. Waits for that, since a new one would only
 * hand over to it, and takes away the lock that a crash has left.
 */
const freeProfile = async (profile: string) => {
  const orphan = findOwner(profile);
  for (let i = 0; orphan && i < 80 && isRunning(orphan); i++) await sleep(50);
  if (orphan && isRunning(orphan)) process.kill(orphan, "SIGKILL");
  for (let i = 0; i < 80 && isHeld(profile); i++) await sleep(50);
  for (const name of ["SingletonLock", "SingletonSocket", "SingletonCookie"])
    rmSync(join(profile, name), { force: true });
};

/** The process that holds the folder's lock, if it is still there and no other has been given its number. */
const findOwner = (profile: string) => {
  try {
    const [, host, id] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, "SingletonLock"))) ?? [];
    const command = execFileSync("ps", ["-o", "args=", "-p", id!], { encoding: "utf8" });
    return host === hostname() && command.includes(profile) ? Number(id) : null;
  } catch {
    return null;
  }
};

/** On Windows the browser has a file there that can't be deleted before it ends. */
const isHeld = (profile: string) => {
  try {
    rmSync(join(profile, "lockfile"), { force: true });
    return false;
  } catch {
    return true;
  }
};

const isRunning = (id: number) => {
  try {
    process.kill(id, 0);
    return true;
  } catch {
    return false;
  }
};
