import { execFile, spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import type { PrintJob } from "../api.ts";
import type { PrintChoice, PrintQuestion } from "../frame/contract.ts";
import { openWithSystem } from "./opener.ts";

const run = promisify(execFile);

/** The print system's own answer; null where there is no such command. */
const answerOf = async (command: string, ...args: string[]) => {
  try {
    return (await run(command, args, { env: { ...process.env, LC_ALL: "C" } })).stdout;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? null : "";
  }
};

/**
 * Asks for a printer and hands the pages to the system's `lp`, whose complaint is the reason of a failure. Where there
 * is no such program, as on Windows, the pages open in the system's viewer, which asks for itself.
 */
export const printPdf = async (
  { title, pdf, pageSize }: PrintJob,
  ask: (question: PrintQuestion) => Promise<PrintChoice | null>,
): Promise<{ ok: boolean; reason?: string }> => {
  const known = process.platform === "win32" ? null : await answerOf("lpstat", "-e");
  if (known === null) return showPdf(pdf);
  const printers = known.split("\n").filter(Boolean);
  if (printers.length === 0) return { ok: false, reason: "No printer" };
  const defaultPrinter = /: (.+)/.exec((await answerOf("lpstat", "-d")) ?? "")?.[1] ?? null;
  const choice = await ask({ title, printers, defaultPrinter });
  if (!choice) return { ok: false, reason: "Print job canceled" };

  const { printer, copies, pages } = choice;
  const args = [
    ...["-d", printer, "-n", String(copies), "-t", title, "-o", `media=${pageSize}`],
    ...(pages ? ["-P", pages] : []),
    "-",
  ];
  return new Promise((resolve) => {
    const lp = spawn("lp", args, { stdio: ["pipe", "ignore", "pipe"] });
    let complaint = "";
    lp.stderr.on("data", (text) => {
      complaint += text;
    });
    lp.stdin.on("error", () => {});
    lp.stdin.end(pdf);
    lp.once("error", () => resolve({ ok: false }));
    lp.once("close", (code) =>
      resolve(code === 0 ? { ok: true } : { ok: false, ...(complaint && { reason: complaint.trim() }) }),
    );
  });
};

const showPdf = async (pdf: Uint8Array) => {
  const folder = await mkdtemp(join(tmpdir(), "print-"));
  const file = join(folder, "print.pdf");
  process.once("exit", () => {
    try {
      rmSync(folder, { recursive: true });
    } catch {
      // On Windows the viewer still holds it.
    }
  });
  await writeFile(file, pdf, { mode: 0o600 });
  try {
    await openWithSystem(file);
    return { ok: true };
  } catch {
    return { ok: false };
  }
};
