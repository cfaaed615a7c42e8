import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";

interface Screen {
  /** For the environment variable DISPLAY. */
  name: string;
  stop(): void;
}

/** A screen without a monitor, with a window manager, for one program. */
export const startScreen = async (): Promise<Screen> => {
  const flags = ["-displayfd", "3", "-screen", "0", "1400x900x24", "-nolisten", "tcp", "-noreset"];
  const server = spawn("Xvfb", flags, {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const [number] = await once(server.stdio[3] as Readable, "data");
  const name = `:${String(number).trim()}`;
  const env = { ...process.env, DISPLAY: name };
  // The first simulated key changes the server's keyboard, and a running window manager then misses its shortcuts.
  // Without "-noreset" the server would forget the key again as soon as xdotool leaves.
  execFileSync("xdotool", ["key", "Shift_L"], { env });
  const manager: ChildProcess = spawn("openbox", [], { stdio: "ignore", env });
  const stop = () => {
    process.off("exit", stop);
    manager.kill();
    server.kill();
  };
  // Programs end with the screen that they run on.
  process.once("exit", stop);
  return { name, stop };
};
