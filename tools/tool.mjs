import { runTool } from "./run.mjs";
import { ensurePackages } from "./setup.mjs";

/** `node tools/tool.mjs vitest run …` runs a program of the npm packages, which a fresh clone gets first. */
const [name, ...args] = process.argv.slice(2);
await ensurePackages();
process.exit(await runTool(name, args));
