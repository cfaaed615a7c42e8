import { isAbsolute, relative, sep } from "node:path";

/** Whether the path is the folder itself or lies in it. */
export const isInside = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
};
