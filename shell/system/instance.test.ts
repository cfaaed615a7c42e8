/*
 * Lets several claims compete within one process, each playing a start of the program, and checks
 * that one stays while the others hand their arguments to it. Each test has a temporary folder of
 * its own. Where a test needs a different system or an impatient caller, it replaces a method of
 * `Socket.prototype`, which affects both ends of a connection.
 */
import { chmodSync, mkdtempSync, readdirSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { createServer, Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { claimInstance, type Start } from "./instance.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "instance-"));
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * The name goes into both the arguments and the working directory, so a received start shows who
 * sent it and whether its parts belong together.
 */
const claimIn = (place: string, name: string, received: Start[] = []) =>
  claimInstance(place, { args: [name], workingDirectory: `/home/${name}` }, async (start) => {
    received.push(start);
  });
const claim = (name: string, received?: Start[]) => claimIn(folder, name, received);

test("of many starts at once one stays, and hears of all the others", async () => {
  const names = Array.from({ length: 12 }, (_, i) => `start${i}`);
  const received: Start[] = [];
  const stayed = await Promise.all(names.map((name) => claim(name, received)));
  expect(stayed.filter(Boolean)).toHaveLength(1);
  await expect.poll(() => received.length).toBe(11);
  const winner = names[stayed.indexOf(true)];
  expect(received.map(({ args }) => args[0]).sort()).toEqual(names.filter((name) => name !== winner).sort());
  expect(received[0]!.workingDirectory).toBe(`/home/${received[0]!.args[0]}`);
  // At most the winner's socket and the link to it may remain; those who lost have to remove their
  // own sockets.
  expect(readdirSync(folder).length).toBeLessThan(3);
});

test("where sockets can't be closed in one direction only, a start is taken over, too", async () => {
  const received: Start[] = [];
  expect(await claim("first", received)).toBe(true);
  // Such a system ends both directions at once.
  const { end } = Socket.prototype;
  // The socket is destroyed once its text is written. The answer still arrives, because `handOver`
  // ends its message with a line break and keeps its side open.
  vi.spyOn(Socket.prototype, "end").mockImplementation(function (this: Socket, ...text) {
    end.apply(this, text as never);
    this.once("finish", () => this.destroy());
    return this;
  });
  expect(await claim("second", received)).toBe(false);
  expect(received).toHaveLength(1);
});

test("a program that hangs is told of, and keeps no start waiting", { tags: ["unix"] }, async () => {
  const hanging = createServer().listen(join(folder, "instance.sock"));
  onTestFinished(() => void hanging.close());
  const { setTimeout: setPatience } = Socket.prototype;
  // Cuts the wait of 20 seconds to 50 milliseconds. The real method is taken out beforehand, so
  // that the replacement doesn't call itself.
  vi.spyOn(Socket.prototype, "setTimeout").mockImplementation(function (this: Socket, _, act) {
    return setPatience.call(this, 50, act);
  });
  await expect(claim("second")).rejects.toThrow("doesn't answer");
});

test("what a killed program leaves does not stand in the way", { tags: ["unix"] }, async () => {
  const [first, killed] = [join(folder, "first"), join(folder, "killed")];
  // A closed server takes its own path away, but not a moved socket.
  const server = createServer().listen(first);
  await new Promise((resolve) => server.once("listening", resolve));
  renameSync(first, killed);
  await new Promise((resolve) => server.close(resolve));
  symlinkSync(killed, join(folder, "instance.sock"));
  expect(await claim("next")).toBe(true);
  expect(await claim("third")).toBe(false);
  // The link's target has to go as well as the link, or dead sockets would pile up.
  expect(readdirSync(folder)).not.toContain("killed");
});

test("on a path of many bytes the socket lies in a folder of one's own, whoever has taken its name", {
  tags: ["unix"],
}, async () => {
  vi.stubEnv("TMPDIR", folder);
  // Each letter takes two bytes, so the folder's name alone has 6 × 2 × 8 = 96, more than the 85
  // allowed for the whole path.
  const claim = (name: string) => claimIn(join(folder, "гитара".repeat(8)), name);
  expect(await claim("first")).toBe(true);
  expect(await claim("second")).toBe(false);
  const [own] = readdirSync(tmpdir());
  // With any mode but 0o700 the folder is passed over. The third claim moves on to the next name,
  // where nobody listens yet, and the fourth meets it there.
  chmodSync(join(tmpdir(), own!), 0o777);
  expect(await claim("third")).toBe(true);
  expect(await claim("fourth")).toBe(false);
});
