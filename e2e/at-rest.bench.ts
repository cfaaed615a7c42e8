import { setTimeout as sleep } from "node:timers/promises";
import { beginSong, button, scoreIn } from "./editor.ts";
import { processorTimeOf } from "./processes.ts";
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
  const before = processorTimeOf(program);
  await sleep(SECONDS * 1000);
  const used = processorTimeOf(program) - before;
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
