/*
 * Runs axe over the gallery in a real browser, once in each theme: first over each whole sheet,
 * then over one floating part at a time, after a click on the button that opens it. A test passes
 * when `faults` returns an empty list, so a failure shows the broken rules beside the markup that
 * broke them.
 */
import axe from "axe-core";
import { beforeEach, describe, expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { applyTheme } from "../state/index.ts";
import { Gallery } from "./gallery.tsx";

async function faults(part: string): Promise<string[]> {
  // What floats has guards at its ends that take the focus only to pass it on.
  const context = { include: part, exclude: "[data-floating-ui-focus-guard]" };
  const { violations } = await axe.run(context, {
    // The page around the gallery is the test runner's.
    rules: { region: { enabled: false }, "page-has-heading-one": { enabled: false } },
  });
  // One string for each node, not for each rule: a rule broken by three nodes gives three, each
  // with at most 200 characters of markup.
  return violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html.slice(0, 200)}`));
}

const floating = [
  ["a list", "Sound", "[role=listbox]"],
  ["a context menu", "Open", "[role=menu]"],
  ["an add popover", "Add a tempo change", "[role=dialog]"],
  ["a dialog", "Long", "[role=dialog]"],
  ["a question", "Prompt", "[role=dialog]"],
] as const;

describe.each(["light", "dark"] as const)("axe finds nothing in the %s theme:", (theme) => {
  beforeEach(() => applyTheme(theme));

  test.each(["controls", "icons"])("%s", async (sheet) => {
    show(<Gallery page={sheet} />);
    expect(await faults("main")).toEqual([]);
  });

  test.each(floating)("%s", async (_, opener, part) => {
    show(<Gallery page="controls" />);
    await page.getByRole("button", { name: opener }).first().click();
    // The part may appear later than the click resolves, and axe needs it in the document.
    await expect.poll(() => document.querySelector(part)).toBeTruthy();
    expect(await faults(part)).toEqual([]);
  });
});
