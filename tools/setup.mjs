import { existsSync, readFileSync, statSync } from "node:fs";
import { findBrowser } from "../shell/system/find-browser.mjs";
import { giveUp, root, run, saying } from "./run.mjs";

const modified = (file) => (existsSync(file) ? statSync(file).mtimeMs : 0);

/** Installs the npm packages when they are missing or older than the lock file. */
export const ensurePackages = async () => {
  if (modified(`${root}node_modules/.package-lock.json`) >= modified(`${root}package-lock.json`)) return;
  const npm = process.env.npm_execpath;
  const [command, first] = npm ? [process.execPath, [npm]] : ["npm", []];
  const code = await saying("Installing packages…", run(command, [...first, "install", "--no-progress"]));
  if (code !== 0) giveUp("The packages could not be installed: see npm's message above.");
};

const onDebianAsRoot = () =>
  process.platform === "linux" && process.getuid?.() === 0 && existsSync("/etc/debian_version");

const installed = (name) => existsSync(`/var/lib/dpkg/info/${name}.list`);

const installFromDebian = async (names) => {
  const quiet = {
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    stdio: ["ignore", "ignore", "inherit"],
  };
  await run("apt-get", ["update", "-qq"], quiet);
  return run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...names], quiet);
};

/** Gives the path of a browser to run in; installs Debian's when none is there and we may. */
export const ensureBrowser = async () => {
  if (!findBrowser() && onDebianAsRoot())
    await saying("Installing Chromium…", installFromDebian(["chromium", "fonts-dejavu-core"]));
  return (
    findBrowser() ??
    giveUp(
      "Quavrelle needs Chromium, Google Chrome or Microsoft Edge: install one, or name it in QUAVRELLE_BROWSER.",
    )
  );
};

const testPackages = readFileSync(new URL("test-packages.txt", import.meta.url), "utf8")
  .split(/\s+/)
  .filter(Boolean);

/** What the tests use beside the browser: a screen without a monitor, and readers for what we write. */
export const ensureTestPrograms = async () => {
  if (process.platform !== "linux") return;
  const missing = testPackages.filter((name) => !installed(name));
  if (missing.length === 0) return;
  if (!onDebianAsRoot()) giveUp(`The tests need these Debian packages: ${missing.join(" ")}`);
  const code = await saying(`Installing ${missing.join(", ")}…`, installFromDebian(missing));
  if (code !== 0) giveUp("The programs that the tests use could not be installed.");
};
