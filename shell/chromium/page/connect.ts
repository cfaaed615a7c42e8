import type { PageTransport } from "../../api.ts";

/** Which page a transport stands in: the window's own frame, or the document inside it. */
export type PageRole = "frame" | "document";

type Spoken =
  ["request", id: number, channel: string, payload: unknown] | ["notice", channel: string, payload: unknown];

/**
 * What a page says, as JSON. `bytes` lists the numbers of the byte arrays that went before, each in pieces of the form
 * "12/300000/262144,AbCd…": number, length of the whole, place in it, and base64. A long message goes in pieces too,
 * and then its number alone.
 */
export type PageMessage = ["hello", PageRole] | [...Spoken, bytes: number[]];

/** A byte array that the page fetches: under which name, and how long it is. */
export interface HeldBytes {
  $bytes: string;
  length: number;
}

/** What a page is told, as JSON. `bytes` lists the names of the byte arrays in it; a long text is one itself. */
export interface Parcel {
  text: string | HeldBytes;
  bytes: readonly string[];
}

interface ConnectOptions {
  /** The secret name of the browser's binding. */
  key: string;
  origin: string;
  arguments: readonly string[];
}

/**
 * Runs in every frame before any of its code, as text: it may use nothing from outside itself.
 * Takes the browser's binding away from the global object, and gives the page that may speak its transport.
 */
export const connectPage = (
  { key, origin, arguments: pageArguments }: ConnectOptions,
  bridge: ((transport: PageTransport) => void) | null,
): void => {
  const globals = globalThis as unknown as Record<string, unknown>;
  const postText = globals[key] as (text: string) => void;
  delete globals[key];
  const isFrame = window.parent === window;
  const isDocument = !isFrame && window.parent === window.top && window.frameElement?.id === "document";
  if (location.origin !== origin || !(isFrame || isDocument)) return;

  /** The page stands still while the browser takes a piece, and for a large one much longer than for many small ones. */
  const PIECE = 1 << 16;
  const { fetch } = window;
  let nextNumber = 1;

  const postponed: (() => void)[] = [];
  let isEnding = false;
  /** Timers that follow each other wait for four milliseconds each, messages for nothing. */
  const { port1: bell, port2: ringer } = new MessageChannel();
  bell.onmessage = () => postponed.shift()?.();
  /** Leaves room for others first, unless the page ends: then it may never run again. */
  const later = (act: () => void) => {
    if (isEnding) return act();
    postponed.push(act);
    ringer.postMessage(null);
  };
  window.addEventListener("pagehide", () => {
    isEnding = true;
    while (postponed.length > 0) postponed.shift()!();
  });

  /** Sends at once, unless something long has to go before in pieces. */
  const send = (...spoken: Spoken) => {
    const pieces: (() => void)[] = [];
    const cut = (bytes: Uint8Array) => {
      const number = nextNumber++;
      for (let at = 0; at < bytes.length; at += PIECE) {
        const piece = bytes.subarray(at, at + PIECE) as Uint8Array & { toBase64(): string };
        pieces.push(() => postText(`${number}/${bytes.length}/${at},${piece.toBase64()}`));
      }
      return number;
    };
    const numbers: number[] = [];
    // The numbers are found on the way, and so stand last.
    const message = JSON.stringify([...spoken, numbers], (_, value) => {
      if (!(value instanceof Uint8Array)) return value;
      const number = cut(value);
      numbers.push(number);
      return { $bytes: number };
    });
    const last = message.length > PIECE ? String(cut(new TextEncoder().encode(message))) : message;
    const next = () => {
      pieces.shift()?.();
      if (pieces.length > 0) later(next);
      else postText(last);
    };
    // Whoever has just made something long has held up the page for long enough.
    if (pieces.length > 1) later(next);
    else next();
  };

  const fetchBytes = async ({ $bytes: name, length }: HeldBytes) => {
    const bytes = new Uint8Array(length);
    for (let at = 0; at < length; ) {
      const response = await fetch(`/__shell/bytes/${name}/${at}`);
      if (!response.ok) throw new Error("The answer was lost on its way.");
      const piece = new Uint8Array(await response.arrayBuffer());
      bytes.set(piece, at);
      at += piece.length;
    }
    return bytes;
  };

  const unpack = async ({ text, bytes }: Parcel) => {
    const json = typeof text === "string" ? text : new TextDecoder().decode(await fetchBytes(text));
    if (json === "") return undefined;
    if (bytes.length === 0) return JSON.parse(json) as unknown;
    const arrivals: Promise<void>[] = [];
    const holder = JSON.parse(`{"value":${json}}`, function (this: Record<string, unknown>, name, part) {
      if (bytes.includes(part?.$bytes))
        arrivals.push(
          fetchBytes(part).then((array) => {
            this[name] = array;
          }),
        );
      return part;
    });
    await Promise.all(arrivals);
    return holder.value as unknown;
  };

  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();

  let lastPush: Promise<void> = Promise.resolve();
  /** Waits for the pushes before it, which may have more to fetch. */
  const receivePush = async (channel: string, parcel: Parcel, earlier: Promise<void>) => {
    const payload = await unpack(parcel);
    await earlier.catch(() => {});
    for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
  };

  /** What the other side calls. */
  globals[`${key}in`] = (kind: "answer" | "failure" | "push", name: number | string, parcel: Parcel) => {
    if (kind === "push") {
      lastPush = receivePush(name as string, parcel, lastPush);
      return;
    }
    const call = waiting.get(name as number);
    waiting.delete(name as number);
    const fail = (message: unknown) => {
      const error = new Error(message as string);
      // It tells the way through here, and nothing of where it failed.
      error.stack = `${error}`;
      call?.reject(error);
    };
    unpack(parcel).then(kind === "answer" ? call?.resolve : fail, call?.reject);
  };
  const hello: PageMessage = ["hello", isFrame ? "frame" : "document"];
  postText(JSON.stringify(hello));

  const transport: PageTransport = {
    arguments: pageArguments,
    request: (channel, payload) =>
      new Promise((resolve, reject) => {
        const id = nextNumber++;
        waiting.set(id, { resolve, reject });
        send("request", id, channel, payload);
      }),
    notice: (channel, payload) => send("notice", channel, payload),
    subscribe: (channel, listener) => {
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(listener));
      return () => set.delete(listener);
    },
  };
  if (isFrame) globals.shellTransport = transport;
  else bridge?.(transport);
};
