import { spawn } from "node:child_process";
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import "./node-version.cjs";

/** Ends the program with one sentence instead of a stack. */
export const giveUp = (sentence) => {
  console.error(sentence);
  process.exit(1);
};

export const root = fileURLToPath(new URL("..", import.meta.url));

/**
 * How many file calls of the program can wait at once. Each song on a drive that has gone takes one for good, and the
 * next must still be saved.
 */
export const FILE_THREADS = "16";

const endings = ["SIGINT", "SIGTERM", "SIGHUP"];

/**
 * Runs a program in the repository's folder with our own output; gives its exit code. Whoever ends this script waits for
 * that program: after Ctrl+C, npm still takes away for seconds what it has begun, and would do so under the next start.
 */
export const run = (command, args, options = {}) =>
  new Promise((resolve, reject) => {
    const child = spawn(command, args, { cwd: root, stdio: "inherit", ...options });
    let isEnding = false;
    const end = (signal) => {
      isEnding = true;
      // A terminal tells both.
      if (signal === "SIGTERM") child.kill();
    };
    for (const signal of endings) process.on(signal, end);
    child.once("error", reject);
    child.once("exit", (code) => {
      if (isEnding) process.exit(1);
      for (const signal of endings) process.off(signal, end);
      resolve(code ?? 1);
    });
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

/** When the file was last written, in milliseconds; 0 when there is none. */
export const modified = (file) => {
  try {
    return statSync(file).mtimeMs;
  } catch {
    return 0;
  }
};

const isRunning = (id) => {
  try {
    return process.kill(id, 0);
  } catch (error) {
    return error.code === "EPERM";
  }
};

/** A script that works here shows so every second. */
const SILENCE_MS = 10_000;

/**
 * Does the work when no other start of these scripts installs or builds here: two at once leave a clone that neither can
 * mend. What a script was doing when it was ended stands in nobody's way.
 */
export const alone = async (work) => {
  const marks = `${root}.cache/starts/`;
  const own = String(process.pid);
  const show = () => writeFileSync(marks + own, "");
  // Systems give the numbers of processes again: one alone says little.
  const isAtWork = (name) => isRunning(Number(name)) && Date.now() - modified(marks + name) < SILENCE_MS;

  mkdirSync(marks, { recursive: true });
  // Each shows itself before it looks for others: two at once both step back, and try again at different times.
  for (let isFirst = true; ; isFirst = false) {
    show();
    if (!readdirSync(marks).some((name) => name !== own && isAtWork(name))) break;
    rmSync(marks + own);
    if (isFirst) console.log("Another start is installing or building here: waiting for it…");
    await wait(300 + 400 * Math.random());
  }
  const showing = setInterval(show, 1000);
  try {
    return await work();
  } finally {
    clearInterval(showing);
    rmSync(marks + own, { force: true });
  }
};
