/*
 * Checks that waiting for a frame includes questions added during the wait, and that its end
 * answers open ones.
 */
import { expect, test } from "vitest";
import { FrameLink } from "./frame-link.ts";

test("a frame is settled when everything has its answer, also what was asked meanwhile", async () => {
  const frame = new FrameLink();
  const done: string[] = [];
  await frame.settled();
  frame.ask("message", {} as never);
  const settled = frame.settled().then(() => done.push("settled"));
  frame.ask("message", {} as never);
  for (const id of [1, 2]) {
    expect(done).toEqual([]);
    frame.receiveAnswer({ id, answer: 0 });
    // A timer lets pending promise callbacks run first, so settling too early would show.
    await new Promise((resolve) => setTimeout(resolve));
  }
  await settled;
  frame.ask("message", {} as never);
  frame.end();
  await frame.settled();
});
