/*
 * Measures how long the export of a loud song to WAV takes and how much memory it needs. Both
 * measurements write a song into a shared temporary folder, start the program with it and go
 * through `exportWav`, which works the menu and the save dialog as a user would. The folder goes
 * when this process exits.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { serializeSong } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { scoreIn } from "./editor.ts";
import { memoryOf } from "./processes.ts";
import { eventually, type Program, startProgram } from "./program.ts";

const folder = mkdtempSync(join(tmpdir(), "quavrelle-bench-"));
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));

/** Writes a song of a loud band, and gives its place. */
function writeLoudSong(minutes: number): string {
  // Thirty bars make a minute, two seconds each: 5 minutes give 150 bars for each of the four
  // tracks.
  const bars = (bar: string) =>
    Array(30 * minutes)
      .fill(bar)
      .join(" | ");
  const band = song(`
guitar: ${bars("e@6:0,5:2,4:2 e e@6:3,5:5,4:5 e e@6:5,5:7,4:7 e e@6:3,5:5,4:5 e")}
guitar: ${bars("e@3:7,2:8 e@1:7 e@2:8 e@1:10 e@1:12 e@1:10 e@2:8 e@1:7")}
bass: ${bars("e@4:0 e e@4:3 e e@4:5 e e@4:3 e")}
drums: ${bars("e@0,10 e@10 e@3,10 e@10 e@0,10 e@0,10 e@3,10 e@10")}`);
  const loud = withFields(band, { title: "Loud", "tracks[0].midiProgram": 30, "tracks[1].midiProgram": 29 });
  const file = join(folder, `${minutes} minutes.quavrelle`);
  writeFileSync(file, serializeSong(loud, { savedAt: new Date(), appVersion: "1.0.0" }));
  return file;
}

/** Milliseconds from the click until the file is written, without those in which the user is asked for a name. */
async function exportWav({ document, frame, press }: Program): Promise<number> {
  await scoreIn(document);
  await frame.getByRole("menuitem", { name: "File" }).click();
  const start = performance.now();
  await frame.getByRole("menuitem", { name: "Export Audio (WAV)…" }).click();
  await frame.getByRole("dialog").waitFor({ timeout: 300_000 });
  const asked = performance.now();
  press("Return");
  const answered = performance.now();
  const file = join(folder, "Loud.wav");
  await eventually("the file", () => existsSync(file));
  const written = performance.now();
  // The next run waits for a file of the same name and would find this one at once if it stayed.
  rmSync(file);
  await document.getByRole("progressbar").waitFor({ state: "detached" });
  // The time between the dialog and the key is left out. With the start at 0, the dialog at 4000,
  // the answer at 4200 and the file at 9000, this gives 4000 + 4800 = 8800.
  return asked - start + written - answered;
}

let opened: Promise<Program> | undefined;
const time = async () => {
  // The promise is kept, so later runs use the same program and song. Its start isn't counted, as
  // `exportWav` takes its own times.
  opened ??= startProgram({ args: [writeLoudSong(5)] });
  return exportWav(await opened);
};

/** The most that the program holds until the file is written, in megabytes. */
const memory = async () => {
  const program = await startProgram({ args: [writeLoudSong(10)] });
  // Until the start is over.
  await sleep(5000);
  let most = 0;
  // Memory is looked at four times a second, and the highest value is kept.
  const watch = setInterval(() => {
    most = Math.max(most, memoryOf(program));
  }, 250);
  await exportWav(program);
  clearInterval(watch);
  await program.stop();
  return most;
};

export const rows = [
  { name: "5 minutes of 4 loud tracks: WAV on disk", run: time, times: 3, goal: 10_000, measured: true },
  ...(process.platform === "linux"
    ? [
        {
          name: "10 minutes of 4 loud tracks: memory for the WAV, in MB",
          run: memory,
          times: 1,
          goal: 1024,
          measured: true,
        },
      ]
    : []),
];
