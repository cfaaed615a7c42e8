/** Raw deflate, as it stands in zip archives: no zlib or gzip header around it. */
export const deflateRaw = (bytes: Uint8Array): Promise<Uint8Array> =>
  readThrough(new CompressionStream("deflate-raw"), bytes, Number.POSITIVE_INFINITY);

/**
 * The bytes that were deflated. Stops reading as soon as there are more than `limit` of them, so the result
 * is then longer than the limit, but never much: a few bytes can inflate to gigabytes.
 */
export const inflateRaw = (bytes: Uint8Array, limit: number): Promise<Uint8Array> =>
  readThrough(new DecompressionStream("deflate-raw"), bytes, limit);

async function readThrough(
  transform: CompressionStream | DecompressionStream,
  bytes: Uint8Array,
  limit: number,
): Promise<Uint8Array> {
  const reader = new Blob([bytes as Uint8Array<ArrayBuffer>]).stream().pipeThrough(transform).getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  while (length <= limit) {
    const { done, value } = await reader.read();
    if (done) return joinBytes(chunks);
    chunks.push(value);
    length += value.length;
  }
  await reader.cancel();
  return joinBytes(chunks);
}

export function joinBytes(chunks: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(chunks.reduce((length, chunk) => length + chunk.length, 0));
  let at = 0;
  for (const chunk of chunks) {
    joined.set(chunk, at);
    at += chunk.length;
  }
  return joined;
}
