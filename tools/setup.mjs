import { execFile } from "node:child_process";
import { existsSync, rmSync } from "node:fs";
import { rm } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { findBrowser } from "../shell/system/find-browser.mjs";
import { alone, giveUp, modified, root, run, saying } from "./run.mjs";

/** npm's list of what it has installed, which it writes last. */
const installed = `${root}node_modules/.package-lock.json`;

const hasPackages = () => modified(installed) >= modified(`${root}package-lock.json`);

/** Installs the npm packages when they are missing, cut short or older than the lock file. */
export const ensurePackages = async () => {
  if (hasPackages()) return;
  await alone(async () => {
    if (hasPackages()) return;
    // npm takes what it had begun for whole.
    if (existsSync(installed)) rmSync(installed);
    else await rm(`${root}node_modules`, { recursive: true, force: true, maxRetries: 5 });
    const npm = process.env.npm_execpath;
    const [command, first] = npm ? [process.execPath, [npm]] : ["npm", []];
    const code = await saying("Installing packages…", run(command, [...first, "install", "--no-progress"]));
    if (code !== 0) giveUp("The packages could not be installed: see npm's message above.");
  });
};

const onDebianAsRoot = () =>
  process.platform === "linux" && process.getuid?.() === 0 && existsSync("/etc/debian_version");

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

/** What the tests of the window use beside the browser, by Debian's package: a screen without a monitor, and readers. */
const testPrograms = {
  acl: "setfacl",
  openbox: "openbox",
  "poppler-utils": "pdfinfo",
  procps: "ps",
  unzip: "unzip",
  xdotool: "xdotool",
  xvfb: "Xvfb",
};

const isOnPath = (name) =>
  (process.env.PATH ?? "").split(delimiter).some((folder) => existsSync(join(folder, name)));

/**
 * Gives what keeps the tests of the window from running here, or null. Root on Debian gets the programs that are missing;
 * anybody else reads how to get them.
 */
export const missingForWindowTests = async () => {
  if (process.platform !== "linux") return "they drive the window by Xvfb and xdotool, which Linux has";
  const missing = () => Object.keys(testPrograms).filter((name) => !isOnPath(testPrograms[name]));
  const packages = missing();
  if (packages.length > 0 && onDebianAsRoot()) await installFromDebian(packages);
  if (missing().length === 0) return null;
  const command = `apt-get install ${packages.join(" ")}`;
  return `${missing().join(", ")} must be installed: on Debian and Ubuntu by "sudo ${command}"`;
};
