import { spawn } from "node:child_process";
import { fileURLToPath } from "node:url";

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

/** Ends the program with one sentence instead of a stack. */
export const giveUp = (sentence) => {
  console.error(sentence);
  process.exit(1);
};
