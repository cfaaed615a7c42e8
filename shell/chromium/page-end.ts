import { setTimeout as sleep } from "node:timers/promises";
import type { Session } from "./cdp.ts";
import type { OutgoingBytes } from "./outgoing-bytes.ts";
import type { PageMessage } from "./page/connect.ts";

const GOODBYE_MS = 1000;

export interface PageHandlers {
  request(channel: string, payload: unknown): unknown;
  notice(channel: string, payload: unknown): void;
}

/** The shell's end of one loaded page's transport. It dies with the page; what is sent afterwards is lost. */
export class PageEnd {
  readonly #incoming = new Map<number, Buffer[]>();
  readonly #tokens = new Set<string>();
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

  /** Takes what the page has posted: a piece of a byte array, or a message. */
  receive(text: string): void {
    if (!text.startsWith("[")) {
      const comma = text.indexOf(",");
      const number = Number(text.slice(0, comma));
      const pieces = this.#incoming.get(number) ?? [];
      this.#incoming.set(number, pieces);
      pieces.push(Buffer.from(text.slice(comma + 1), "base64"));
      return;
    }
    const message = JSON.parse(text) as PageMessage;
    switch (message[0]) {
      case "notice": {
        const [, channel, text, bytes] = message;
        this.#handlers.notice(channel, this.#unpack(text, bytes));
        break;
      }
      case "request": {
        const [, id, channel, text, bytes] = message;
        this.#answer(id, channel, this.#unpack(text, bytes));
        break;
      }
    }
  }

  /**
   * Lets the page say its last words, which the browser cuts off when it closes a window. They have been
   * received when this resolves; a page that hangs gets no more than a moment.
   */
  async sayGoodbye(): Promise<void> {
    const said = this.#session.send("Runtime.evaluate", {
      contextId: this.#context,
      expression: 'dispatchEvent(new PageTransitionEvent("pagehide"))',
    });
    await Promise.race([said.catch(() => {}), sleep(GOODBYE_MS, undefined, { ref: false })]);
  }

  /** Forgets what the page will never fetch. */
  end(): void {
    for (const token of this.#tokens) this.#outgoing.drop(token);
  }

  async #answer(id: number, channel: string, payload: unknown): Promise<void> {
    try {
      const result = await this.#handlers.request(channel, payload);
      this.#call("answer", id, this.#pack(result));
    } catch (error) {
      this.#call("failure", id, error instanceof Error ? error.message : String(error));
    }
  }

  async #call(kind: "answer" | "failure" | "push", name: number | string, text: string): Promise<void> {
    try {
      await this.#session.send("Runtime.callFunctionOn", {
        objectId: await this.#receiver,
        functionDeclaration: "function (...parts) { this(...parts); }",
        arguments: [{ value: kind }, { value: name }, { value: text }],
      });
    } catch {
      // The page has gone.
    }
  }

  #pack(payload: unknown): string {
    const lift = (value: unknown): unknown => {
      if (value instanceof Uint8Array) {
        const placeholder = this.#outgoing.add(value);
        this.#tokens.add(placeholder.$bytes);
        return placeholder;
      }
      if (Array.isArray(value)) return value.map(lift);
      if (value === null || typeof value !== "object") return value;
      return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, lift(part)]));
    };
    return JSON.stringify(lift(payload)) ?? "";
  }

  #unpack(text: string, bytes: readonly number[]): unknown {
    if (text === "") return undefined;
    if (bytes.length === 0) return JSON.parse(text);
    return JSON.parse(text, (_, value) => {
      if (!bytes.includes(value?.$bytes)) return value;
      const pieces = this.#incoming.get(value.$bytes) ?? [];
      this.#incoming.delete(value.$bytes);
      return new Uint8Array(Buffer.concat(pieces));
    });
  }
}
