import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.d.ts";
import type { Off } from "../api.ts";
import { Emitter } from "./emitter.ts";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

interface Message {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
  sessionId?: string;
}

/** One conversation with the browser: with itself, or with one of its pages. */
export interface Session {
  /** Rejects when the browser refuses, and when the page or the browser ends before it has answered. */
  send<C extends keyof Commands>(
    method: C,
    parameters?: Commands[C]["paramsType"][0],
  ): Promise<Commands[C]["returnType"]>;
  on<E extends keyof Events>(event: E, listener: (parameters: Events[E][0]) => void): Off;
}

export interface Connection {
  readonly browser: Session;
  /** The conversation with a page that `Target.attachToTarget` has opened. */
  page(sessionId: string): Session;
}

/** Over a longer one the browser would end the conversation, with all its pages. */
const LONGEST_MESSAGE = 100_000_000;

/** Speaks the browser's control protocol over the two ends of its pipe: JSON texts that end with a zero byte. */
export const connect = (output: Writable, input: Readable): Connection => {
  const waiting = new Map<
    number,
    { session: string; method: string; resolve: (result: never) => void; reject: (error: Error) => void }
  >();
  /** By session and event. */
  const events = new Emitter<Record<string, (parameters: never) => void>>();
  let nextId = 1;
  let ended = false;

  const failAll = (reason: string, session?: string) => {
    for (const [id, call] of waiting) {
      if (session !== undefined && call.session !== session) continue;
      waiting.delete(id);
      call.reject(new Error(`${call.method}: ${reason}`));
    }
  };

  const receive = ({ id, result, error, method, params, sessionId = "" }: Message) => {
    if (id !== undefined) {
      const call = waiting.get(id);
      waiting.delete(id);
      if (error) call?.reject(new Error(`${call.method}: ${error.message}`));
      else call?.resolve(result as never);
      return;
    }
    if (method === "Target.detachedFromTarget")
      failAll("the page has ended", (params as { sessionId: string }).sessionId);
    events.emit(`${sessionId} ${method}`, params as never);
  };

  let pieces: Buffer[] = [];
  input.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      pieces.push(chunk.subarray(start, end));
      const text = Buffer.concat(pieces).toString();
      pieces = [];
      start = end + 1;
      receive(JSON.parse(text));
    }
    if (start < chunk.length) pieces.push(chunk.subarray(start));
  });
  const end = () => {
    ended = true;
    failAll("the browser has ended");
  };
  input.on("close", end);
  input.on("error", end);
  output.on("error", end);

  const page = (sessionId: string): Session => ({
    send: (method, parameters) =>
      new Promise((resolve, reject) => {
        if (ended) return reject(new Error(`${method}: the browser has ended`));
        const id = nextId++;
        const message = { id, method, params: parameters, ...(sessionId && { sessionId }) };
        const bytes = Buffer.from(`${JSON.stringify(message)}\0`);
        if (bytes.length > LONGEST_MESSAGE) return reject(new Error(`${method}: too much at once`));
        waiting.set(id, { session: sessionId, method, resolve, reject });
        output.write(bytes);
      }),
    on: (event, listener) => events.on(`${sessionId} ${event}`, listener),
  });

  return { browser: page(""), page };
};
