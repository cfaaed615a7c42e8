import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { giveUp, root } from "./run.mjs";

/** Only a tool, but its library becomes part of the string kernel. */
const compiledIn = ["assemblyscript"];

/** The folders of the packages that are built into the program. */
const usedPackages = () => {
  const npm = process.env.npm_execpath ?? giveUp("Start this with `npm run package`.");
  const list = execFileSync(process.execPath, [npm, "ls", "--omit=dev", "--all", "--parseable"], {
    cwd: root,
  });
  return [
    ...list
      .toString()
      .split("\n")
      .filter((path) => path.includes("node_modules")),
    ...compiledIn.map((name) => `${root}node_modules/${name}`),
  ];
};

const textOf = (name, files) =>
  files.length > 0
    ? `${name}\n\n${files.map((file) => readFileSync(file, "utf8").trim()).join("\n\n")}\n`
    : giveUp(`The licence of ${name} is missing, and the program may not be passed on without it.`);

/** The package's licence with its notices. Our own packages name one where they hold something of others, such as a font. */
const licenceOf = (folder) => {
  const { name, version, license = "" } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  if (!license && name.startsWith("@quavrelle/")) return [];
  const [, named] = /^SEE LICEN[SC]E IN (.+)/.exec(license) ?? [];
  const files = readdirSync(folder).filter((file) =>
    named ? file === named : /^(licen[sc]e|copying|notice|ofl)/i.test(file),
  );
  return [
    textOf(
      `${name} ${version}`,
      files.map((file) => join(folder, file)),
    ),
  ];
};

/** Beside its folder of programs, or where Linux systems keep such texts. The installers of nodejs.org bring none. */
const nodeLicence = () => {
  const places = [
    join(dirname(process.execPath), "LICENSE"),
    join(dirname(process.execPath), "../LICENSE"),
    "/usr/share/doc/nodejs/copyright",
    "/usr/share/licenses/nodejs/LICENSE",
    `${root}tools/node-licence.txt`,
  ];
  return textOf(`Node.js ${process.version}`, places.filter(existsSync).slice(0, 1));
};

/** Everything that those who pass the program on must pass on with it. Ends the program when a text is missing. */
export const thirdPartyLicences = () =>
  [...usedPackages().flatMap(licenceOf), nodeLicence()].join(`\n${"-".repeat(80)}\n\n`);
