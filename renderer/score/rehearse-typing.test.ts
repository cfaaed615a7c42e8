import type { SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import type { TabView } from "@quavrelle/view";
import { afterEach, expect, test, vi } from "vitest";
import { scoreStore } from "../editing/index.ts";
import { rehearseTyping } from "./rehearse-typing.ts";

afterEach(() => vi.unstubAllGlobals());

test("each digit is rehearsed but the one that stands there", () => {
  const moments: (() => void)[] = [];
  vi.stubGlobal("requestIdleCallback", (moment: () => void) => moments.push(moment));
  vi.stubGlobal("cancelIdleCallback", () => {});
  vi.stubGlobal("requestAnimationFrame", (moment: () => void) => moments.push(moment));
  vi.stubGlobal("cancelAnimationFrame", () => {});
  scoreStore.replaceDocument(song("q@1:0 q h"));
  const frets = new Set<number | undefined>();
  const view: Partial<TabView> = {
    // biome-ignore lint/correctness/useYield: nothing to wait for
    *rehearse({ tracks }: SongModel) {
      frets.add(tracks[0]!.bars[0]!.voices[0]!.beats[0]!.notes[0]!.fret);
      return null;
    },
  };
  const end = rehearseTyping(view as TabView);
  while (moments.length > 0) moments.shift()!();
  end();
  expect([...frets].sort()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9]);
});
