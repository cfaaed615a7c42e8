import type { CursorPosition } from "@quavrelle/model";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing.tsx";
import { scoreStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { StatusBar, type StatusBarProps } from "./status-bar.tsx";

startAfresh();

const quiet: StatusBarProps = {
  onShowWarnings: vi.fn(),
  unsupportedCount: 0,
  kernelFault: null,
  captureStatus: null,
};
const text = () => page.getByRole("contentinfo").element().textContent;

test.each<[string, Partial<CursorPosition>, string]>([
  ["q q q q", { beatIndex: 2, string: 2 }, "Tr1 Guitar | bar 1 beat 3 string 2"],
  ["q q q q / w", { voiceIndex: 1, string: 2 }, "Tr1 Guitar | bar 1 beat 1 string 2 voice 2"],
  ["drums: w | q q q q", { barIndex: 1, beatIndex: 1 }, "Tr1 Drums | bar 2 beat 2"],
])("%s at %o: %s", (song, at, place) => {
  open(song, at);
  show(<StatusBar {...quiet} />);
  expect(text()).toBe(place);
});

test("a range reads from its first beat to its last, whichever end the cursor is at", () => {
  open("w | q q q q");
  const { focus } = scoreStore.getState().selection;
  scoreStore.setSelection({ anchor: { ...focus, barIndex: 1, beatIndex: 2 }, focus });
  show(<StatusBar {...quiet} />);
  expect(text()).toContain("Selection: bar 1 beat 1 – bar 2 beat 3");
});

test("a failed engine says why", async () => {
  show(<StatusBar {...quiet} kernelFault="no memory" />);
  await expect.element(page.getByRole("img", { name: /kernel is unavailable.*no memory/ })).toBeVisible();
});
