import { fileURLToPath } from "node:url";
import { defineConfig } from "vite";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The main process, and what it draws of a page: a file each for plain Node, with all packages inside. */
export default defineConfig({
  build: {
    ssr: true,
    rolldownOptions: {
      // On a slow computer it would tell users which of its parts took longest.
      checks: { bundlerTimings: false },
      input: [here("main/main.ts"), here("renderer/app/start-page.tsx")],
    },
    outDir: here("dist/main"),
    // tools/build.mjs takes old files away.
    emptyOutDir: false,
    target: "node20",
    minify: false,
  },
  ssr: { noExternal: true },
  define: { "process.env.NODE_ENV": '"production"' },
});
