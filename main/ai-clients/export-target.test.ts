/*
 * Runs settleExport on real files and a symbolic link in a temporary folder, and checks the path
 * and overwrite flag it gives back or the message it rejects with.
 */
import { realpathSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../test/fake-shell.ts";
import { settleExport } from "./export-target.ts";

test("an export names the file that it really writes, replaces one only where there is one, and makes no folder", {
  tags: ["unix"],
}, async () => {
  // The temporary folder may itself lie behind a link. settleExport follows links, so the expected
  // paths must be resolved too.
  const folder = realpathSync(temporaryFolder());
  const [old, fresh, link] = ["old.mid", "new.mid", "link.mid"].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  writeFileSync(old, "");
  symlinkSync(old, link);
  const settled = async (path: string, overwrite: boolean) => {
    const { path: file, overwrite: replaces } = await settleExport({ path, overwrite });
    return [file, replaces];
  };
  // The folder music need not exist, as `music/..` is dropped from the path's text first.
  expect(await settled(`${folder}/music/../new.mid`, true)).toEqual([fresh, false]);
  expect(await settled(link, true)).toEqual([old, true]);
  await expect(settled(link, false)).rejects.toThrow(`could not write ${old}: File already exists`);
  await expect(settled(join(folder, "msuic/new.mid"), true)).rejects.toThrow(
    `could not write ${join(folder, "msuic/new.mid")}: the folder ${join(folder, "msuic")} does not exist`,
  );
  // A relative path comes back as it was.
  expect(await settled("new.mid", false)).toEqual(["new.mid", false]);
});
