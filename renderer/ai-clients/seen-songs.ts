import type { SongModel } from "@quavrelle/model";
import { scoreStore } from "../editing/index.ts";

/*
 * What each client knows of the user's songs. Who has read one song writes into no other unseen, and an old copy of a song
 * never takes the place of what was written since. Clients that don't read are free to write.
 */

interface SeenSong {
  /** The document that the client has read of last. */
  readonly documentInstance: number;
  /** The whole song as the client has it; null when it has changed since, undefined when it was never read whole. */
  readonly whole: SongModel | null | undefined;
}

/** By client, the last used one last. */
const seen = new Map<string, SeenSong>();

/** As many as the server keeps sessions. */
const MAX_CLIENTS = 32;

function remember(client: string, song: SeenSong): void {
  seen.delete(client);
  seen.set(client, song);
  for (const other of seen.keys()) if (seen.size > MAX_CLIENTS) seen.delete(other);
}

/** The client has read of the open song, or all of it. */
export function noteReading(client: string, isWhole: boolean): void {
  const { documentInstance, model } = scoreStore.getState();
  remember(client, { documentInstance, whole: isWhole ? model : seen.get(client)?.whole });
}

/** Changes the open song for the client, who knows it afterwards as well as before. */
export function changeFor<Result>(client: string, change: () => Result): Result {
  const before = scoreStore.getState().model;
  const result = change();
  const known = seen.get(client);
  if (known) {
    const { documentInstance, model } = scoreStore.getState();
    const whole = known.whole && (known.whole === before ? model : null);
    remember(client, { documentInstance, whole });
  }
  return result;
}

/** Whether the client has read another song last than the open one. */
export const isElsewhere = (client: string): boolean =>
  (seen.get(client)?.documentInstance ?? now()) !== now();

const now = () => scoreStore.getState().documentInstance;

/** Whether others have changed the song since the client read it whole. */
export function hasOldCopy(client: string): boolean {
  const whole = seen.get(client)?.whole;
  return whole !== undefined && whole !== scoreStore.getState().model;
}
