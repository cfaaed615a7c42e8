import { setTimeout as sleep } from "node:timers/promises";

const PATIENCE_MS = 500;

const hasFileCalls = () => process.getActiveResourcesInfo().some((name) => name.startsWith("FSReq"));

/**
 * Ends this process, whatever still waits. Node itself first joins its file threads, and one that asks a drive which
 * has gone would keep the process for ever: unseen, and in the way of the next start.
 */
export const endProcess = async (code: number): Promise<never> => {
  for (const end = Date.now() + PATIENCE_MS; hasFileCalls() && Date.now() < end; ) await sleep(20);
  if (!hasFileCalls()) process.exit(code);
  process.emit("exit", code);
  process.kill(process.pid, "SIGKILL");
  return new Promise<never>(() => {});
};
