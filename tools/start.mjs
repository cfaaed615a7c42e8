import { spawn } from "node:child_process";
import { build } from "./build.mjs";
import { FILE_THREADS, giveUp, root } from "./run.mjs";
import { ensureBrowser, ensurePackages } from "./setup.mjs";

await ensurePackages();
const browser = await ensureBrowser();
if (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
  giveUp("Quavrelle opens a window, and there is no display to open it on.");
if (!(await build())) giveUp("The program could not be built: see the message above.");

const program = spawn(process.execPath, [`${root}dist/main/main.js`, ...process.argv.slice(2)], {
  stdio: "inherit",
  cwd: process.env.INIT_CWD ?? process.cwd(),
  env: { UV_THREADPOOL_SIZE: FILE_THREADS, ...process.env, QUAVRELLE_BROWSER: browser },
});
// Whoever ends this script means the program. Ctrl+C reaches both, so there it only waits.
process.on("SIGINT", () => {});
// So does a closed window of Windows' terminal, where signals would end the program in the middle of a word.
for (const signal of ["SIGTERM", "SIGHUP"])
  process.on(signal, () => process.platform === "win32" || program.kill(signal));
program.once("exit", (code) => process.exit(code ?? 1));
