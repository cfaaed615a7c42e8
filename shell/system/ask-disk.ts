import { sep } from "node:path";
import { NO_ANSWER } from "../frame/contract.ts";

const PATIENCE_MS = 1000;

/** What was asked for and has still not been answered. */
const silent = new Set<string>();

/**
 * Asks something of a path that the user can do without: a folder's list, or whether a file is still there. Rejects
 * with `NO_ANSWER` when that takes longer than a second. A drive that has gone may never answer, and whoever waits for
 * it holds one of the few threads that files are saved with: so nobody asks for the same again, or for anything in it,
 * until it is back.
 */
export const askDisk = async <T>(path: string, ask: (path: string) => Promise<T>): Promise<T> => {
  if ([...silent].some((other) => `${path}${sep}`.startsWith(`${other}${sep}`))) throw new Error(NO_ANSWER);
  const answer = ask(path);
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      silent.add(path);
      reject(new Error(NO_ANSWER));
    }, PATIENCE_MS);
    answer.then(resolve, reject).finally(() => {
      clearTimeout(timer);
      silent.delete(path);
    });
  });
};
