/*
 * Tests an update from feed to installed folder, without a network. A key pair made for the run
 * signs a real tar archive, and a fake fetch serves both feed and file. Downloading only stages a
 * version beside the program's folder; installStaged, called here directly, then swaps the two.
 */
import { execFileSync } from "node:child_process";
import { generateKeyPairSync, sign } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test } from "vitest";
import { createUpdateClient, installStaged } from "./update-client.ts";

const root = mkdtempSync(join(tmpdir(), "update-"));
const directory = join(root, "Program");
const { publicKey, privateKey } = generateKeyPairSync("ed25519");
const feed = "https://example.com/feed.json";

const programFolder = (path: string, text: string) => {
  rmSync(path, { recursive: true, force: true });
  mkdirSync(path, { recursive: true });
  writeFileSync(join(path, "program.js"), text);
};

beforeEach(() => programFolder(directory, "old"));
afterAll(() => rmSync(root, { recursive: true }));

/**
 * The top folder "Program" is needed, because unpacking strips the first part of each path.
 */
const archive = () => {
  const build = join(root, "build");
  programFolder(join(build, "Program"), "new");
  return execFileSync("tar", ["-czf", "-", "-C", build, "Program"]);
};

/** A client whose feed offers the file as `version`, signed as `signedVersion`. */
const clientFor = (
  version: string,
  signedVersion = version,
  url = "https://example.com/file",
  file = archive(),
) => {
  // These must be the bytes that the client verifies: the version, a newline, then the file. A
  // different signedVersion therefore breaks the signature although the file is intact.
  const signature = sign(null, Buffer.concat([Buffer.from(`${signedVersion}\n`), file]), privateKey);
  const files = { [`${process.platform}-${process.arch}`]: { url, signature: signature.toString("base64") } };
  const request = async (asked: unknown) =>
    asked === feed ? Response.json({ version, files }) : new Response(new Uint8Array(file));
  const key = publicKey.export({ type: "spki", format: "pem" }).toString();
  return createUpdateClient({ feed, publicKey: key, directory }, () => {}, request as typeof fetch);
};

test("a signed version takes the old one's place at the end", async () => {
  const client = clientFor("1.2.0");
  expect(await client.check()).toEqual({ version: "1.2.0" });
  await client.download();
  // The download alone leaves the running version as it was.
  expect(readFileSync(join(directory, "program.js"), "utf8")).toBe("old");
  installStaged(directory);
  expect(readFileSync(join(directory, "program.js"), "utf8")).toBe("new");
  // No staged, old or partly unpacked folder and no archive may remain beside the program.
  expect(readdirSync(root).sort()).toEqual(["Program", "build"]);
});

test("a version that can't be unpacked leaves the one that waits already whole", async () => {
  const url = "https://example.com/file";
  // The second file is properly signed, so it passes verification and fails only in tar, before
  // the staged 1.2.0 would be replaced.
  const clients = [clientFor("1.2.0"), clientFor("1.3.0", "1.3.0", url, Buffer.from("no archive"))] as const;
  for (const client of clients) await client.check();
  await clients[0].download();
  await expect(clients[1].download()).rejects.toThrow("tar");
  installStaged(directory);
  expect(readFileSync(join(directory, "program.js"), "utf8")).toBe("new");
  expect(readdirSync(root).sort()).toEqual(["Program", "build"]);
});

test.each([
  ["an old file offered as a new version", () => clientFor("1.2.0", "1.0.0"), "not signed"],
  [
    "an address without encryption",
    () => clientFor("1.2.0", "1.2.0", "http://example.com/file"),
    "Not a safe address",
  ],
  ["an address that is none", () => clientFor("1.2.0", "1.2.0", "/file"), "Not a safe address: /file"],
])("%s is refused", async (_, client, reason) => {
  const refused = client();
  // The check succeeds even for a bad address or signature, since both are examined only on
  // download.
  await refused.check();
  await expect(refused.download()).rejects.toThrow(reason);
  expect(existsSync(`${directory}.new`)).toBe(false);
});
