import { chmodSync, cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { build, isCurrent } from "./build.mjs";
import { thirdPartyLicences } from "./licences.mjs";
import { FILE_THREADS, giveUp, root } from "./run.mjs";
import { ensurePackages } from "./setup.mjs";

/**
 * Makes a folder that runs without the sources and without Node.js. A release's own settings come from
 * the JSON file named on the command line; main/build.ts says what it may hold.
 */
const [settings] = process.argv.slice(2);
const target = join(root, "dist", `Quavrelle-${process.platform}-${process.arch}`);
const isWindows = process.platform === "win32";

const unixLauncher = `#!/bin/sh
here=$(dirname "$(readlink -f "$0")")
export UV_THREADPOOL_SIZE=${FILE_THREADS}
exec "$here/node" "$here/app/main/main.js" "$@"
`;
const windowsLauncher = `@set UV_THREADPOOL_SIZE=${FILE_THREADS}\r\n@start "" /b "%~dp0node.exe" "%~dp0app\\main\\main.js" %*\r\n`;

/**
 * A program of Windows as one that has windows. With any other, the system opens a terminal, and whoever closes that ends
 * the program.
 */
const asWindowProgram = (program) => {
  const header = program.readUInt32LE(0x3c);
  const subsystem = header + 0x5c;
  if (program.toString("latin1", header, header + 4) !== "PE\0\0" || program.readUInt16LE(subsystem) !== 3)
    giveUp("This Node.js is not built as expected. Use one from https://nodejs.org.");
  program.writeUInt16LE(2, subsystem);
  return program;
};

if (process.config.variables.node_shared)
  giveUp("This Node.js needs libraries that the folder would lack. Use one from https://nodejs.org.");
await ensurePackages();
if (!(await build())) giveUp("The program could not be built: see the message above.");
const licences = thirdPartyLicences();

rmSync(target, { recursive: true, force: true });
mkdirSync(join(target, "app"), { recursive: true });
for (const part of ["main", "pages", "frame"])
  cpSync(join(root, "dist", part), join(target, "app", part), { recursive: true, filter: isCurrent });
cpSync(join(root, "resources"), join(target, "resources"), { recursive: true });
writeFileSync(join(target, "app/package.json"), '{ "type": "module" }\n');
writeFileSync(join(target, "app/main/release.json"), settings ? readFileSync(settings) : "{}\n");
if (isWindows) writeFileSync(join(target, "node.exe"), asWindowProgram(readFileSync(process.execPath)));
else cpSync(process.execPath, join(target, "node"));
const launcher = join(target, isWindows ? "Quavrelle.cmd" : "quavrelle");
writeFileSync(launcher, isWindows ? windowsLauncher : unixLauncher);
chmodSync(launcher, 0o755);
writeFileSync(join(target, "THIRD-PARTY-LICENSES.txt"), licences);
console.log(`dist/${basename(target)} is ready. Start ${basename(launcher)} in it.`);
