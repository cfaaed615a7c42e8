import { setTimeout as sleep } from "node:timers/promises";
import type { Session } from "./cdp.ts";
import type { OutgoingBytes } from "./outgoing-bytes.ts";
import type { HeldBytes, PageMessage, Parcel } from "./page/connect.ts";

/** Longer texts are fetched by the page. That is faster, and a message to the browser may hold about 100 MB only. */
const LONGEST_TEXT = 1 << 20;

export interface PageHandlers {
  request(channel: string, payload: unknown): unknown;
  notice(channel: string, payload: unknown): void;
}

/** The shell's end of one loaded page's transport. It dies with the page; what is sent afterwards is lost. */
export class PageEnd {
  readonly #incoming = new Map<number, Buffer<ArrayBuffer>>();
  /** The names of the byte arrays that are held for the page. */
  readonly #held = new Set<string>();
  readonly #receiver: Promise<string>;
  readonly #session: Session;
  readonly #context: number;
  readonly #outgoing: OutgoingBytes;
  readonly #handlers: PageHandlers;

  constructor(
    session: Session,
    context: number,
    key: string,
    outgoing: OutgoingBytes,
    handlers: PageHandlers,
  ) {
    this.#session = session;
    this.#context = context;
    this.#outgoing = outgoing;
    this.#handlers = handlers;
    this.#receiver = session
      .send("Runtime.evaluate", {
        contextId: context,
        expression: `(() => { const receive = globalThis.${key}in; delete globalThis.${key}in; return receive; })()`,
      })
      .then(({ result }) => result.objectId!);
    this.#receiver.catch(() => {});
  }

  push(channel: string, payload: unknown): void {
    this.#call("push", channel, this.#pack(payload));
  }

  /** Takes what the page has posted: a message, a piece of something long, or the number of a long message. */
  receive(text: string): void {
    const comma = text.indexOf(",");
    if (text.startsWith("[")) this.#hear(text);
    else if (comma < 0) this.#hear(new TextDecoder().decode(this.#take(Number(text))));
    else {
      const [number, length, at] = text.slice(0, comma).split("/").map(Number) as [number, number, number];
      const whole = this.#incoming.get(number) ?? Buffer.alloc(length);
      this.#incoming.set(number, whole);
      whole.write(text.slice(comma + 1), at, "base64");
    }
  }

  /**
   * Lets the page say its last words, which the browser cuts off when it closes a window. They have been
   * received when this resolves; a page that hangs gets no more than `patience` milliseconds.
   */
  async sayGoodbye(patience: number): Promise<void> {
    const said = this.#session.send("Runtime.evaluate", {
      contextId: this.#context,
      expression: 'dispatchEvent(new PageTransitionEvent("pagehide"))',
    });
    await Promise.race([said.catch(() => {}), sleep(patience, undefined, { ref: false })]);
  }

  /** Forgets what the page will never fetch. */
  end(): void {
    for (const name of this.#held) this.#outgoing.drop(name);
  }

  #hear(text: string): void {
    const message = this.#unpack(text);
    if (message[0] === "notice") this.#handlers.notice(message[1], message[2]);
    if (message[0] === "request") this.#answer(message[1], message[2], message[3]);
  }

  #unpack(text: string): PageMessage {
    const message = JSON.parse(text) as PageMessage;
    const bytes = message.at(-1) as number[];
    if (bytes.length === 0) return message;
    return JSON.parse(text, (_, value) => (bytes.includes(value?.$bytes) ? this.#take(value.$bytes) : value));
  }

  /** What has arrived in pieces under this number. */
  #take(number: number): Uint8Array {
    const whole = this.#incoming.get(number);
    this.#incoming.delete(number);
    return new Uint8Array(whole?.buffer ?? []);
  }

  async #answer(id: number, channel: string, payload: unknown): Promise<void> {
    try {
      const result = await this.#handlers.request(channel, payload);
      this.#call("answer", id, this.#pack(result));
    } catch (error) {
      this.#call("failure", id, this.#pack(error instanceof Error ? error.message : String(error)));
    }
  }

  async #call(kind: "answer" | "failure" | "push", name: number | string, parcel: Parcel): Promise<void> {
    try {
      await this.#session.send("Runtime.callFunctionOn", {
        objectId: await this.#receiver,
        functionDeclaration: "function (...parts) { this(...parts); }",
        arguments: [{ value: kind }, { value: name }, { value: parcel }],
      });
    } catch {
      // The page has gone.
    }
  }

  #pack(payload: unknown): Parcel {
    const bytes: string[] = [];
    const lift = (value: unknown): unknown => {
      if (value instanceof Uint8Array) {
        const held = this.#hold(value);
        bytes.push(held.$bytes);
        return held;
      }
      if (Array.isArray(value)) return value.map(lift);
      if (value === null || typeof value !== "object") return value;
      return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, lift(part)]));
    };
    const text = JSON.stringify(lift(payload)) ?? "";
    return { text: text.length > LONGEST_TEXT ? this.#hold(Buffer.from(text)) : text, bytes };
  }

  #hold(bytes: Uint8Array): HeldBytes {
    const held = this.#outgoing.add(bytes);
    this.#held.add(held.$bytes);
    return held;
  }
}
