/*
 * Checks the rotation on real files in a temporary folder.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { rotateLogFile } from "./log.ts";
import { temporaryFolder } from "./test/fake-shell.ts";

test("nine full log files leave the newest seven, the newest first", async () => {
  const folder = temporaryFolder();
  const file = join(folder, "main.log");
  for (let number = 1; number <= 9; number += 1) {
    await writeFile(file, `${number}`);
    rotateLogFile(file);
  }
  // Single digits, so the order by name is the order by number.
  const names = (await readdir(folder)).toSorted();
  expect(names).toEqual([1, 2, 3, 4, 5, 6, 7].map((number) => `main.${number}.log`));
  const texts = await Promise.all(names.map((name) => readFile(join(folder, name), "utf8")));
  // Each round pushes the older texts up by one; "1" and "2" reached main.7.log and were
  // overwritten there.
  expect(texts).toEqual(["9", "8", "7", "6", "5", "4", "3"]);
});
