import { execFileSync, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { existsSync } from "node:fs";
import * as fs from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { build } from "vite";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../test/fake-shell.ts";

vi.mock("node:fs/promises", { spy: true });
// Test files share their modules: another one may have loaded these with the file system as it is.
vi.resetModules();
const { atomicWriteFile, configureStagingDir, stagingDirFor, writeInTurn } = await import(
  "./atomic-write.ts"
);
const { withFileLock } = await import("./atomic-write.ts");
const { sweepUserDataTempFiles } = await import("./sweep.ts");
afterAll(() => vi.resetModules());

let data: string;
let documents: string;

beforeEach(() => {
  data = temporaryFolder();
  documents = temporaryFolder();
  configureStagingDir(stagingDirFor(data));
});
afterEach(() => {
  configureStagingDir(null);
  vi.resetAllMocks();
});

const modeOf = async (path: string) => ((await fs.stat(path)).mode & 0o777).toString(8);

test("a save keeps links, permissions and secrets as they were", { tags: ["unix"] }, async () => {
  const song = join(documents, "new folder", "song.quavrelle");
  await atomicWriteFile(song, "first");
  await fs.chmod(song, 0o640);
  const link = join(documents, "link.quavrelle");
  await fs.symlink(song, link);
  await atomicWriteFile(link, "second");
  expect(await fs.readFile(song, "utf8")).toBe("second");
  expect((await fs.lstat(link)).isSymbolicLink()).toBe(true);
  expect(await modeOf(song)).toBe("640");

  const settings = join(data, "settings.json");
  await fs.writeFile(settings, "{}", { mode: 0o644 });
  await atomicWriteFile(settings, "{}");
  expect(await modeOf(settings)).toBe("600");
});

test.runIf(existsSync("/usr/bin/setfacl"))(
  "a save keeps the access list that lets colleagues in",
  async () => {
    const song = join(documents, "song.quavrelle");
    await fs.writeFile(song, "first");
    execFileSync("setfacl", ["-m", "u:4242:rw", song]);
    await atomicWriteFile(song, "second");
    expect(execFileSync("getfacl", ["-cpn", song], { encoding: "utf8" })).toContain("user:4242:rw-");
  },
);

test("a name as long as the disk takes it", async () => {
  const song = join(documents, `${"歌".repeat(81)}.quavrelle`);
  await atomicWriteFile(song, "text");
  expect(await fs.readFile(song, "utf8")).toBe("text");
});

test.runIf(process.platform === "linux")(
  "a save where no folder can be made fails at once, and names the one that is missing",
  async () => {
    const song = "/proc/nowhere/deeper/song.quavrelle";
    await expect(atomicWriteFile(song, "text")).rejects.toThrow("open '/proc/nowhere'");
  },
);

test("writes of one file land in the order in which they were asked for", async () => {
  const song = join(documents, "song.quavrelle");
  const failing = withFileLock(song, () => Promise.reject(new Error("first fails")));
  const writes = ["x".repeat(5_000_000), "short"].map((text) => writeInTurn(song, text));
  await expect(failing).rejects.toThrow("first fails");
  await Promise.all(writes);
  expect(await fs.readFile(song, "utf8")).toBe("short");
});

test("the sweep takes the leftovers of the program's own writes and nothing else", async () => {
  const id = randomUUID();
  const staging = stagingDirFor(data);
  await fs.mkdir(staging);
  const stay = [".settings.json.tmp-1234", `.other.json.tmp-${id}`, "settings.json"];
  for (const name of [`.settings.json.tmp-${id.toUpperCase()}`, `.recent.json.tmp-${id}`, ...stay])
    await fs.writeFile(join(data, name), "");
  // The copy of a document that was cut off before the document itself was touched.
  const copy = `kept-${id}.quavrelle`;
  for (const name of [`.song.tmp-1.gp.tmp-${id}`, copy, "song.kept", `song.tmp-${id}`])
    await fs.writeFile(join(staging, name), "");
  const log = vi.fn();
  await sweepUserDataTempFiles(data, log);
  expect((await fs.readdir(data)).toSorted()).toEqual([...stay, "staging"].toSorted());
  expect((await fs.readdir(staging)).toSorted()).toEqual(["song.kept", `song.tmp-${id}`]);
  expect(log).toHaveBeenCalledExactlyOnceWith("[main] swept 4 stale temp file(s) under userData");
});

test("killed 50 times while saving: the document is always one whole version", {
  tags: ["long"],
}, async () => {
  const program = temporaryFolder();
  await build({
    configFile: false,
    logLevel: "error",
    build: { ssr: join(import.meta.dirname, "../test/save-loop.ts"), outDir: program, target: "node20" },
  });
  const song = (run: number) => join(documents, `song${run % 10}.quavrelle`);
  const kill = async (run: number) => {
    const child = spawn(process.execPath, [join(program, "save-loop.js"), data, song(run)]);
    await once(child.stdout, "data");
    await sleep(Math.random() * 20);
    child.kill("SIGKILL");
    await once(child, "exit");
    const { first, last } = JSON.parse(await fs.readFile(song(run), "utf8"));
    expect(first).toBe(last);
  };
  const lanes = Array.from({ length: 10 }, (_, lane) => lane);
  for (let round = 0; round < 5; round += 1) await Promise.all(lanes.map((lane) => kill(round * 10 + lane)));
  await sweepUserDataTempFiles(data, () => {});
  expect(await fs.readdir(stagingDirFor(data))).toEqual([]);
});
