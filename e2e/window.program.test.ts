/*
 * Checks what the window lets through and what it holds back: keys, dialogs, files, sound, devices
 * and the network. One program serves all the tests, so its window, home folder and settings carry
 * over from one to the next, and only the text field is made anew each time. Most checks run code
 * inside the document through the bridge, while keys are pressed on the real screen, so they pass
 * through the browser as a user's would.
 */
import { createSocket } from "node:dgram";
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { eventually, type Program, startProgram } from "./program.ts";

let program: Program;
beforeAll(async () => {
  program = await startProgram({
    flags: ["--use-fake-device-for-media-stream"],
    fakes: { "xdg-open": 'echo "$1" >> "$HOME/opened"' },
  });
});
// When the start has failed there is no program to stop.
afterAll(() => program?.stop());

/** A text field of the test's own, with the keyboard's focus. */
beforeEach(async () => {
  await program.document.evaluate(() => {
    document.getElementById("probe")?.remove();
    const field = Object.assign(document.createElement("input"), { id: "probe", value: "old" });
    Object.assign(field.style, { position: "fixed", inset: "40% auto auto 40%", zIndex: "9999" });
    document.body.append(field);
    // The text is selected, so whatever is typed or pasted replaces "old".
    field.select();
  });
});
const field = () => program.document.locator("#probe");

test("the browser's own keys do nothing to the window", async () => {
  const { frame, press } = program;
  const address = frame.url();
  const ctrl = [
    "n",
    "t",
    "w",
    "p",
    "s",
    "o",
    "l",
    "e",
    "r",
    "u",
    "d",
    "h",
    "j",
    "plus",
    "minus",
    "0",
    "shift+i",
  ];
  const alt = ["d", "1", "2", "3", "4", "5", "6", "7", "Left"];
  // The lists become names such as "ctrl+n", "ctrl+shift+b" and "alt+Left", all sent in one call.
  press(
    ...[...ctrl, "shift+b", "shift+m", "shift+t", "shift+n", "shift+w"].map((key) => `ctrl+${key}`),
    ...alt.map((key) => `alt+${key}`),
    ...["F1", "F3", "F5", "F6", "F7", "F11", "F12"],
  );
  // That nothing happens can't be waited for, so the browser gets half a second to react.
  await sleep(500);
  expect(frame.context().pages()).toEqual([frame]);
  expect(frame.url()).toBe(address);
  expect(program.document.isDetached()).toBe(false);
  // A ratio of 1 shows that the page was not zoomed, and equal widths show that no panel took
  // space beside it.
  expect(await frame.evaluate(() => [devicePixelRatio, outerWidth - innerWidth])).toEqual([1, 0]);
});

test("a window of the browser's own goes at once", async () => {
  const { frame } = program;
  // The new window is opened through the browser's protocol rather than by a key, so it appears
  // even though the keys are held back.
  const session = await frame.context().browser()!.newBrowserCDPSession();
  await session.send("Target.createTarget", { url: "chrome://newtab/", newWindow: true });
  const urls = async () => (await session.send("Target.getTargets")).targetInfos.map(({ url }) => url);
  await expect.poll(urls).not.toContainEqual(expect.stringMatching(/^chrome:/));
  expect(frame.isClosed()).toBe(false);
});

test("the menu leaves the focus in the text field", async () => {
  const { frame, document } = program;
  await field().focus();
  await document.evaluate(() => quavrelle!.clipboard.writeText("Grüße ♪"));
  await frame.getByRole("menuitem", { name: "Edit" }).click();
  program.press("Escape");
  await document.evaluate(() => quavrelle!.edit.native("paste"));
  // The pasted text has replaced the selected "old", so both focus and selection have outlived the
  // menu.
  await expect.poll(() => field().inputValue()).toBe("Grüße ♪");
});

