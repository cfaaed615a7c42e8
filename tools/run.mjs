import { spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";

/** Ends the program with one sentence instead of a stack. */
export const giveUp = (sentence) => {
  console.error(sentence);
  process.exit(1);
};

// Every script begins here, so this comes before anything is installed.
const [major, minor] = process.versions.node.split(".").map(Number);
if (!(major === 20 && minor >= 19) && !(major === 22 && minor >= 12) && major < 23)
  giveUp(`Quavrelle needs Node.js 20.19 or 22.12; this is ${process.versions.node}.`);

export const root = fileURLToPath(new URL("..", import.meta.url));

/**
 * How many file calls of the program can wait at once. Each song on a drive that has gone takes one for good, and the
 * next must still be saved.
 */
export const FILE_THREADS = "16";

/** Runs a program in the repository's folder with our own output; gives its exit code. */
export const run = (command, args, options = {}) =>
  new Promise((resolve, reject) => {
    const child = spawn(command, args, { cwd: root, stdio: "inherit", ...options });
    child.once("error", reject);
    child.once("exit", (code) => resolve(code ?? 1));
  });

const programs = {
  asc: "assemblyscript/bin/asc.js",
  biome: "@biomejs/biome/bin/biome",
  tsc: "typescript/bin/tsc",
  vite: "vite/bin/vite.js",
  vitest: "vitest/vitest.mjs",
};

/** Runs one of the installed packages' own programs: a name of the table above. */
export const runTool = (name, args, options) =>
  run(process.execPath, [`${root}node_modules/${programs[name]}`, ...args], options);

/** Waits for the work, and says what is going on when that takes more than a second. */
export const saying = async (text, work) => {
  const timer = setTimeout(() => console.log(text), 1000);
  try {
    return await work;
  } finally {
    clearTimeout(timer);
  }
};

const isRunning = (id) => {
  try {
    return process.kill(id, 0);
  } catch (error) {
    return error.code === "EPERM";
  }
};

/**
 * Does the work when no other start of these scripts installs or builds here: two at once leave a clone that neither can
 * mend. What a script was doing when it was ended stands in nobody's way.
 */
export const alone = async (work) => {
  const mark = `${root}.cache/at-work`;
  mkdirSync(`${root}.cache`, { recursive: true });
  for (let isFirst = true; ; isFirst = false) {
    try {
      writeFileSync(mark, String(process.pid), { flag: "wx" });
      break;
    } catch (error) {
      if (error.code !== "EEXIST") throw error;
    }
    const other = existsSync(mark) ? Number(readFileSync(mark, "utf8")) : 0;
    if (other && !isRunning(other)) rmSync(mark, { force: true });
    else {
      if (isFirst) console.log("Another start is installing or building here: waiting for it…");
      await wait(500);
    }
  }
  try {
    return await work();
  } finally {
    rmSync(mark, { force: true });
  }
};
