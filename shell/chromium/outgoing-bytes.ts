import { randomBytes } from "node:crypto";
import type { PageResponse } from "../api.ts";
import type { Answerer } from "./origin.ts";

const PIECE = 4 << 20;

/** Byte arrays on their way to a page, which fetches them piece by piece under a secret name. */
export class OutgoingBytes {
  readonly #arrays = new Map<string, Uint8Array>();

  add(bytes: Uint8Array): { $bytes: string; length: number } {
    const token = randomBytes(16).toString("hex");
    if (bytes.length > 0) this.#arrays.set(token, bytes);
    return { $bytes: token, length: bytes.length };
  }

  drop(token: string): void {
    this.#arrays.delete(token);
  }

  readonly answer: Answerer = (path) => {
    const [, token, start] = /^\/__shell\/bytes\/(\w+)\/(\d+)$/.exec(path) ?? [];
    if (!token) return null;
    const bytes = this.#arrays.get(token);
    const end = Number(start) + PIECE;
    if (bytes && end >= bytes.length) this.#arrays.delete(token);
    return Promise.resolve<PageResponse>({
      status: bytes ? 200 : 404,
      type: "application/octet-stream",
      body: bytes?.subarray(Number(start), end) ?? "",
    });
  };
}
