import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import * as fc from "fast-check";
import { expect, test, vi } from "vitest";
import { scoreStore, setTrackVolume } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { type FakeBridge, installFakeBridge } from "../editing/testing/fake-bridge.ts";
import { heardSong, keepLiveEdits, setLiveMix } from "../sound/index.ts";
import { playbackStore } from "../state/index.ts";
import { discardAutosave, startAutosave } from "./autosave.ts";
import { listRecoveries } from "./recoveries.ts";
import { saveOpenDocument } from "./save.ts";

/*
 * Whatever the user does while the disk is slow: once it has caught up, unsaved changes are kept under the
 * open document's own key alone, and saved ones are in its file.
 */

const saveAs = (path: string) => (bridge: FakeBridge) => {
  bridge.chosenPath = path;
  return saveOpenDocument({ saveAs: true });
};

/** The file that was asked for last gets an older song than the one that an earlier save then finds open. */
const LATE_FIRST_SAVE: [string, number][] = [
  ["save", 1500],
  ["edit", 0],
  ["save as b", 1500],
  ["undo", 0],
];

/** A save that was asked for first, but had to wait, writes over what the last one has put into the same file. */
const OVERTAKEN_IN_ONE_FILE: [string, number][] = [
  ["save", 10],
  ["save", 0],
  ["save as a", 700],
  ["edit", 0],
  ["wait a moment", 0],
  ["undo", 0],
];

/** The autosave begins two seconds after the edit, and has just done its first step. */
const DISCARDED_WHILE_WRITTEN: [string, number][] = [
  ["edit", 0],
  ...Array.from({ length: 8 }, (): [string, number] => ["wait a moment", 0]),
  ["discard and start anew", 0],
];

const actions: Readonly<Record<string, (bridge: FakeBridge) => unknown>> = {
  edit: () => scoreStore.apply(retitle(`${scoreStore.getState().model.title}+`)),
  undo: () => scoreStore.undo(),
  play: () => playbackStore.setIsPlaying(true),
  stop: () => playbackStore.setIsPlaying(false),
  "move a volume": () => {
    const volume = (heardSong().tracks[0]!.volume ?? 0) + 1;
    if (playbackStore.getState().isPlaying) setLiveMix(0, { volume });
    else scoreStore.apply(setTrackVolume(0, volume));
  },
  "wait a moment": () => vi.advanceTimersByTimeAsync(250),
  "wait for the autosave": () => vi.advanceTimersByTimeAsync(30_000),
  "look elsewhere": () => window.dispatchEvent(new Event("blur")),
  save: () => saveOpenDocument(),
  "save as a": saveAs("/a.quavrelle"),
  "save as b": saveAs("/b.quavrelle"),
  "discard and start anew": () => {
    void discardAutosave(scoreStore.getState().documentKey);
    scoreStore.replaceDocument(song("w"));
  },
};

test("no order of saves, edits and autosaves leaves the wrong thing on disk", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("window", new EventTarget());
  const step = fc.tuple(fc.constantFrom(...Object.keys(actions)), fc.constantFrom(0, 10, 700, 1500));
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 25 }), async (steps) => {
      const bridge = installFakeBridge();
      bridge.chosenPath = "/a.quavrelle";
      await listRecoveries();
      scoreStore.replaceDocument(song("w"), { filePath: "/a.quavrelle" });
      const stops = [keepLiveEdits(), startAutosave()];
      for (const [action, delay] of steps) {
        bridge.delay = delay;
        const result = actions[action]!(bridge);
        if (action.startsWith("wait")) await result;
        await vi.advanceTimersByTimeAsync(0);
      }
      await vi.advanceTimersByTimeAsync(120_000);

      const looksOf = ({ title, tracks }: SongModel) => [title, tracks[0]!.volume];
      const looksIn = (text: string | undefined) => text && looksOf(JSON.parse(text).model);
      const expectKept = () => {
        const { dirty, documentKey, filePath } = scoreStore.getState();
        expect([...bridge.autosaves.keys()]).toEqual(dirty ? [documentKey] : []);
        if (dirty) expect(looksIn(bridge.autosaves.get(documentKey))).toEqual(looksOf(heardSong()));
        else if (filePath && bridge.files.has(filePath))
          expect(looksIn(bridge.files.get(filePath))).toEqual(looksOf(heardSong()));
      };
      expectKept();
      playbackStore.setIsPlaying(false);
      await vi.advanceTimersByTimeAsync(120_000);
      expectKept();
      for (const stop of stops) stop();
    }),
    { numRuns: 300, examples: [[LATE_FIRST_SAVE], [OVERTAKEN_IN_ONE_FILE], [DISCARDED_WHILE_WRITTEN]] },
  );
  vi.useRealTimers();
});
