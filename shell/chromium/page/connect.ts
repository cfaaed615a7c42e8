import type { PageTransport } from "../../api.ts";

/** Which page a transport stands in: the window's own frame, or the document inside it. */
export type PageRole = "frame" | "document";

/**
 * What a page says, as JSON. `bytes` lists the numbers of the byte arrays that went before, each in pieces
 * of the form "12,AbCd…": number and base64.
 */
export type PageMessage =
  ["hello", PageRole] | ["request", number, string, string, number[]] | ["notice", string, string, number[]];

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

  const PIECE = 1 << 20;
  const { fetch, setTimeout } = window;
  const post = (message: PageMessage) => postText(JSON.stringify(message));
  const toBase64 = (bytes: Uint8Array) => (bytes as Uint8Array & { toBase64(): string }).toBase64();
  let nextNumber = 1;

  /** Sends at once, unless large byte arrays have to go before: those leave room for others between their pieces. */
  const send = (payload: unknown, finish: (text: string, bytes: number[]) => PageMessage) => {
    const arrays = new Map<number, Uint8Array>();
    const text =
      JSON.stringify(payload, (_, value) => {
        if (!(value instanceof Uint8Array)) return value;
        const number = nextNumber++;
        arrays.set(number, value.length > PIECE ? value.slice() : value);
        return { $bytes: number };
      }) ?? "";
    const message = finish(text, [...arrays.keys()]);
    const pieces = [...arrays].flatMap(([number, bytes]) =>
      Array.from(
        { length: Math.ceil(bytes.length / PIECE) },
        (_, i) => () => postText(`${number},${toBase64(bytes.subarray(i * PIECE, (i + 1) * PIECE))}`),
      ),
    );
    const next = () => {
      pieces.shift()?.();
      if (pieces.length > 0) setTimeout(next);
      else post(message);
    };
    next();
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
    const fail = (message: unknown) => call?.reject(new Error(message as string));
    unpack(parcel).then(kind === "answer" ? call?.resolve : fail, call?.reject);
  };
  post(["hello", isFrame ? "frame" : "document"]);

  const transport: PageTransport = {
    arguments: pageArguments,
    request: (channel, payload) =>
      new Promise((resolve, reject) => {
        const id = nextNumber++;
        waiting.set(id, { resolve, reject });
        send(payload, (text, bytes) => ["request", id, channel, text, bytes]);
      }),
    notice: (channel, payload) => send(payload, (text, bytes) => ["notice", channel, text, bytes]),
    subscribe: (channel, listener) => {
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(listener));
      return () => set.delete(listener);
    },
  };
  if (isFrame) globals.shellTransport = transport;
  else bridge?.(transport);
};
