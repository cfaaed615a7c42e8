import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findBrowser, sandboxFlags } from "./find-browser.mjs";

type Command = readonly [program: string, ...args: string[]];

/** The system's own message boxes. Texts are arguments, never part of a script. */
const systemBoxes = (message: string, detail: string): readonly Command[] => {
  const text = `${message}\n\n${detail}`;
  const script = ["on run argv", "display alert (item 1 of argv) message (item 2 of argv)", "end run"];
  if (process.platform === "darwin")
    return [["osascript", ...script.flatMap((line) => ["-e", line]), message, detail]];
  if (process.platform === "win32") return [];
  return [
    ["zenity", "--error", "--no-markup", `--text=${text}`],
    ["kdialog", "--error", text],
  ];
};

const escaped = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);

const pageFor = (message: string, detail: string) => `<!doctype html>
<title>${escaped(message)}</title>
<meta name="color-scheme" content="light dark">
<body style="font: 15px/1.5 system-ui; margin: 2em">
<b>${escaped(message)}</b>
<p>${escaped(detail)}`;

/** A page of the browser that needs nothing of ours: neither its files nor a folder that stays. */
const browserBox = (message: string, detail: string, profile: string): readonly Command[] => {
  const browser = findBrowser();
  const flags = ["--no-first-run", "--no-default-browser-check", "--window-size=560,260", ...sandboxFlags];
  const page = `--app=data:text/html;charset=utf-8,${encodeURIComponent(pageFor(message, detail))}`;
  return browser ? [[browser, `--user-data-dir=${profile}`, ...flags, page]] : [];
};

/** Gives whether there is such a program. */
const run = ([program, ...args]: Command) =>
  new Promise<boolean>((resolve) => {
    const child = spawn(program, args, { stdio: "ignore" });
    child.once("error", () => resolve(false));
    child.once("exit", () => resolve(true));
  });

/** Shows why the program can't start, with what the system has; resolves when the user has put it away. Never fails. */
export const reportFailure = async (message: string, detail: string): Promise<void> => {
  try {
    const profile = mkdtempSync(join(tmpdir(), "quavrelle-"));
    const boxes = [...systemBoxes(message, detail), ...browserBox(message, detail, profile)];
    for (const box of boxes) if (await run(box)) break;
    rmSync(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  } catch {
    // Whoever started the program in a terminal can read it there.
  }
};
