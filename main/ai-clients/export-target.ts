import { dirname, isAbsolute, resolve } from "node:path";
import { followLinks } from "../files/places.ts";
import { exists } from "../files/read.ts";
import { McpToolFailure } from "./errors.ts";

/**
 * The arguments of an export as the user is to see them, and as they then hold: the file that the client's path really
 * leads to, and whether there is one to replace. Rejects when there is one that must not be replaced, or no folder for it:
 * a mistyped one is not made. Other calls, and paths that are none on this computer, stay as they are: the window judges
 * them.
 */
export const settleExport = async (args: Record<string, unknown>): Promise<Record<string, unknown>> => {
  if (typeof args.path !== "string" || !isAbsolute(args.path)) return args;
  const path = await fileAt(resolve(args.path));
  const isThere = await exists(path);
  if (isThere && args.overwrite !== true)
    throw refusal(
      "file-exists",
      path,
      `File already exists: ${path} (pass overwrite: true to replace an existing file)`,
    );
  return { ...args, path, overwrite: isThere };
};

/** Behind all links; the file itself need not be there yet. */
const fileAt = async (path: string): Promise<string> => {
  const place = await followLinks(path).catch((error) => {
    throw refusal("link-refused", path, error.message);
  });
  if (!(await exists(dirname(place))))
    throw refusal("no-folder", path, `the folder ${dirname(path)} does not exist or cannot be opened`);
  return place;
};

const refusal = (code: string, path: string, reason: string) =>
  new McpToolFailure({ code, message: `could not write ${path}: ${reason}` });
