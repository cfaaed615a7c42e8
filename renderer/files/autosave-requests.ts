/*
 * Requests to the disk for autosaves: those for one key run one after another, so that the last one asked is the last one
 * done.
 */

/** By their keys, while they run. */
const lastRequests = new Map<string, Promise<unknown>>();

/** Runs the request once the key's earlier ones are over, whatever became of them. */
export function inOrder<Result>(key: string, request: () => Promise<Result>): Promise<Result> {
  const result = (lastRequests.get(key) ?? Promise.resolve()).then(request);
  const settled = result
    .catch(() => {})
    .then(() => {
      if (lastRequests.get(key) === settled) lastRequests.delete(key);
    });
  lastRequests.set(key, settled);
  return result;
}

/** Settles when all autosave requests are done, at the latest after two seconds. Never fails. */
export async function autosaveSettled(): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  const patience = new Promise<void>((resolve) => {
    timer = setTimeout(() => {
      isOver = true;
      resolve();
    }, PATIENCE_MS);
  });
  while (lastRequests.size > 0 && !isOver) await Promise.race([Promise.all(lastRequests.values()), patience]);
  clearTimeout(timer);
}

/** How long anybody waits for the disk before the window goes. */
const PATIENCE_MS = 2000;
