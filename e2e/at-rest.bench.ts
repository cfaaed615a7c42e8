import { readdirSync, readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { beginSong, button, scoreIn } from "./editor.ts";
import { type Program, startProgram } from "./program.ts";

/*
 * What the program takes of the processor, whatever else the machine does: milliseconds in each second, of all its
 * processes together.
 */

const SECONDS = 8;

/** Long enough for the start to be over, and for the audio device to fall asleep. */
const SECONDS_TO_REST = 20;

const processorTime = async (program: Program, secondsBefore: number) => {
  await sleep(secondsBefore * 1000);
  const before = millisecondsUsed(program);
  await sleep(SECONDS * 1000);
  const used = millisecondsUsed(program) - before;
  await program.stop();
  return used / SECONDS;
};

const startScreen = async () => processorTime(await startProgram(), SECONDS_TO_REST);

const editorAtRest = async () => {
  const program = await startProgram();
  await beginSong(program);
  return processorTime(program, SECONDS_TO_REST);
};

const playing = async () => {
  const program = await startProgram();
  await button(program.document, /Scarlet Engine/).click();
  await scoreIn(program.document);
  await program.document.waitForFunction(() => __quavrelleDebug?.playbackClock());
  program.press("space");
  return processorTime(program, 10);
};

/** A tick of the processor's clock, as the system counts it. */
const TICK_MS = 10;

/** By the main process, the browser and all that they have started. */
function millisecondsUsed({ process, browserId }: Program): number {
  const family = new Set([process.pid!, browserId]);
  const all = readdirSync("/proc").flatMap((id) => (/^\d+$/.test(id) ? (readProcess(Number(id)) ?? []) : []));
  let size = 0;
  while (size < family.size) {
    size = family.size;
    for (const { id, parent } of all) if (family.has(parent)) family.add(id);
  }
  return all.reduce((sum, { id, ticks }) => sum + (family.has(id) ? ticks * TICK_MS : 0), 0);
}

/** Null for a process that has just ended. */
function readProcess(id: number) {
  try {
    const stat = readFileSync(`/proc/${id}/stat`, "utf8");
    // The name before may hold anything.
    const fields = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
    return { id, parent: Number(fields[1]), ticks: Number(fields[11]) + Number(fields[12]) };
  } catch {
    return null;
  }
}

const row = (name: string, run: () => Promise<number>, goal: number) => ({
  name: `processor time in a second: ${name}`,
  run,
  goal,
  times: 3,
  measured: true,
});

export const rows = [
  row("start screen", startScreen, 20),
  row("editor at rest", editorAtRest, 20),
  row("a band playing", playing, 550),
];
