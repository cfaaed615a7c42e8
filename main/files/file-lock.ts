import { resolve } from "node:path";

const tails = new Map<string, Promise<unknown>>();

/**
 * Runs the task after every earlier one on the same path has settled, and gives its result or failure.
 * Everything that writes a file goes through here, so that the last one asked is the last one done.
 */
export const withFileLock = <T>(path: string, task: () => Promise<T>): Promise<T> => {
  const key = resolve(path);
  const run = (tails.get(key) ?? Promise.resolve()).then(task);
  const tail = run
    .catch(() => {})
    .then(() => {
      if (tails.get(key) === tail) tails.delete(key);
    });
  tails.set(key, tail);
  return run;
};

/** Resolves when nothing is being written any more. */
export const filesSettled = async (): Promise<void> => {
  while (tails.size) await Promise.all(tails.values());
};
