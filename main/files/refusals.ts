import { basename } from "node:path";
import type { DesktopTexts } from "@quavrelle/i18n";
import { mainTexts } from "../locale.ts";

/** What the user reads when the system refuses a file of theirs, by the system's word for it. */
const refusals: Readonly<Record<string, keyof DesktopTexts>> = {
  ENOSPC: "diskFull",
  EDQUOT: "diskFull",
  EACCES: "notAllowed",
  EPERM: "notAllowed",
  EROFS: "notAllowed",
  ENOENT: "notFound",
  ENOTDIR: "notFound",
  EISDIR: "notAFile",
  ELOOP: "foreignLink",
  ENAMETOOLONG: "nameTooLong",
  // What a disk of Windows' kind says to a colon, on any system.
  EINVAL: "unfitName",
  EAGAIN: "inUse",
  EBUSY: "inUse",
  ETXTBSY: "inUse",
  EIO: "noAnswer",
  ENODEV: "noAnswer",
  ENOTCONN: "noAnswer",
  ENXIO: "noAnswer",
  ESTALE: "noAnswer",
  ETIMEDOUT: "noAnswer",
};

/** Does what the user wants with the file at the path. Where the system refuses, it fails with words for the user. */
export const forUser = async <Result>(path: string, task: () => Promise<Result>): Promise<Result> => {
  try {
    return await task();
  } catch (error) {
    const text = refusals[(error as NodeJS.ErrnoException | null)?.code ?? ""];
    if (!text) throw error;
    console.error(`[files] the system refused: ${(error as Error).message}`);
    throw new Error(
      mainTexts()[text].replace("{name}", () => basename(path)),
      { cause: error },
    );
  }
};
