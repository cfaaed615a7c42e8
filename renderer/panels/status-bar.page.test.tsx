import type { CursorPosition } from "@quavrelle/model";
import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { scoreStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { pedalboardStore } from "../sound/index.ts";
import { windowStore } from "../state/index.ts";
import { StatusBar } from "./status-bar.tsx";

startAfresh();

const text = () => page.getByRole("contentinfo").element().textContent;

test.each<[string, Partial<CursorPosition>, string]>([
  ["q q q@2:5 q", { beatIndex: 2, string: 2 }, "Tr1 Guitar | bar 1 beat 3 string 2"],
  ["q q q q / rw", { voiceIndex: 1, string: 2 }, "Tr1 Guitar | bar 1 beat 1 string 2 voice 2"],
  ["q q q q", { voiceIndex: 1, offset: 1920 }, "Tr1 Guitar | bar 1 beat 2 string 1 voice 2"],
  ["drums: w | q q q q", { barIndex: 1, beatIndex: 1 }, "Tr1 Drums | bar 2 beat 2"],
])("%s at %o: %s", (song, at, place) => {
  open(song, at);
  show(<StatusBar />);
  expect(document.querySelector(".place")?.textContent).toBe(place);
});

test("a range reads from its first beat to its last, whichever end the cursor is at", () => {
  open("w | q q q q");
  const { focus } = scoreStore.getState().selection;
  scoreStore.setSelection({ anchor: { ...focus, barIndex: 1, beatIndex: 2 }, focus });
  show(<StatusBar />);
  expect(text()).toContain("Selection: bar 1 beat 1 – bar 2 beat 3");
});

test("an engine for which the computer is too slow says what helps", async () => {
  windowStore.setState({ isSoundOverloaded: true });
  onTestFinished(windowStore.reset);
  show(<StatusBar />);
  await expect
    .element(page.getByRole("img", { name: /gaps.*Turn off some pedals.*“Standard”/ }))
    .toBeVisible();
  pedalboardStore.setAudioBufferMode("standard");
  onTestFinished(() => pedalboardStore.setAudioBufferMode("low"));
  await expect
    .element(page.getByRole("img", { name: /gaps.*“Standard” takes effect the next time/ }))
    .toBeVisible();
});

test("a failed engine says why", async () => {
  windowStore.setState({ kernelFault: "no memory" });
  onTestFinished(windowStore.reset);
  show(<StatusBar />);
  await expect.element(page.getByRole("img", { name: /kernel is unavailable.*no memory/ })).toBeVisible();
});
