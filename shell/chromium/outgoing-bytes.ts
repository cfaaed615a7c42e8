/*
 * Holds each array under a random name from `add` until the piece that reaches its end is answered
 * or `drop` forgets it.
 */
import { randomBytes } from "node:crypto";
import type { PageResponse } from "../api.ts";
import type { Answerer } from "./origin.ts";
import type { HeldBytes } from "./page/connect.ts";

const PIECE = 1 << 19;

/** Byte arrays on their way to a page, which fetches them piece by piece under a secret name. */
export class OutgoingBytes {
  readonly #arrays = new Map<string, Uint8Array>();

  add(bytes: Uint8Array): HeldBytes {
    const name = randomBytes(16).toString("hex");
    // An empty array is not kept: the page asks for nothing when the length is 0.
    if (bytes.length > 0) this.#arrays.set(name, bytes);
    return { $bytes: name, length: bytes.length };
  }

  drop(name: string): void {
    this.#arrays.delete(name);
  }

  readonly answer: Answerer = (path) => {
    const [, name, start] = /^\/__shell\/bytes\/(\w+)\/(\d+)$/.exec(path) ?? [];
    if (!name) return null;
    const bytes = this.#arrays.get(name);
    const end = Number(start) + PIECE;
    // 1,000,000 bytes go as pieces from 0 and 524,288; the second reaches the end and removes the
    // array.
    if (bytes && end >= bytes.length) this.#arrays.delete(name);
    return Promise.resolve<PageResponse>({
      status: bytes ? 200 : 404,
      type: "application/octet-stream",
      body: bytes?.subarray(Number(start), end) ?? "",
    });
  };
}
