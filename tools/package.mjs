import { execFileSync } from "node:child_process";
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { build } from "./build.mjs";
import { giveUp, root } from "./run.mjs";
import { ensurePackages } from "./setup.mjs";

/**
 * Makes a folder that runs without the sources and without Node.js. A release's own settings come from
 * the JSON file named on the command line; main/release.ts says what it may hold.
 */
const [settings] = process.argv.slice(2);
const target = join(root, "dist", `Quavrelle-${process.platform}-${process.arch}`);
const isWindows = process.platform === "win32";

const unixLauncher = `#!/bin/sh
here=$(dirname "$(readlink -f "$0")")
exec "$here/node" "$here/app/main/main.js" "$@"
`;
const windowsLauncher = `@start "" /b "%~dp0node.exe" "%~dp0app\\main\\main.js" %*\r\n`;

/** The folders of the packages that are built into the program. */
const usedPackages = () => {
  const npm = process.env.npm_execpath ?? giveUp("Start this with `npm run package`.");
  const list = execFileSync(process.execPath, [npm, "ls", "--omit=dev", "--all", "--parseable"], {
    cwd: root,
  });
  return list
    .toString()
    .split("\n")
    .filter((path) => path.includes("node_modules"));
};

/** The package's licence. Our own packages have one only where they hold something of others, such as a font. */
const licenceOf = (folder) => {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  const file = readdirSync(folder).find((entry) => /^(licen[sc]e|ofl)/i.test(entry));
  if (!file && name.startsWith("@quavrelle/")) return [];
  const text = file ? readFileSync(join(folder, file), "utf8").trim() : `Licence: ${license}`;
  return [`${name} ${version}\n\n${text}\n`];
};

/** Node.js keeps its licence beside its folder of programs. */
const nodeLicence = () => {
  const file = join(dirname(process.execPath), isWindows ? "LICENSE" : "../LICENSE");
  return existsSync(file) ? [`Node.js ${process.version}\n\n${readFileSync(file, "utf8").trim()}\n`] : [];
};

await ensurePackages();
if (!(await build())) giveUp("The program could not be built: see the message above.");

rmSync(target, { recursive: true, force: true });
mkdirSync(join(target, "app"), { recursive: true });
for (const part of ["main", "pages", "frame"])
  cpSync(join(root, "dist", part), join(target, "app", part), { recursive: true });
cpSync(join(root, "resources"), join(target, "resources"), { recursive: true });
writeFileSync(join(target, "app/package.json"), '{ "type": "module" }\n');
writeFileSync(join(target, "app/main/release.json"), settings ? readFileSync(settings) : "{}\n");
cpSync(process.execPath, join(target, isWindows ? "node.exe" : "node"));
const launcher = join(target, isWindows ? "Quavrelle.cmd" : "quavrelle");
writeFileSync(launcher, isWindows ? windowsLauncher : unixLauncher);
chmodSync(launcher, 0o755);
writeFileSync(
  join(target, "THIRD-PARTY-LICENSES.txt"),
  [...usedPackages().flatMap(licenceOf), ...nodeLicence()].join(`\n${"-".repeat(80)}\n\n`),
);
console.log(`${basename(target)} stands in dist/`);
