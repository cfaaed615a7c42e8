import { fileURLToPath } from "node:url";
import { defineConfig } from "vite";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The main process: one file for plain Node, with the workspace's packages inside. */
export default defineConfig({
  build: {
    ssr: here("main/main.ts"),
    outDir: here("dist/main"),
    emptyOutDir: true,
    target: "node20",
    minify: false,
  },
  ssr: { noExternal: true },
});
