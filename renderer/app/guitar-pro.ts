import type { GuitarPro } from "../editing/index.ts";

/** The reader and writer of Guitar Pro files. They come with the first such file, not with the window. */
export const loadGuitarPro = async (): Promise<GuitarPro> => {
  const [gp, loss] = await Promise.all([import("@quavrelle/gp"), import("../export-loss/index.ts")]);
  return { ...gp, ...loss };
};
