import { access } from "node:fs/promises";

/** Whether there is a file or folder of that name now. */
export const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
