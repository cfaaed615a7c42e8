/*
 * Bundles the manifest, server script and icon into one zip archive, with the program's own
 * version in place of any that the manifest states.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { root } from "./run.mjs";
import { zip } from "./zip.mjs";

const sources = `${root}main/ai-clients/claude-desktop/`;
const output = `${root}resources/claude-desktop/quavrelle.mcpb`;

/** Packs the extension that connects Claude Desktop with the program. The file is touched only when it changes. */
export const packExtension = () => {
  const { version } = JSON.parse(readFileSync(`${root}package.json`, "utf8"));
  const manifest = JSON.parse(readFileSync(`${sources}manifest.json`, "utf8"));
  const bundle = zip({
    "manifest.json": JSON.stringify({ ...manifest, version }, null, 2),
    "server/index.mjs": readFileSync(`${sources}server.mjs`),
    "icon.png": readFileSync(`${root}resources/icon.png`),
  });
  // The build's stamp covers the dates of files in resources, so rewriting an equal bundle would
  // make the next build run for nothing.
  if (existsSync(output) && readFileSync(output).equals(bundle)) return;
  mkdirSync(dirname(output), { recursive: true });
  writeFileSync(output, bundle);
};
