/*
 * Takes a small Guitar Pro file through opening, one edit and export, then reads the fret out of
 * the exported file itself. A second export, of a song that now has a system break, must show a
 * warning first.
 */
import { execFileSync } from "node:child_process";
import { copyFileSync, existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { acceptName, scoreIn } from "./editor.ts";
import { eventually, startForTest } from "./program.ts";

test("a Guitar Pro file is opened, changed and given back; what it can't hold is said before", async () => {
  const folder = mkdtempSync(join(tmpdir(), "quavrelle-test-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  copyFileSync("packages/gp/fixtures/hand-made.gp", join(folder, "song.gp"));
  const program = await startForTest({ args: [join(folder, "song.gp")] });
  const { document, press } = program;
  await scoreIn(document);
  press("Down", "7", "ctrl+shift+e");
  await acceptName(program);
  // The suggested name is not that of the opened file, song.gp, though the folder is the same.
  const file = join(folder, "Round trip.gp");
  await eventually("the file", () => existsSync(file));
  // A .gp file is a zip archive; `-p` prints the one entry to standard output without unpacking
  // it.
  const score = execFileSync("unzip", ["-p", file, "Content/score.gpif"], { encoding: "utf8" });
  expect(score).toContain("<Fret>7</Fret>");

  press("Right", "Right", "Right", "Right", "ctrl+Return", "ctrl+shift+e");
  const dialog = document.getByRole("dialog", { name: "Export as .gp" });
  await dialog.getByText("System breaks are lost").waitFor();
});
