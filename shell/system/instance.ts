import { createHash, randomBytes } from "node:crypto";
import { linkSync, renameSync, rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir, userInfo } from "node:os";
import { join } from "node:path";

/** What a second start hands over. */
export interface Start {
  args: readonly string[];
  workingDirectory: string;
}

/** Socket paths may have 103 bytes, and ours get an ending for a moment. */
const LONGEST_PATH = 85;

const addressFor = (folder: string) => {
  const name = createHash("sha256").update(folder).digest("hex").slice(0, 16);
  if (process.platform === "win32") return `\\\\.\\pipe\\quavrelle-${userInfo().username}-${name}`;
  const path = join(folder, "instance.sock");
  return path.length <= LONGEST_PATH ? path : join(tmpdir(), `quavrelle-${userInfo().uid}-${name}.sock`);
};

/** Gives our arguments to the program that listens there; false when none does. */
const handOver = (address: string, start: Start) =>
  new Promise<boolean>((resolve) => {
    const socket = connect(address, () => socket.end(JSON.stringify(start)));
    socket.on("error", () => resolve(false));
    // The other side closes when it has read everything.
    socket.on("close", (failed) => resolve(!failed));
    socket.resume();
  });

const listen = (address: string, onStart: (start: Start) => void) =>
  new Promise<Server>((resolve, reject) => {
    const server = createServer({ allowHalfOpen: true }, (socket) => {
      let text = "";
      socket.setEncoding("utf8");
      socket.on("data", (piece) => {
        text += piece;
      });
      socket.on("error", () => {});
      socket.on("end", () => {
        socket.end();
        if (text) onStart(JSON.parse(text));
      });
    });
    server.once("error", reject);
    server.listen(address, () => resolve(server.unref()));
  });

/**
 * True when this process is now the only one on the folder, which then hears of later starts. Otherwise
 * the running one has been given `start`. A killed process leaves nothing that would stand in the way.
 */
export const claimInstance = async (
  folder: string,
  start: Start,
  onStart: (start: Start) => void,
): Promise<boolean> => {
  const address = addressFor(folder);
  if (process.platform === "win32")
    return listen(address, onStart).then(
      () => true,
      async () => !(await handOver(address, start)),
    );

  const own = `${address}.${randomBytes(4).toString("hex")}`;
  await listen(own, onStart);
  for (;;) {
    try {
      // Only one process can give its socket the common name.
      linkSync(own, address);
      rmSync(own);
      process.once("exit", () => rmSync(address, { force: true }));
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
    if ((await handOver(address, start)) || !(await takeAwayDead(address, `${own}.old`, start))) {
      rmSync(own);
      return false;
    }
  }
};

/** False when a live process had taken the name meanwhile; it keeps it, and has been given `start`. */
const takeAwayDead = async (address: string, aside: string, start: Start) => {
  try {
    renameSync(address, aside);
  } catch {
    return true;
  }
  const isAlive = await handOver(aside, start);
  if (isAlive) renameSync(aside, address);
  else rmSync(aside);
  return !isAlive;
};
