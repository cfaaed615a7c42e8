/*
 * Writes logs to real files in a temporary folder and reads them back, first with an archive that
 * works and then with failures at every turn.
 */
import { mkdtempSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { createLog } from "./log.ts";

const folder = mkdtempSync(join(tmpdir(), "log-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("the file is archived before it grows too large, and no line is lost", { tags: ["unix"] }, () => {
  const file = join(folder, "logs", "main.log");
  const log = createLog();
  log.info("before the start");
  let archives = 0;
  log.start({
    file,
    maxBytes: 500,
    // Numbers the archives from 0 in the order they are made, which lets the test read them back
    // in that order.
    archive: () => renameSync(file, `${file}.${archives++}`),
    captureUncaught: false,
  });
  for (let i = 0; i < 40; i++) log.warn(`line ${i}`, { i });
  const files = [...Array.from({ length: archives }, (_, i) => `${file}.${i}`), file];
  expect(archives).toBeGreaterThan(2);
  for (const each of files) expect(statSync(each).size).toBeLessThanOrEqual(500);
  const numbers = files.flatMap((each) => [...readFileSync(each, "utf8").matchAll(/line (\d+)/g)]);
  // With the current file read last, the exact sequence 0 to 39 shows that no line is missing,
  // doubled or out of place.
  expect(numbers.map(([, number]) => Number(number))).toEqual(Array.from({ length: 40 }, (_, i) => i));
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test("a failing archive, a vanished folder and one that can't be made stop nothing", () => {
  const place = join(folder, "other");
  const file = join(place, "main.log");
  const log = createLog();
  const archive = () => {
    throw new Error("no room");
  };
  // Ten bytes are fewer than a single line takes, so the limit is passed at once.
  log.start({ file, maxBytes: 10, archive, captureUncaught: false });
  log.info("first");
  log.info("second");
  rmSync(place, { recursive: true });
  log.info("third");
  expect(readFileSync(file, "utf8")).toMatch(/^\S+ \[info\] third\n$/);
  // This path lies below a regular file, so its folder can't be made. The test passes if neither
  // call throws.
  log.start({ file: join(file, "main.log"), maxBytes: 10, archive, captureUncaught: false });
  log.info("nowhere");
});
