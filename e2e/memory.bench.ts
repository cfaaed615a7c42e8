/*
 * Measures memory twice within one run of the program and gives the later figure divided by the
 * earlier, so 1 means no growth. One row edits a single song thousands of times and reads the
 * page's heap; the other opens many songs in turn and reads the main process's resident memory
 * from /proc, so it is listed on Linux only.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type SongModel, serializeSong } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { scoreIn } from "./editor.ts";
import { openIn, type Program, startProgram } from "./program.ts";

/*
 * How memory grows in long sittings: each figure is a multiple of what it was at the beginning.
 */

const bars = (count: number) =>
  Array(count).fill("e@6:3 e@5:5 e@4:7 e@3:7 e@2:8 e@1:7 e@2:5 e@3:4").join(" | ");

/** Opens the song, and waits until it is on show. */
const openSong = async (program: Program, model: SongModel) => {
  const { home, frame, document } = program;
  const title = model.title || "Song";
  const path = join(home, `${title}.quavrelle`);
  writeFileSync(path, serializeSong({ ...model, title }, { savedAt: new Date(), appVersion: "1.0.0" }));
  openIn(program, path);
  // The title comes first, because the canvas of the song before could satisfy `scoreIn` at once.
  // The space after the name keeps "Song 1" from matching "Song 10".
  await frame.waitForFunction((name) => window.document.title.startsWith(`${name} `), title);
  await scoreIn(document);
};

/** Changes the last note of a bar and the first of the next in turn, as a user does by keys. */
const edit = ({ document }: Program, times: number) =>
  document.evaluate(async (times) => {
    const press = (key: string) =>
      window.document.activeElement!.dispatchEvent(
        new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }),
      );
    // The keys run 5 Right, 5 Left, 7 Right, 7 Left, and over again. Each of the two notes thus
    // gets 5 and 7 by turns, so an edit does not repeat the fret that is already there.
    for (let i = 0; i < times; i++) {
      press(i % 4 < 2 ? "5" : "7");
      press(i % 2 ? "ArrowLeft" : "ArrowRight");
      await new Promise(requestAnimationFrame);
    }
  }, times);

const heapOf = async ({ frame }: Program) => {
  const session = await frame.context().newCDPSession(frame);
  // Collected first, so that the figure holds what is still reachable and not garbage that happens
  // to be waiting.
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  await session.detach();
  return usedSize;
};

const growthByEdits = async () => {
  const program = await startProgram();
  await openSong(program, song(`guitar: ${bars(60)}`));
  // Bars have eight notes: seven steps from the first reach the last, where `edit` has to begin.
  program.press(...Array(7).fill("Right"));
  await edit(program, 700);
  const before = await heapOf(program);
  await edit(program, 7700);
  const after = await heapOf(program);
  await program.stop();
  return after / before;
};

/** In kB. Linux says what a process really holds. */
const residentOf = ({ process }: Program) =>
  Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${process.pid}/status`, "utf8"))![1]);

const growthByOpening = async () => {
  const program = await startProgram();
  await sleep(3000);
  const before = residentOf(program);
  const model = song(
    Array(4)
      .fill(`guitar: ${bars(200)}`)
      .join("\n"),
  );
  for (let i = 0; i < 45; i++) await openSong(program, { ...model, title: `Song ${i}` });
  const after = residentOf(program);
  await program.stop();
  return after / before;
};

export const rows = [
  {
    name: "the page's memory: 8,400 edits against 700",
    run: growthByEdits,
    times: 1,
    goal: 2,
    measured: true,
  },
  ...(process.platform === "linux"
    ? [
        {
          name: "the main process's memory: 45 songs opened against none",
          run: growthByOpening,
          times: 1,
          goal: 1.5,
          measured: true,
        },
      ]
    : []),
];
