import { readdirSync } from "node:fs";
import { modified, root, runTool } from "./run.mjs";

const folder = `${root}packages/kernel/`;
const output = `${folder}build/thrumwellString.wasm`;

const isCurrent = () =>
  [
    `${folder}asconfig.json`,
    ...readdirSync(`${folder}assembly`, { recursive: true }).map((name) => `${folder}assembly/${name}`),
  ].every((path) => modified(path) <= modified(output));

/** Compiles the string kernel when its sources have changed; gives whether that went well. */
export const buildKernel = async () =>
  isCurrent() ||
  (await runTool("asc", [
    `${folder}assembly/index.ts`,
    "--config",
    `${folder}asconfig.json`,
    "--target",
    "release",
  ])) === 0;

/** Vitest calls this before any test runs. */
export default async function setup() {
  if (!(await buildKernel()))
    throw new Error("The string kernel could not be compiled: see the message above.");
}
