import { createHash, randomBytes } from "node:crypto";
import { constants, lstatSync, mkdirSync, readlinkSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir, userInfo } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

/** What a second start hands over. */
export interface Start {
  args: readonly string[];
  workingDirectory: string;
}

/** Takes a later start over; settles when it has. */
type OnStart = (start: Start) => Promise<void>;

/** Socket paths may have 103 bytes, and ours get an ending for a moment. */
const LONGEST_PATH = 85;

const addressFor = (folder: string) => {
  const name = createHash("sha256").update(folder).digest("hex").slice(0, 16);
  if (process.platform === "win32") return `\\\\.\\pipe\\quavrelle-${userInfo().username}-${name}`;
  const path = join(folder, "instance.sock");
  return Buffer.byteLength(path) <= LONGEST_PATH ? path : join(ownFolder(), `${name}.sock`);
};

/**
 * A folder for short paths that nobody else can write to. Others may know its name and take it before us, so there
 * are more of them.
 */
const ownFolder = () => {
  const { uid } = userInfo();
  const isOurs = (folder: string) => {
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const { mode, uid: owner } = lstatSync(folder);
      // For a link the type differs too.
      return owner === uid && mode === (constants.S_IFDIR | 0o700);
    } catch {
      return false;
    }
  };
  const names = Array.from({ length: 100 }, (_, index) => `quavrelle-${uid}${index ? `-${index}` : ""}`);
  const own = names.map((name) => join(tmpdir(), name)).find(isOurs);
  if (!own) throw new Error(`All folders for Quavrelle in ${tmpdir()} belong to somebody else.`);
  return own;
};

/** One that ends may take so long to write all that is unsaved. */
const PATIENCE_MS = 20_000;

/** What the running program says when it has taken a start over. Until then it may still end. */
const TAKEN = "taken";

/**
 * Gives our arguments to the program that listens there; false when none does, or when it ends instead. Rejects when that
 * one hangs. A line is the whole message: Windows' pipes can't be closed in one direction only.
 */
const handOver = (address: string, start: Start) =>
  new Promise<boolean>((resolve, reject) => {
    let answer = "";
    const socket = connect(address, () => socket.write(`${JSON.stringify(start)}\n`));
    socket.setEncoding("utf8");
    socket.on("data", (text) => {
      answer += text;
    });
    socket.setTimeout(PATIENCE_MS, () => {
      reject(new Error("It runs already, but doesn't answer."));
      socket.destroy();
    });
    socket.on("error", () => resolve(false));
    socket.on("close", () => resolve(answer === TAKEN));
  });

const listen = (address: string, onStart: OnStart) =>
  new Promise<Server>((resolve, reject) => {
    const server = createServer((socket) => {
      let text = "";
      // Whoever waits goes on at once, even where the system can't quite end this process.
      const hangUp = () => socket.destroy();
      process.once("exit", hangUp);
      socket.on("close", () => process.off("exit", hangUp));
      socket.setEncoding("utf8");
      socket.on("data", async (piece) => {
        text += piece;
        if (!text.endsWith("\n")) return;
        await onStart(JSON.parse(text));
        socket.end(TAKEN);
      });
      socket.on("error", () => {});
    });
    server.once("error", reject);
    server.listen(address, () => resolve(server.unref()));
  });

/**
 * True when this process is now the only one on the folder, which then hears of later starts. Otherwise
 * the running one has been given `start`. One that is just ending is waited for, and a killed one leaves nothing that
 * would stand in the way.
 */
export const claimInstance = async (folder: string, start: Start, onStart: OnStart): Promise<boolean> => {
  const address = addressFor(folder);
  if (process.platform === "win32") return claimPipe(address, start, onStart);

  const own = `${address}.${randomBytes(4).toString("hex")}`;
  await listen(own, onStart);
  const leave = () => rmSync(own, { force: true });
  process.once("exit", leave);
  while (!giveName(own, address))
    if ((await handOver(address, start)) || !(await takeAwayDead(address, `${own}.old`, start))) {
      leave();
      return false;
    }
  return true;
};

/** Gives a socket the common name, as only one process can. By a symbolic link: not every disk makes others to sockets. */
const giveName = (own: string, address: string) => {
  try {
    symlinkSync(own, address);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return false;
    throw error;
  }
  process.once("exit", () => rmSync(address, { force: true }));
  return true;
};

/** On Windows, where a name is free as soon as its process has ended. */
const claimPipe = async (address: string, start: Start, onStart: OnStart): Promise<boolean> => {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    const isOurs = await listen(address, onStart).then(
      () => true,
      () => false,
    );
    if (isOurs || (await handOver(address, start))) return isOurs;
    // Only an administrator can speak with a program that one has started.
    if (Date.now() > end)
      throw new Error("It runs already, perhaps as an administrator, and doesn't answer.");
    await sleep(100);
  }
};

/** The socket that has the name: earlier versions had it there itself. */
const socketOf = (name: string) => {
  try {
    return readlinkSync(name);
  } catch {
    return name;
  }
};

/** False when a live process had taken the name meanwhile; it keeps it, and has been given `start`. */
const takeAwayDead = async (address: string, aside: string, start: Start) => {
  try {
    renameSync(address, aside);
  } catch {
    return true;
  }
  const isAlive = await handOver(aside, start).catch(() => true);
  if (isAlive) renameSync(aside, address);
  else for (const dead of [socketOf(aside), aside]) rmSync(dead, { force: true });
  return !isAlive;
};
