import { join } from "node:path";

/**
 * A place in Windows' own folder. Its programs are named so in full: by the bare name, one that lies beside a song would
 * be found first.
 */
export const inWindows = (...way: readonly string[]): string =>
  join(process.env.SystemRoot ?? "C:\\Windows", ...way);
