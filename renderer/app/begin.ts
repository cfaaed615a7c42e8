/*
 * The page's first script. The start screen may stand in the page already (`start-page.tsx`): then the program is
 * loaded once it is in sight, since both at once would hold each other up.
 */

import "../styles/index.css";
import { keepInput } from "./early-input.ts";

/** A window that nobody sees draws no frames. */
const PATIENCE_MS = 200;

const nextFrame = () =>
  new Promise<unknown>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, PATIENCE_MS);
  });

if (document.getElementById("root")!.hasChildNodes()) {
  keepInput();
  document.documentElement.dataset.theme ??= matchMedia("(prefers-color-scheme: dark)").matches
    ? "dark"
    : "light";
  await nextFrame();
}
import("./main.tsx");
