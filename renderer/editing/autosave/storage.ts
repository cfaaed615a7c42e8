import { type AutosaveEntry, getIpcClient } from "@quavrelle/bridge";
import { documentKeyForPath, newDocumentKey } from "../document-key.ts";

/** The last request for each key: a key's requests run one after another, whatever becomes of them. */
const lastRequests = new Map<string, Promise<unknown>>();

function inOrder<Result>(key: string, request: () => Promise<Result>): Promise<Result> {
  const result = (lastRequests.get(key) ?? Promise.resolve()).then(request);
  const settled = result
    .catch(() => {})
    .then(() => {
      if (lastRequests.get(key) === settled) lastRequests.delete(key);
    });
  lastRequests.set(key, settled);
  return result;
}

export const writeAutosave = (key: string, json: string): Promise<void> =>
  inOrder(key, async () => {
    await keepRecoveryAside(key);
    await getIpcClient().autosave.write({ key, json });
  });

export const clearAutosave = (key: string): Promise<void> =>
  inOrder(key, async () => {
    await keepRecoveryAside(key);
    await getIpcClient().autosave.clear(key);
  });

/** How long anybody waits for the disk before the window goes. */
const PATIENCE_MS = 2000;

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

export interface Recovery {
  key: string;
  readonly savedAt: string;
}

/** The autosaves of earlier runs that the user has neither restored nor discarded. */
let recoveries: readonly Recovery[] = [];
let listing: Promise<unknown> = Promise.resolve();

/**
 * Lists the unsaved work that a crash left behind. Until it is restored or discarded it is safe: a document
 * with the same key (the same file, opened again) doesn't write over it.
 */
export function listRecoveries(): Promise<readonly AutosaveEntry[]> {
  const entries = getIpcClient().autosave.list();
  listing = entries.then(
    (listed) => {
      recoveries = listed.map((entry) => ({ ...entry }));
    },
    () => {},
  );
  return entries;
}

/** Moves a recovery to a key of its own before anything happens under its key. */
async function keepRecoveryAside(key: string): Promise<void> {
  await listing;
  const recovery = recoveries.find((entry) => entry.key === key);
  if (!recovery) return;
  const { autosave } = getIpcClient();
  const json = await autosave.read(key);
  const ownKey = newDocumentKey();
  if (json !== null) await autosave.write({ key: ownKey, json });
  recovery.key = ownKey;
}

/** What still waits of the recoveries that `listRecoveries` found. */
export const recoveriesNewestFirst = (): readonly Recovery[] =>
  [...recoveries].sort((a, b) => (a.savedAt < b.savedAt ? 1 : -1));

/** What a crash left behind of the changes to this file, if anything. */
export async function recoveryOfFile(path: string): Promise<Recovery | undefined> {
  await listing;
  return recoveries.find(({ key }) => key === documentKeyForPath(path));
}

/** Reads a recovery. Its key is told with it: it may be moved to another while this waits for its turn. */
export async function readRecovery(
  recovery: Recovery,
): Promise<{ readonly key: string; readonly json: string }> {
  const json = await inOrder(recovery.key, () => getIpcClient().autosave.read(recovery.key));
  if (json === null) throw new Error("autosave file not found");
  return { key: recovery.key, json };
}

/** The open document takes the recovery over: from now on it writes and clears it like any autosave. */
export function adoptRecovery(key: string): void {
  recoveries = recoveries.filter((entry) => entry.key !== key);
}

/** Removes all recoveries, one after the other; those that can't be removed are logged. */
export async function discardRecoveries(): Promise<void> {
  const discarded = recoveries;
  recoveries = [];
  for (const { key } of discarded) {
    try {
      await clearAutosave(key);
    } catch (error) {
      console.error("[autosave] failed to clear entry:", error);
    }
  }
}
