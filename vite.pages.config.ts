import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The pages of the program: the document window and the print window. */
export default defineConfig({
  root: here("renderer"),
  plugins: [react()],
  worker: { format: "es" },
  build: {
    outDir: here("dist/pages"),
    // tools/build.mjs takes old files away.
    emptyOutDir: false,
    // The pages' security policy lets no data: address be fetched.
    assetsInlineLimit: 0,
    target: "chrome120",
    modulePreload: { polyfill: false },
    // In kB. The pages come from the disk, not over a network.
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      // On a slow computer it would tell users which of its parts took longest.
      checks: { bundlerTimings: false },
      // The window's program is loaded by its page's first script, and is an entry so that it is cut as one.
      input: ["index.html", "print.html", "app/main.tsx"].map((file) => here(`renderer/${file}`)),
      output: {
        // The browser compiles files side by side, each on a core of its own: the start waits for the largest. A module
        // belongs to the first group that it fits.
        codeSplitting: {
          groups: [
            { name: "load", test: /vite\/preload-helper/ },
            { name: "begin", test: /\/renderer\/app\/(begin|early-input)/ },
            { name: "react", test: /node_modules\/(react|react-dom|scheduler)\// },
            { name: "song", test: /\/(bridge|packages\/(i18n|model|sequence))\// },
            { name: "controls", test: /@floating-ui|\/renderer\/(controls|state)\// },
            { name: "window", test: /\/renderer\/(?!print).*\.tsx?$/ },
          ].map((group, index) => ({ ...group, priority: 9 - index, tags: ["$initial"] })),
        },
      },
    },
  },
});
