import type { IncomingMessage } from "node:http";

const bodyLimit = 8 * 1024 * 1024;
const drainLimit = 4 * bodyLimit;

type Body =
  | { ok: true; value: unknown }
  /** Drained: it was read to its end all the same, so the connection can serve further requests. */
  | { ok: false; reason: "too-large"; drained: boolean }
  | { ok: false; reason: "invalid" };

/**
 * Reads a request's JSON, up to 8 MiB. Of a longer one nothing is kept, but clients hear the answer only when
 * they may send it to its end: that goes up to 32 MiB. Never rejects.
 */
export const readBody = async (request: IncomingMessage): Promise<Body> => {
  let chunks: Buffer[] = [];
  let length = 0;
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      length += chunk.length;
      if (length > drainLimit) return { ok: false, reason: "too-large", drained: false };
      if (length > bodyLimit) chunks = [];
      else chunks.push(chunk);
    }
    if (length > bodyLimit) return { ok: false, reason: "too-large", drained: true };
    return { ok: true, value: JSON.parse(Buffer.concat(chunks).toString()) };
  } catch {
    return { ok: false, reason: "invalid" };
  }
};
