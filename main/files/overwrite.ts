import { randomUUID } from "node:crypto";
import { copyFile, mkdir, open, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";

/** The name, without the UUID after it, under which a file's content waits while the file itself is written. */
export const KEPT_PREFIX = "kept-";

/**
 * The last resort where no temporary file can take the target's place: writes the file itself. Its old content
 * waits in the folder `keepIn` meanwhile and comes back when the write fails. Where even that fails, or the program is
 * killed, it stays there for the next start.
 */
export const overwrite = async (
  target: string,
  data: string | Uint8Array,
  exists: boolean,
  keepIn: string | null,
): Promise<void> => {
  // First of all, so that a file which can't be written is left alone.
  const file = await open(target, exists ? "r+" : "w");
  const folder = keepIn ?? tmpdir();
  const kept = join(folder, `${KEPT_PREFIX}${randomUUID()}${extname(target)}`);
  try {
    if (exists) {
      await mkdir(folder, { recursive: true });
      await copyFile(target, kept);
    }
  } catch (error) {
    await rm(kept, { force: true });
    await file.close();
    throw error;
  }
  try {
    await file.truncate();
    await file.writeFile(data);
    await file.sync();
  } catch (error) {
    if (exists) await copyFile(kept, target);
    else await rm(target, { force: true });
    await rm(kept, { force: true });
    throw error;
  } finally {
    await file.close();
  }
  await rm(kept, { force: true });
};