test("what is typed into the save dialog never reaches the document", async () => {
  const { document, frame, home, press } = program;
  await document.evaluate(() => {
    const keys: string[] = [];
    Object.assign(window, { keys });
    // Listening on the window in the capture phase hears a key before any element of the page
    // could stop it.
    addEventListener("keydown", ({ key }) => keys.push(key), true);
  });
  // The promise resolves only when the dialog is answered, so it is kept here and awaited after
  // the keys.
  const saved = document.evaluate(() =>
    quavrelle!.dialog.saveFile({
      defaultName: "song.quavrelle",
      filters: [{ name: "Song", extensions: ["quavrelle"] }],
      bytes: new Uint8Array([1, 2, 3]),
    }),
  );
  await frame.getByRole("dialog").waitFor();
  press("5", "7", "Return");
  // The typed "57" replaces the suggested "song", and the ending stays: the file is
  // "57.quavrelle".
  expect(await saved).toEqual({ path: join(home, "57.quavrelle") });
  expect(readFileSync(join(home, "57.quavrelle"))).toEqual(Buffer.from([1, 2, 3]));
  expect(await document.evaluate(() => (window as unknown as { keys: string[] }).keys)).toEqual([]);
  // After the dialog the focus is back in the field where it was before.
  expect(await document.evaluate(() => window.document.activeElement?.id)).toBe("probe");
});

test("a file opens by two clicks, by the arrow keys and by its typed name", async () => {
  const { document, frame, home, press } = program;
  const path = join(home, "1.quavrelle");
  writeFileSync(path, "song");
  // Opens the dialog and gives the promise of the chosen path, or undefined without a choice. Each
  // caller answers the dialog before awaiting it.
  const open = () =>
    document.evaluate(async () => {
      const filters = [{ name: "Song", extensions: ["quavrelle"] }];
      return (await quavrelle!.dialog.openFile({ filters }))?.path;
    });
  const dialog = frame.getByRole("dialog");
  const clicked = open();
  await dialog.getByText("1.quavrelle", { exact: true }).dblclick();
  expect(await clicked).toBe(path);

  const reached = open();
  await dialog.getByText("programs").waitFor();
  // Two folders stand before it.
  press("Down", "Down", "Down", "Return");
  expect(await reached).toBe(path);

  const typed = open();
  await dialog.waitFor();
  // No file is called "8", so the dialog stays open with its message. The correction to "1" then
  // finds "1.quavrelle", without its ending being typed.
  press("8", "Return");
  await dialog.getByText("There is no such file.").waitFor();
  press("BackSpace", "1", "Return");
  expect(await typed).toBe(path);
});

test("large files cross the bridge whole and hold up nobody", async () => {
  // This is 12,582,912 bytes.
  const size = 12 << 20;
  const path = join(program.home, "large.bin");
  const result = await program.document.evaluate(
    async ({ size, path }) => {
      // The array keeps the lowest 8 bits, and the shift makes each block of 256 differ from the
      // next: place 0 holds 0, place 256 holds 1. Blocks that were swapped or repeated would be
      // noticed.
      const bytes = new Uint8Array(size).map((_, i) => i ^ (i >> 8));
      const order: string[] = [];
      const write = quavrelle!.file.write({ path, bytes }).then(() => order.push("file"));
      // Asked after the large write has begun, yet it must be answered first.
      const list = quavrelle!.recent.list().then(() => order.push("list"));
      await Promise.all([write, list]);
      const read = (await quavrelle!.file.read({ path }))!.bytes;
      // The length is compared as well, because `every` would also accept a file that was cut
      // short.
      return { order, isSame: read.length === size && read.every((value, i) => value === bytes[i]) };
    },
    { size, path },
  );
  expect(result).toEqual({ order: ["list", "file"], isSame: true });
  expect(statSync(path).size).toBe(size);
});

test("what songs and settings hold reaches the page as it is, however long and whatever it looks like", async () => {
  const result = await program.document.evaluate(async () => {
    // The text has 2,097,152 notes of three bytes each in UTF-8, about 6 MB, next to keys that a
    // bridge might take for its own.
    const given = { $bytes: "x", length: 5, text: "♪".repeat(2 << 20) };
    await quavrelle!.settings.set("probe", given);
    const { probe } = await quavrelle!.settings.getAll();
    await quavrelle!.settings.set("probe", undefined);
    return JSON.stringify(probe) === JSON.stringify(given);
  });
  expect(result).toBe(true);
});

