/*
 * Tries the wheel and the paging keys in a real page, since both depend on measured sizes and
 * computed styles. Each test builds its own boxes and ends the listeners it started, so that none
 * acts on the next test's events.
 */
import { afterEach, expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { rollSideways, turnPages } from "./scrolling.ts";

afterEach(() => document.body.replaceChildren());

test.each([
  ["moves a strip sideways", 100, 60],
  ["leaves it where something around it scrolls up and down", 500, 0],
])("the wheel %s", (_, height, scrolled) => {
  onTestFinished(rollSideways());
  document.body.innerHTML = `
    <div style="height: 200px; overflow: auto">
      <div id="strip" style="width: 200px; overflow: auto hidden">
        <div id="music" style="width: 900px; height: ${height}px"></div>
      </div>
    </div>`;
  // The listener sits on the window, so the event has to bubble. With music 100px high the outer
  // box of 200px has nothing to scroll, and the strip takes the 60.
  document.querySelector("#music")!.dispatchEvent(new WheelEvent("wheel", { deltaY: 60, bubbles: true }));
  expect(document.querySelector("#strip")!.scrollLeft).toBe(scrolled);
});

test("Page Down moves what was clicked, else the score, while that has the focus", async () => {
  for (const end of turnPages()) onTestFinished(end);
  const long = (inner: string) =>
    `<div class="long" style="height: 200px; overflow: auto"><div style="height: 900px">${inner}</div></div>`;
  document.body.innerHTML = `
    <div class="score-surface" role="application" tabindex="0">${long("<canvas></canvas>")}</div>
    ${long("<p>Panel</p>")}`;
  const tops = () => Array.from(document.querySelectorAll(".long"), ({ scrollTop }) => scrollTop);
  document.querySelector<HTMLElement>(".score-surface")!.focus();
  await userEvent.keyboard("{PageDown}");
  // A page is 0.875 of the box's 200px, hence 175.
  expect(tops()).toEqual([175, 0]);
  document.querySelector("p")!.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  // Down twice and up once is 350 less 175; the score stays where it was.
  await userEvent.keyboard("{PageDown}{PageDown}{PageUp}");
  expect(tops()).toEqual([175, 175]);
});
