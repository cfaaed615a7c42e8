import { execFile } from "node:child_process";
import { existsSync, readFileSync, statSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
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

/** Changes the system, so it says so first; gives whether that went well. */
const installFromDebian = async (names) => {
  console.log(`Installing ${names.join(", ")} with apt-get, as this runs as root…`);
  await aptGet("update", "-qq");
  return aptGet("install", "-y", "-qq", "--no-install-recommends", ...names);
};

const patience = 10 * 60_000;

/** Waits while another package manager is at work. Apt has an option for that, but `update` doesn't heed it. */
const aptGet = async (...args) => {
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive", LC_ALL: "C" };
  const deadline = Date.now() + patience;
  for (let isFirst = true; ; isFirst = false) {
    const { error, complaints } = await new Promise((resolve) => {
      execFile("apt-get", args, { env }, (error, _, complaints) => resolve({ error, complaints }));
    });
    if (!error || !complaints.includes("Could not get lock") || Date.now() > deadline) {
      process.stderr.write(complaints);
      return !error;
    }
    if (isFirst) console.log("Another package manager is at work: waiting for it…");
    await wait(2000);
  }
};

/** Gives the path of a browser to run in; installs Debian's when none is there and we may. */
export const ensureBrowser = async () => {
  if (!findBrowser() && onDebianAsRoot()) await installFromDebian(["chromium", "fonts-dejavu-core"]);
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
  if (!(await installFromDebian(missing))) giveUp("The programs that the tests use could not be installed.");
};
