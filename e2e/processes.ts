import { readdirSync, readFileSync } from "node:fs";
import type { Program } from "./program.ts";

/*
 * What the program takes of the computer: its main process, the browser, and all that they have started. Linux tells.
 */

/** A tick of the processor's clock, as the system counts it. */
const TICK_MS = 10;

/** The milliseconds of the processor that it has used up to now. */
export const processorTimeOf = (program: Program): number =>
  familyOf(program).reduce((sum, { ticks }) => sum + ticks * TICK_MS, 0);

/** The megabytes that it holds. What several processes share counts once. */
export const memoryOf = (program: Program): number =>
  familyOf(program).reduce((sum, { id }) => {
    const share = /^Pss:\s+(\d+)/m.exec(readSystemFile(`${id}/smaps_rollup`) ?? "");
    return sum + Number(share?.[1] ?? 0) / 1024;
  }, 0);

function familyOf({ process, browserId }: Program) {
  const family = new Set([process.pid!, browserId]);
  const all = readdirSync("/proc").flatMap((id) => (/^\d+$/.test(id) ? (readProcess(Number(id)) ?? []) : []));
  let size = 0;
  while (size < family.size) {
    size = family.size;
    for (const { id, parent } of all) if (family.has(parent)) family.add(id);
  }
  return all.filter(({ id }) => family.has(id));
}

function readProcess(id: number) {
  const stat = readSystemFile(`${id}/stat`);
  if (stat === null) return null;
  // The name before may hold anything.
  const fields = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
  return { id, parent: Number(fields[1]), ticks: Number(fields[11]) + Number(fields[12]) };
}

/** Null when its process has just ended. */
function readSystemFile(path: string): string | null {
  try {
    return readFileSync(`/proc/${path}`, "utf8");
  } catch {
    return null;
  }
}
