import { execFileSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { beginSong, button } from "./editor.ts";
import { eventually, startForTest } from "./program.ts";

test("the printer gets the pages on the chosen paper, and only when the user says so", async () => {
  // `lpstat` names two printers, with Studio as the default. `lp` notes its arguments and stores
  // its input under another name before moving it, so paper.pdf is complete as soon as it exists.
  const program = await startForTest({
    fakes: {
      lpstat:
        'case "$1" in -e) echo Office; echo Studio ;; -d) echo "system default destination: Studio" ;; esac',
      lp: 'echo "$@" > "$HOME/asked"; cat > "$HOME/printed.pdf"; mv "$HOME/printed.pdf" "$HOME/paper.pdf"',
    },
  });
  const { document, frame, home, press } = program;
  const paper = join(home, "paper.pdf");
  const openDialog = async () => {
    await button(document, "Print…").click();
    await frame.getByRole("dialog").waitFor();
  };
  await beginSong(program);
  press("ctrl+p");
  await document.getByText("Letter", { exact: true }).click();
  await document.getByText("Landscape", { exact: true }).click();

  await openDialog();
  press("Escape");
  await frame.getByRole("dialog").waitFor({ state: "detached" });
  expect(existsSync(paper)).toBe(false);
  expect(await document.getByRole("alert").count()).toBe(0);

  await openDialog();
  press("Return");
  await eventually("the paper", () => existsSync(paper));
  expect(readFileSync(join(home, "asked"), "utf8")).toBe(
    "-d Studio -n 1 -t Untitled Song -o media=Letter -\n",
  );
  const facts = execFileSync("pdfinfo", [paper], { encoding: "utf8" });
  expect(facts).toMatch(/Title: +Untitled Song\n/);
  expect(facts).toMatch(/Pages: +1\n/);
  // Letter is 612 x 792 points upright; landscape swaps the sides.
  expect(facts).toMatch(/Page size: +792 x 612 pts \(letter\)/);
});
