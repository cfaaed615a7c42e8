import { constants } from "node:fs";
import { open } from "node:fs/promises";
import { basename } from "node:path";
import { mainTexts } from "../locale.ts";

const MB = 1024 * 1024;

/** The longest text that a page can hold: no song was ever saved that is larger, and all others open again. */
const LARGEST_SONG = 512 * MB;

/** Reads a file of the user's whole. Rejects for what is no file at all, such as a device, and for one that no song is as large as. */
export const readDocument = async (path: string): Promise<Uint8Array> => {
  const refuse = (text: string) => {
    const size = String(LARGEST_SONG / MB);
    throw new Error(text.replace("{name}", () => basename(path)).replace("{size}", size));
  };
  // Opening a named pipe would otherwise wait for somebody to write into it.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const status = await file.stat();
    if (!status.isFile()) refuse(mainTexts().notAFile);
    if (status.size > LARGEST_SONG) refuse(mainTexts().tooLarge);
    return new Uint8Array(await file.readFile());
  } finally {
    await file.close();
  }
};
