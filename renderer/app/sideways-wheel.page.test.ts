/*
 * Checks in a real layout that the wheel moves a strip sideways only if nothing around it can
 * scroll down.
 */
import { afterEach, expect, test } from "vitest";
import { rollSideways } from "./services.ts";

let end = () => {};
afterEach(() => {
  end();
  document.body.replaceChildren();
});

// The outer box is 200px high: music of 100px fits, so deltaY 60 becomes scrollLeft 60, while
// 500px overflows and the strip stays at 0.
test.each([
  ["moves a strip sideways", 100, 60],
  ["leaves it where something around it scrolls up and down", 500, 0],
])("the wheel %s", (_, height, scrolled) => {
  end = rollSideways();
  document.body.innerHTML = `
    <div style="height: 200px; overflow: auto">
      <div id="strip" style="width: 200px; overflow: auto hidden">
        <div id="music" style="width: 900px; height: ${height}px"></div>
      </div>
    </div>`;
  document.querySelector("#music")!.dispatchEvent(new WheelEvent("wheel", { deltaY: 60, bubbles: true }));
  expect(document.querySelector("#strip")!.scrollLeft).toBe(scrolled);
});
