/*
 * Checks, with a fake frame that the test answers by hand, that a file question still open isn't
 * asked twice.
 */
import { expect, test, vi } from "vitest";
import { createDialogs } from "./dialogs.ts";

test("a window asks for the same file once, however often the key was pressed", async () => {
  const answers: ((path: string | null) => void)[] = [];
  const ask = vi.fn(() => new Promise((resolve) => answers.push(resolve)));
  const dialogs = createDialogs({ front: () => ({ frame: { ask } }) as never, open: vi.fn() });
  const openSong = () => dialogs.openFile(null, { filters: [] });

  const first = openSong();
  const again = openSong();
  const other = dialogs.saveFile(null, { defaultPath: "song.wav", filters: [] });
  expect(await again).toBeNull();
  // Saving is a question of its own, so two reach the frame. Polled, because each awaits its
  // default folder first.
  await expect.poll(() => answers).toHaveLength(2);
  for (const answer of answers) answer("/song");
  expect(await Promise.all([first, other])).toEqual([{ path: "/song" }, { path: "/song" }]);
  // Answered questions are forgotten, so this one gets through.
  void openSong();
  await expect.poll(() => ask.mock.calls).toHaveLength(3);
});
