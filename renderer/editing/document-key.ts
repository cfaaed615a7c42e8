/*
 * Under which key a document's autosave is kept.
 */

/**
 * The key under which a file's autosave is kept, the same for the same path in every run: 64-bit FNV-1a over
 * the path's 16-bit units. The arithmetic is exact, since doubles would lose the low bits.
 */
export function documentKeyForPath(path: string): string {
  let hash = FNV_OFFSET;
  for (let index = 0; index < path.length; index++) {
    hash = BigInt.asUintN(64, (hash ^ BigInt(path.charCodeAt(index))) * FNV_PRIME);
  }
  return `p${hash.toString(16).padStart(16, "0")}`;
}

const FNV_OFFSET = 0xcbf29ce484222325n;

const FNV_PRIME = 0x100000001b3n;

/** A key for a document without a file. */
export function newDocumentKey(): string {
  return `u${crypto.randomUUID()}`;
}
