import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { packExtension } from "./extension.mjs";
import { buildKernel } from "./kernel.mjs";
import { alone, modified, root, runTool, saying } from "./run.mjs";
import { ensurePackages } from "./setup.mjs";

const configs = ["vite.pages.config.ts", "vite.frame.config.ts", "vite.main.config.ts"];
const sources = ["locales", "packages", "bridge", "shell", "main", "renderer", "samples", "resources"];
const stampFile = `${root}dist/built-from`;

const addFolder = (hash, folder) => {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`;
    if (entry.name === "node_modules") continue;
    if (entry.isDirectory()) addFolder(hash, path);
    else addFile(hash, path);
  }
};

const addFile = (hash, path) => {
  const { mtimeMs, size } = statSync(path);
  hash.update(`${path}\0${mtimeMs}\0${size}\0`);
};

const stamp = () => {
  const hash = createHash("sha256");
  for (const folder of sources) if (existsSync(`${root}${folder}`)) addFolder(hash, `${root}${folder}`);
  for (const file of [...configs, "package-lock.json"]) addFile(hash, `${root}${file}`);
  return hash.digest("hex");
};

/** Whether a file in dist/ is of the last build. */
export const isCurrent = (path) => modified(path) > 0;

/**
 * A program that runs while it is built anew has yet to load most of its dialogs. So the files of the last build stay until
 * the next one, and their date says that they are old.
 */
const retire = (folder) => {
  mkdirSync(folder, { recursive: true });
  for (const name of readdirSync(folder, { recursive: true })) {
    const path = `${folder}/${name}`;
    if (statSync(path).isDirectory()) continue;
    if (isCurrent(path)) utimesSync(path, 0, 0);
    else rmSync(path);
  }
};

/** Builds the pages and the main process into dist/ when a source has changed; gives whether that went well. */
export const build = () => alone(buildHere);

const buildHere = async () => {
  if (!(await buildKernel())) return false;
  packExtension();
  const now = stamp();
  if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === now) return true;
  // A build that is cut short leaves parts of two versions.
  rmSync(stampFile, { force: true });
  for (const name of ["main", "pages"]) retire(`${root}dist/${name}`);
  const codes = await saying(
    "Building…",
    Promise.all(configs.map((config) => runTool("vite", ["build", "-c", config, "--logLevel", "warn"]))),
  );
  const good = codes.every((code) => code === 0);
  writeFileSync(stampFile, good ? now : "");
  return good;
};

if (process.argv[1] === import.meta.filename) {
  await ensurePackages();
  process.exit((await build()) ? 0 : 1);
}
