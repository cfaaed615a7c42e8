import react from "@vitejs/plugin-react";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findBrowser } from "./shell/system/find-browser.mjs";

/** What every test of the program's own code may count on. */
const setupFiles = ["./packages/i18n/src/testing.ts"];

/** How long a test may take, and ask again for what takes its time. Only a busy machine needs so much. */
const patience = { testTimeout: 180_000, hookTimeout: 180_000, expect: { poll: { timeout: 20_000 } } };

/**
 * Three kinds of test, told apart by their file names:
 * `x.test.ts` runs in plain Node, `x.page.test.tsx` in the real browser,
 * `x.program.test.ts` drives the built program in its own window.
 */
export default defineConfig({
  test: {
    globalSetup: "./tools/kernel.mjs",
    tags: [
      { name: "long", description: "Takes seconds: `npm test` runs it, `npm run test:unit` doesn't." },
      {
        name: "unix",
        description: "Is about links, permissions or shell scripts, which Windows doesn't have.",
        skip: process.platform === "win32",
      },
    ],
    projects: [
      {
        test: {
          name: "unit",
          // One set of modules for all files: three times as fast.
          isolate: false,
          // What one test replaces for itself, the next one finds as it was.
          unstubEnvs: true,
          unstubGlobals: true,
          setupFiles: ["./tools/as-it-was.mjs", ...setupFiles],
          ...patience,
          include: ["**/*.test.ts"],
          exclude: ["**/node_modules/**", "dist/**", "**/*.page.test.ts", "**/*.program.test.ts"],
        },
      },
      {
        plugins: [react()],
        // Named ahead: what Vite only finds while tests run makes it load the page again under them.
        optimizeDeps: {
          include: [
            "@floating-ui/react",
            "axe-core",
            "fast-check",
            "react",
            "react-dom",
            "react-dom/client",
            "react/jsx-dev-runtime",
            "react/jsx-runtime",
            "zustand",
            "zustand/vanilla",
          ],
        },
        test: {
          name: "page",
          // More pages at once than this wait for each other longer than a test does.
          maxWorkers: 4,
          setupFiles,
          ...patience,
          include: ["**/*.page.test.{ts,tsx}"],
          exclude: ["**/node_modules/**", "dist/**"],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findBrowser() ?? "chromium",
                // As in the program: without it a page is silent until the first click or key.
                args: ["--autoplay-policy=no-user-gesture-required"],
              },
            }),
            instances: [{ browser: "chromium", viewport: { width: 1280, height: 840 } }],
          },
        },
      },
      {
        test: {
          name: "program",
          ...patience,
          include: ["**/*.program.test.ts"],
          exclude: ["**/node_modules/**", "dist/**"],
          maxWorkers: 2,
        },
      },
    ],
  },
});
