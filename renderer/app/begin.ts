/*
 * The page's first script. The start screen may stand in the page already (`start-page.tsx`): then the program is
 * loaded once it is in sight, since both at once would hold each other up.
 */

// The room's door would bring all of it along.
import { nextPicture } from "../state/next-picture.ts";
import "../styles/index.css";
import { keepInput } from "./early-input.ts";

if (document.getElementById("root")!.hasChildNodes()) {
  keepInput();
  document.documentElement.dataset.theme ??= matchMedia("(prefers-color-scheme: dark)").matches
    ? "dark"
    : "light";
  await nextPicture();
}
import("./main.tsx");
