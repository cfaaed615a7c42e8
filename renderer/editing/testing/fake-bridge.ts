import type { IpcClient } from "@quavrelle/bridge";

/** A main process in memory whose disk can be slow. */
export interface FakeBridge {
  readonly files: Map<string, string>;
  readonly autosaves: Map<string, string>;
  /** How often each autosave was written. */
  readonly autosaveWrites: string[];
  /** The path that the save dialog gives; null cancels. */
  chosenPath: string | null;
  /** How long the disk takes for each write that starts now, in milliseconds. */
  delay: number;
  /** Makes writes wait until `release` is called. `reached` settles with the first that does. */
  hold(): { readonly reached: Promise<void>; release(): void };
}

/** Installs the fake as the page's bridge object. */
export function installFakeBridge(): FakeBridge {
  let pass = async () => {};
  const fake: FakeBridge = {
    files: new Map(),
    autosaves: new Map(),
    autosaveWrites: [],
    chosenPath: null,
    delay: 0,
    hold() {
      let open = () => {};
      const opened = new Promise<void>((resolve) => {
        open = resolve;
      });
      const reached = new Promise<void>((resolve) => {
        pass = () => {
          resolve();
          return opened;
        };
      });
      return {
        reached,
        release() {
          pass = async () => {};
          open();
        },
      };
    },
  };
  const disk = async () => {
    const { delay } = fake;
    await pass();
    if (delay > 0) await new Promise((resolve) => setTimeout(resolve, delay));
  };
  const lastWrites = new Map<string, Promise<void>>();
  /** Like the main process, it writes a file in the order in which it was asked to. */
  const writeFile = (path: string, bytes: Uint8Array): Promise<void> => {
    const earlier = lastWrites.get(path);
    const written = Promise.all([disk(), earlier]).then(() => {
      fake.files.set(path, new TextDecoder().decode(bytes));
    });
    lastWrites.set(path, written);
    return written;
  };
  const client: Pick<IpcClient, "dialog" | "file" | "autosave" | "recent"> = {
    dialog: {
      openFile: async () => null,
      saveFile: async ({ bytes }) => {
        const path = fake.chosenPath;
        if (path === null) return null;
        if (bytes) await writeFile(path, bytes);
        return { path };
      },
    },
    file: {
      read: async ({ path }) => {
        const content = fake.files.get(path);
        if (content === undefined) throw new Error(`ENOENT: ${path}`);
        return { bytes: new TextEncoder().encode(content) };
      },
      write: async ({ path, bytes }) => {
        await writeFile(path, bytes);
        return { path };
      },
      cancelWrite: () => {},
      export: async () => null,
      onOpenPath: () => () => {},
    },
    autosave: {
      write: async ({ key, bytes }) => {
        await disk();
        fake.autosaveWrites.push(key);
        fake.autosaves.set(key, new TextDecoder().decode(bytes));
      },
      list: async () =>
        [...fake.autosaves.keys()].map((key, index) => ({ key, savedAt: new Date(index).toISOString() })),
      read: async (key) => fake.autosaves.get(key) ?? null,
      clear: async (key) => {
        await disk();
        fake.autosaves.delete(key);
      },
    },
    recent: {
      list: async () => [...fake.files.keys()].map((path) => ({ path, title: "", openedAt: "" })),
      add: async () => [],
    },
  };
  globalThis.quavrelle = client as IpcClient;
  return fake;
}
