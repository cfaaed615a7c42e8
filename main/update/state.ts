import type { LogFacility } from "@quavrelle/shell/api";
import { atomicWriteFile } from "../files/atomic-write.ts";
import { withFileLock } from "../files/file-lock.ts";
import { isRecord, parseJson, readTextOrNull, toJson } from "../files/read-json.ts";

interface UpdateState {
  /** When the last automatic check started, in milliseconds. */
  lastAutoCheckAt: number | null;
  /** The version that the user didn't want when it was offered unasked. */
  skippedVersion: string | null;
}

const day = 86_400_000;

export const parseUpdateState = (value: unknown): UpdateState => {
  const { lastAutoCheckAt, skippedVersion } = isRecord(value) ? value : {};
  return {
    lastAutoCheckAt: Number.isFinite(lastAutoCheckAt) ? (lastAutoCheckAt as number) : null,
    skippedVersion: typeof skippedVersion === "string" ? skippedVersion : null,
  };
};

/** Whatever can't be read counts as never checked and nothing skipped. */
export const readUpdateState = async (file: string): Promise<UpdateState> =>
  parseUpdateState(parseJson(await readTextOrNull(file).catch(() => null)));

/** Changes some fields; a failure is only logged. */
export const writeUpdateState = (
  file: string,
  log: LogFacility,
  fields: Partial<UpdateState>,
): Promise<void> =>
  withFileLock(file, async () => {
    await atomicWriteFile(file, toJson({ ...(await readUpdateState(file)), ...fields }));
  }).catch((error) => log.warn("[update] could not persist the update state", error));

/** Once a day; a stamp in the future means that the clock was set back. */
export const isAutoCheckDue = (last: number | null, now: number): boolean =>
  last === null || last > now || now - last >= day;
