/*
 * Runs printPdf against shell scripts that stand in for the print system's commands. The scripts
 * lie in one temporary folder put at the front of PATH, and what they receive is written to files
 * there for the tests to read. That folder is shared, so each test starts from scripts written
 * afresh, while output files stay until something removes them.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import type { PrintQuestion } from "../frame/contract.ts";
import { printPdf } from "./printer.ts";

const folder = mkdtempSync(join(tmpdir(), "printer-"));
const fake = (name: string, script: string) =>
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

beforeEach(() => {
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  // Called with -e it lists two printers; any other call, such as -d, names the default one.
  fake("lpstat", '[ "$1" = -e ] && printf "Attic\\nStudio\\n" || echo "system default destination: Studio"');
  // One argument per line shows that the title, with its spaces and ampersand, arrives as a single
  // argument.
  fake("lp", `printf "%s\\n" "$@" > "${folder}/args"; cat > "${folder}/paper.pdf"`);
});
afterAll(() => rmSync(folder, { recursive: true }));

const job = {
  title: "Scarlet & Engine",
  pdf: new TextEncoder().encode("%PDF-1.4"),
  pageSize: "Letter",
} as const;

test("the pages go to the chosen printer", { tags: ["unix"] }, async () => {
  const questions: PrintQuestion[] = [];
  const result = await printPdf(job, async (question) => {
    questions.push(question);
    return { printer: "Attic", copies: 2, pages: "1-3" };
  });
  expect(result).toEqual({ ok: true });
  expect(questions).toEqual([
    { title: "Scarlet & Engine", printers: ["Attic", "Studio"], defaultPrinter: "Studio" },
  ]);
  expect(readFileSync(join(folder, "paper.pdf"), "utf8")).toBe("%PDF-1.4");
  expect(readFileSync(join(folder, "args"), "utf8").trim().split("\n")).toEqual([
    "-d",
    "Attic",
    "-n",
    "2",
    "-t",
    "Scarlet & Engine",
    "-o",
    "media=Letter",
    "-P",
    "1-3",
    "-",
  ]);
});

test("a dismissed dialog prints nothing, a failing printer says why", { tags: ["unix"] }, async () => {
  // The test before may have left this file, which would look like a print job here.
  rmSync(join(folder, "args"), { force: true });
  expect(await printPdf(job, async () => null)).toEqual({ ok: false, reason: "Print job canceled" });
  expect(existsSync(join(folder, "args"))).toBe(false);
  fake("lp", "echo 'lp: The printer is on fire.' >&2; exit 1");
  const result = await printPdf(job, async () => ({ printer: "Attic", copies: 1, pages: "" }));
  expect(result).toEqual({ ok: false, reason: "lp: The printer is on fire." });
});

const unasked = () => {
  throw new Error("There is nothing to choose.");
};

test("without a printer nobody is asked for one", { tags: ["unix"] }, async () => {
  // An empty answer means no printers; only a missing lpstat leads to the viewer.
  fake("lpstat", "exit 0");
  expect(await printPdf(job, unasked)).toEqual({ ok: false, reason: "No printer" });
});

test("without a print system the pages open in a viewer, and it is a failure when there is none", {
  tags: ["unix"],
}, async () => {
  // With nothing else on PATH, a real lpstat can't be found once the fake one is removed.
  vi.stubEnv("PATH", folder);
  // What a viewer opens stays there for it.
  vi.stubEnv("TMPDIR", folder);
  rmSync(join(folder, "lpstat"));
  const print = () => printPdf(job, unasked);
  const fakeViewer = (script: string) => {
    for (const name of ["xdg-open", "open"]) fake(name, script);
  };
  fakeViewer("exit 0");
  expect(await print()).toEqual({ ok: true });
  fakeViewer("exit 3");
  expect(await print()).toEqual({ ok: false });
});
