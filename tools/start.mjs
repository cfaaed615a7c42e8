import { build } from "./build.mjs";
import { giveUp, root, run } from "./run.mjs";
import { ensureBrowser, ensurePackages } from "./setup.mjs";

await ensurePackages();
const browser = await ensureBrowser();
if (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
  giveUp("Quavrelle opens a window, and there is no display to open it on.");
if (!(await build())) giveUp("The program could not be built: see the message above.");

process.exit(
  await run(process.execPath, [`${root}dist/main/main.js`, ...process.argv.slice(2)], {
    cwd: process.env.INIT_CWD ?? process.cwd(),
    env: { ...process.env, QUAVRELLE_BROWSER: browser },
  }),
);
