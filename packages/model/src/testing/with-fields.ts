import type { SongModel } from "../records/song.ts";

type Node = Record<string | number, unknown>;

/**
 * The song with other values at some paths, whatever the types say: `{ "tracks[0].bars": 5 }`. Undefined
 * removes a field. For checks of what files and careless callers may bring.
 */
export function withFields(song: SongModel, fields: Readonly<Record<string, unknown>>): SongModel {
  const copy = structuredClone(song);
  for (const [path, value] of Object.entries(fields)) {
    const keys = path.split(/[.[\]]+/).filter(Boolean);
    const last = keys.pop()!;
    const parent = keys.reduce((node, key) => node[key] as Node, copy as unknown as Node);
    if (value === undefined) delete parent[last];
    else parent[last] = value;
  }
  return copy;
}
