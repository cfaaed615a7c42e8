import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ShellTexts } from "../api.ts";
import type { FrameAnswers } from "./contract.ts";
import { askFile } from "./file-dialog.ts";

afterEach(() => document.body.replaceChildren());

const texts = new Proxy({}, { get: (_, name) => String(name) }) as ShellTexts;

test.each([
  ["typed over the name", "riff", "riff.pdf"],
  ["typed with its extension", "riff.pdf", "riff.pdf"],
  ["typed with another one", "riff.final", "riff.final.pdf"],
  ["left as it was offered", "", "song.pdf"],
])("a name to save under, %s", async (_, typed, name) => {
  const resolveFile = vi.fn(async (place: { name: string }) => ({
    path: place.name,
    exists: false,
    isFolder: false,
  }));
  const disk: Partial<FrameAnswers> = {
    listFolder: async (path) => ({ path, trail: [], entries: [] }),
    places: async () => [],
    resolveFile,
  };
  const filters = [{ name: "PDF", extensions: ["pdf"] }];
  const answer = askFile(
    { purpose: "save", folder: "/", name: "song.pdf", filters },
    texts,
    disk as FrameAnswers,
  );
  // This one ends a word of Japanese.
  const enter = { key: "Enter", isComposing: true, bubbles: true };
  document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", enter));
  expect(resolveFile).not.toHaveBeenCalled();
  await userEvent.keyboard(`${typed}{Enter}`);
  expect(await answer).toBe(name);
});
