import { readFile } from "node:fs/promises";

/** The file's text, or null when there is no such file. Other errors reach the caller. */
export const readTextOrNull = (file: string): Promise<string | null> =>
  readFile(file, "utf8").catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });

/** The value that the text holds, or undefined when it is no JSON. */
export const parseJson = (text: string | null): unknown => {
  try {
    return text === null ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
};

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** JSON as the stores keep it. */
export const toJson = (value: unknown): string => JSON.stringify(value, null, 2);
