/** The reader and writer of Guitar Pro files. They come with the first such file, not with the window. */
export async function loadGuitarPro() {
  const [gp, loss] = await Promise.all([import("@quavrelle/gp"), import("../../export-loss/index.ts")]);
  return { ...gp, ...loss };
}
