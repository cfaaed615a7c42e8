import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { attach, eventually, isRunning, type Program, type StartOptions, startProgram } from "./program.ts";

const programs: Program[] = [];
const start = async (options?: StartOptions) => {
  const program = await startProgram(options);
  programs.push(program);
  return program;
};
afterEach(async () => {
  for (const program of programs.splice(0).reverse()) await program.stop();
});

test("closing the window ends the program and its browser", async () => {
  const program = await start();
  expect(await program.document.title()).toBe("Quavrelle");
  await program.frame.getByRole("menuitem", { name: "File" }).waitFor();
  program.press("alt+F4");
  expect(await program.ended).toBe(0);
  expect(isRunning(program.browserId)).toBe(false);
});

test("a second start brings the first one to the front, which gets its files", async () => {
  const program = await start();
  await program.document.evaluate(() => {
    const opened: string[] = [];
    Object.assign(window, { opened });
    quavrelle!.file.onOpenPath((path) => opened.push(path));
    quavrelle!.app.notifyReady();
  });
  const folder = join(program.home, "songs");
  mkdirSync(folder);
  writeFileSync(join(folder, "a.gp"), "");
  expect(await program.startSecond(["a.gp"], folder)).toBe(0);
  const opened = await eventually("the path", () =>
    program.document.evaluate(() => (window as unknown as { opened: string[] }).opened[0]),
  );
  expect(opened).toBe(join(folder, "a.gp"));
});

test("after a kill the browser goes too, and the next start works", async () => {
  const first = await start();
  await first.kill();
  const next = await start({ home: first.home });
  expect(isRunning(first.browserId)).toBe(false);
  expect(isRunning(next.process.pid!)).toBe(true);
});

test("the program does not outlive its browser", async () => {
  const program = await start();
  process.kill(program.browserId, "SIGKILL");
  expect(await program.ended).toBe(1);
});

test("a crashed page is loaded again, with its way to the program", async () => {
  const { frame, document, dataDirectory } = await start();
  await document.evaluate(() => Object.assign(window, { isOld: true }));
  const session = await frame.context().newCDPSession(frame);
  session.send("Page.crash").catch(() => {});
  await frame.waitForEvent("crash");
  const next = await attach(dataDirectory);
  const [isOld, recent] = await next.document.evaluate(async () => [
    "isOld" in window,
    await quavrelle!.recent.list(),
  ]);
  expect([isOld, recent]).toEqual([false, []]);
  await next.attached.close();
});
