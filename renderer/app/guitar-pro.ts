import type { GuitarPro } from "../editing/index.ts";
import { guitarProWriter } from "./stand-ins.tsx";

/** The reader and writer of Guitar Pro files. They come with the first such file, not with the window. */
export const loadGuitarPro = async (): Promise<GuitarPro> => ({
  ...(await import("@quavrelle/gp")),
  ...guitarProWriter,
});
