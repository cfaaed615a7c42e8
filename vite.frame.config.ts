import { fileURLToPath } from "node:url";
import { defineConfig } from "vite";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The frame around every document: menu bar and the shell's own dialogs. */
export default defineConfig({
  root: here("shell/frame"),
  base: "/__shell/frame/",
  build: {
    outDir: here("dist/frame"),
    emptyOutDir: true,
    assetsDir: "",
    assetsInlineLimit: 0,
    target: "chrome140",
    modulePreload: { polyfill: false },
  },
});