test("sound runs without a click", async () => {
  const context = await program.document.evaluateHandle(() => new AudioContext());
  // The clock of an audio context stands at 0 while the browser holds it back for want of a user's
  // gesture.
  await expect.poll(() => context.evaluate(({ currentTime }) => currentTime)).toBeGreaterThan(0);
});

test("the microphone opens only while audio input is on, the camera never", async () => {
  // Switches audio input on or off, then asks for the microphone alone and for microphone and
  // camera together. Each answer is "open" or the name of the error.
  const ask = (enabled: boolean) =>
    program.document.evaluate(async (on) => {
      await quavrelle!.audioInput.setEnabled(on);
      const tryFor = (wanted: MediaStreamConstraints) =>
        navigator.mediaDevices.getUserMedia(wanted).then(
          () => "open",
          ({ name }) => name,
        );
      return [await tryFor({ audio: true }), await tryFor({ audio: true, video: true })];
    }, enabled);
  // Asking for the camera as well fails the whole request, even while the microphone alone is
  // allowed.
  expect(await ask(true)).toEqual(["open", "NotAllowedError"]);
  expect(await ask(false)).toEqual(["NotAllowedError", "NotAllowedError"]);
});

test("pages reach the program's own files and nothing else", async () => {
  const answers = await program.document.evaluate(() =>
    Promise.all(
      ["/..%2f..%2fpackage.json", "/%zz", "/missing.js", "https://example.com/"].map((url) =>
        fetch(url).then(
          ({ status }) => status,
          () => "refused",
        ),
      ),
    ),
  );
  // In order: a path that climbs out of the folder by encoded slashes, one with a broken escape, a
  // file that doesn't exist, and another host, where the fetch itself fails.
  expect(answers).toEqual([403, 400, 404, "refused"]);
});

test("no page sends anything by a call either", async () => {
  // Two local listeners play the servers of a call, one for UDP and one for TCP, and note whatever
  // arrives. Port 0 lets the system choose free ones.
  const heard: string[] = [];
  const packets = createSocket("udp4", () => heard.push("packet"));
  const server = createServer(() => heard.push("connection"));
  await new Promise<void>((resolve) => packets.bind(0, "127.0.0.1", resolve));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const ports = [packets.address().port, (server.address() as AddressInfo).port];
  await program.document.evaluate(async ([stunPort, turnPort]) => {
    const turn = { urls: `turn:127.0.0.1:${turnPort}?transport=tcp`, username: "a", credential: "b" };
    const call = new RTCPeerConnection({ iceServers: [{ urls: `stun:127.0.0.1:${stunPort}` }, turn] });
    // Without a channel or media the offer would have nothing to connect, and the browser would
    // not look for ways to reach the servers.
    call.createDataChannel("out");
    const over = new Promise((resolve) => {
      // The browser reports each way it finds and then null when its search is over. Only then is
      // it certain that nothing more will be sent to the listeners.
      call.onicecandidate = ({ candidate }) => candidate || resolve(null);
    });
    await call.setLocalDescription(await call.createOffer());
    await over;
  }, ports);
  expect(heard).toEqual([]);
  packets.close();
  server.close();
});

test("web links open in the user's browser, others nowhere", async () => {
  const { document, frame, home } = program;
  const address = document.url();
  for (const href of [
    "mailto:a@b.c",
    "file:///etc/passwd",
    "javascript:alert(1)",
    "https://example.com/a?b=$(c)",
  ]) {
    await document.evaluate((to) => {
      const link = Object.assign(window.document.createElement("a"), { href: to, target: "_blank" });
      window.document.body.append(link);
      link.click();
      link.remove();
    }, href);
  }
  const opened = join(home, "opened");
  // The web link is clicked last, so the other three were clicked before this file could appear.
  // The pause after it leaves time for a late one.
  await eventually("the opener", () => existsSync(opened));
  await sleep(300);
  // Exactly one line, with "$(c)" unchanged, shows that the other links were not passed on and
  // that no shell read the address as a command.
  expect(readFileSync(opened, "utf8")).toBe("https://example.com/a?b=$(c)\n");
  expect(frame.context().pages()).toEqual([frame]);
  expect(document.url()).toBe(address);
});
