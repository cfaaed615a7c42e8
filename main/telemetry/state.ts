import { randomUUID } from "node:crypto";
import { writeInTurn } from "../files/atomic-write.ts";
import { isRecord, parseJson, readTextOrNull, toJson } from "../files/read-json.ts";

interface TelemetryState {
  /** A random number for this installation; the user can have it changed. */
  installId: string;
  noticeDismissed: boolean;
}

const isUuid = (value: unknown): value is string =>
  typeof value === "string" && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(value);

export const writeTelemetryState = (file: string, state: TelemetryState): Promise<void> =>
  writeInTurn(file, toJson(state));

/** The stored state; where there is none, a fresh one is written and this run counts as the first launch. */
export const loadTelemetryState = async (
  file: string,
): Promise<{ state: TelemetryState; firstLaunch: boolean }> => {
  const stored = parseJson(await readTextOrNull(file).catch(() => null));
  if (isRecord(stored) && isUuid(stored.installId)) {
    const state = { installId: stored.installId, noticeDismissed: stored.noticeDismissed === true };
    return { state, firstLaunch: false };
  }
  const state = { installId: randomUUID(), noticeDismissed: false };
  await writeTelemetryState(file, state);
  return { state, firstLaunch: true };
};
