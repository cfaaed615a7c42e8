import {
  defaultEngraveOptions,
  type EngravedDocument,
  type EngraveOptions,
  engrave,
} from "@quavrelle/engrave";
import type { SongModel } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { addressGeometry } from "./address-geometry.ts";
import { createTabsSequenceVisual } from "./index.ts";
import { followScrollLeft, followScrollTop, type PlaybackMarker } from "./playback-cursor.ts";
import type { TabView } from "./tab-view.ts";

/** A playback cursor over a song, and everything it was moved to. */
function playing(
  model: SongModel,
  markers: readonly PlaybackMarker[],
  options: Partial<EngraveOptions> = {},
  keptInView?: ReturnType<typeof at>,
) {
  const { document } = engrave(model, defaultEngraveOptions({ width: 700, ...options }));
  const geometryOf = (address: ReturnType<typeof at>) => addressGeometry(document.addressIndex, address);
  const moves: { x: number; y: number; height: number }[] = [];
  const ways: unknown[] = [];
  const container = {
    scrollTop: 0,
    scrollLeft: 0,
    scrollWidth: 700,
    clientWidth: 700,
    clientHeight: 600,
  } as HTMLElement;
  const visual = createTabsSequenceVisual(
    { document, container, keptInView, addressGeometry: geometryOf },
    {
      show: (x, y, height, wayAhead) => {
        moves.push({ x, y, height });
        ways.push(wayAhead?.() ?? null);
      },
    },
  );
  visual.prepare({ markers }, model);
  return {
    visual,
    moves,
    ways,
    container,
    document,
    xOf: (...place: Parameters<typeof at>) => geometryOf(at(...place))!.x,
  };
}

/** Quarters at 120 to the minute. */
const marker = (bar: number, beat: number, repeatPass = 0, track = 0): PlaybackMarker => ({
  at: 2 * (bar + repeatPass) + beat / 2,
  bar,
  repeatPass,
  address: at(bar, beat, track),
});

test("the cursor glides to the next beat and never back within a pass", () => {
  const { visual, moves, xOf } = playing(
    song("q q q q"),
    [0, 1, 2].map((beat) => marker(0, beat)),
  );
  visual.showBeat(0, 0.5);
  visual.showBeat(0, 0.5);
  visual.showBeat(0, 0);
  expect(moves).toHaveLength(1);
  expect(moves[0]!.x).toBeCloseTo((xOf(0, 0) + xOf(0, 1)) / 2);
});

test("while the music moves, the cursor knows its way until it jumps", () => {
  const markers = [marker(0, 0), marker(0, 2), marker(1, 0), marker(0, 0, 1)];
  const { visual, ways, xOf } = playing(song("q q q q | w"), markers);
  visual.showBeat(0, 0.5, 0.5);
  expect(ways[0]).toEqual([
    { x: xOf(0, 2), seconds: 1 },
    { x: xOf(1, 0), seconds: 3 },
  ]);
  visual.showBeat(0, 0.5);
  expect(ways[1]).toBeNull();
});

test("a jump back goes back, whether in the same bar or to its next pass", () => {
  const markers = [marker(0, 0), marker(0, 2), marker(0, 0, 1)];
  const { visual, moves, xOf } = playing(song("q q q q"), markers);
  visual.showBeat(1, 0);
  visual.showBeat(0, 0);
  visual.showBeat(1, 0);
  visual.showBeat(2, 0);
  expect(moves.map(({ x }) => x)).toEqual([xOf(0, 2), xOf(0, 0), xOf(0, 2), xOf(0, 0)]);
});

test("at rest it stays in its place while only layout or sound change, and goes when the beats are others", () => {
  const model = song(Array(20).fill("q q q q").join(" | "));
  const view = {
    container: {} as HTMLElement,
    document: null as EngravedDocument | null,
    keptInView: undefined,
  };
  const layOut = (width: number) => {
    view.document = engrave(model, defaultEngraveOptions({ width })).document;
  };
  const geometryOf = (address: ReturnType<typeof at>) =>
    addressGeometry(view.document!.addressIndex, address);
  let shown = { x: 0, height: 0 };
  const visual = createTabsSequenceVisual(
    Object.assign(view, { addressGeometry: geometryOf as TabView["addressGeometry"] }),
    { show: (x, _, height) => (shown = { x, height }) },
  );
  layOut(700);
  visual.prepare({ markers: [marker(7, 2)] }, model);
  visual.showBeat(0, 0);
  layOut(500);
  visual.redrawn({ ...model, tracks: model.tracks.map((track) => ({ ...track, volume: 3 })) });
  expect(shown.x).toBe(geometryOf(at(7, 2))!.x);
  visual.redrawn({ ...model, tempoBpm: 90 });
  expect(shown.height).toBe(0);
});

test("before a jump to another system the cursor waits", () => {
  const model = song(Array(40).fill("q q q q").join(" | "));
  const { visual, moves, xOf } = playing(model, [marker(0, 0), marker(39, 3)]);
  visual.showBeat(0, 0.5);
  expect(xOf(39, 3)).toBeGreaterThan(xOf(0, 0));
  expect(moves.map(({ x }) => x)).toEqual([xOf(0, 0)]);
});

test("a hidden track's beat stands where a shown track sounds at that time", () => {
  const band = song("h h | w\npiano: q q q q | q q q q");
  const markers = [marker(0, 1, 0, 1), marker(0, 2, 0, 1), marker(1, 3, 0, 1)];
  const { visual, moves, xOf, document } = playing(band, markers, { visibleTracks: [0] });
  for (const index of markers.keys()) visual.showBeat(index, 0);
  const [, second] = document.hitIndex.systems[0]!.bars;
  expect(moves.map(({ x }) => x)).toEqual([
    (xOf(0, 0) + xOf(0, 1)) / 2,
    xOf(0, 1),
    xOf(1, 0) + 0.75 * (second!.end - xOf(1, 0)),
  ]);
});

test("the cursor goes through a long rest once and evenly, while a hidden track plays", () => {
  const band = { ...song("rw | rw | rw\nbass: h h | h h | h h"), perTrackMultiBarRest: [0] };
  const markers = [0, 1, 2].flatMap((bar) => [marker(bar, 0, 0, 1), marker(bar, 1, 0, 1)]);
  const { visual, moves } = playing(band, markers, { visibleTracks: [0] });
  for (const index of markers.keys()) visual.showBeat(index, 0);
  const steps = moves.slice(1).map(({ x }, index) => x - moves[index]!.x);
  expect(steps).toHaveLength(5);
  expect(Math.min(...steps)).toBeGreaterThan(0.9 * Math.max(...steps));
});

test("following brings the sounding system near the top", () => {
  const model = song(Array(40).fill("q q q q").join(" | "));
  const { visual, container, document } = playing(model, [marker(39, 0)]);
  visual.scrollToCurrent();
  expect(container.scrollTop).toBe(0);
  visual.showBeat(0, 0);
  visual.scrollToCurrent();
  expect(container.scrollTop).toBe(document.hitIndex.systems.at(-1)!.top - 24);
});

test("in systems taller than the view the cursor's staff stays where it is read", () => {
  // The upper staves of the last line take more room.
  const part = (note: string) => [...Array(19).fill("q q q q"), `${note} q q q`].join(" | ");
  const band = song([part("q@1:24"), ...Array(8).fill(part("q"))].join("\n"));
  const { visual, container, document } = playing(band, [marker(0, 0), marker(19, 0)], {}, at(0, 0, 4));
  const linesOf = (system: number) =>
    document.hitIndex.systems.at(system)!.staves.find((staff) => staff.trackIndex === 4)!.lineTop;
  container.scrollTop = linesOf(0) - 300;
  const depths = [0, -1].map((system) => linesOf(system) - document.hitIndex.systems.at(system)!.top);
  expect(depths[1]).toBeGreaterThan(depths[0]! + 24);
  for (const [index, system] of [0, -1, 0].entries()) {
    visual.showBeat(index % 2, 0);
    visual.scrollToCurrent();
    expect(linesOf(system) - container.scrollTop).toBeCloseTo(300);
  }
});

test("a staff at the edge of the view, from which playback starts, comes into view whole", () => {
  const part = Array(40).fill("q q q q").join(" | ");
  const band = song(Array(9).fill(part).join("\n"));
  const { visual, container, document } = playing(band, [marker(0, 0, 0, 8)], {}, at(0, 0, 8));
  const { top, bottom, lineTop } = document.hitIndex.systems[0]!.staves.at(-1)!;
  for (const [scrollTop, expected] of [
    [lineTop + 5, top],
    [lineTop + 5 - 600, bottom - 600],
  ] as const) {
    container.scrollTop = scrollTop;
    visual.showBeat(0, 0);
    visual.scrollToCurrent();
    expect(container.scrollTop).toBe(expected);
  }
});

test("a bar that doesn't fit into what is left of the view comes to its left side, and a wider one moves on within", () => {
  const wide = song(["q q q q", "q q q q", Array(64).fill("x").join(" ")].join(" | "));
  const markers = [marker(1, 0), ...Array.from({ length: 64 }, (_, beat) => marker(2, beat))];
  const { visual, container, xOf } = playing(wide, markers, { layoutMode: "horizontal" });
  const view = { width: xOf(2, 8) - xOf(2, 0), scrollLeft: 0 };
  Object.assign(container, { scrollWidth: xOf(2, 63), clientWidth: view.width });
  visual.showBeat(0, 0, 1);
  visual.scrollToCurrent();
  const isInView = (x: number) => x >= container.scrollLeft && x <= container.scrollLeft + view.width;
  for (let beat = 0; beat < 64; beat += 1) {
    visual.showBeat(1 + beat, 0, 1);
    if (beat === 0) {
      visual.scrollToCurrent();
      expect(container.scrollLeft).toBe(xOf(2, 0) - 80);
    }
    expect(isInView(xOf(2, beat))).toBe(true);
  }
  container.scrollLeft = 0;
  visual.showBeat(40, 0, 1);
  expect(container.scrollLeft).toBe(0);
});

test.each([
  [500, 500, null],
  [548, 500, null],
  [549, 500, 525],
  [499, 500, 475],
  [10, 500, 0],
])("a system at %d, scrolled to %d", (top, scrollTop, expected) =>
  expect(followScrollTop(top, scrollTop)).toBe(expected),
);

test.each([
  [80, 0, 400, null],
  [320, 0, 400, null],
  [321, 0, 400, 241],
  [79, 0, 400, 0],
  [100, 0, 160, 20],
  [100, 0, 0, null],
])("a cursor at %d, scrolled to %d of a view %d wide", (x, scrollLeft, width, expected) =>
  expect(followScrollLeft(x, scrollLeft, width)).toBe(expected),
);

test.each([
  [400, null],
  [401, 120],
])("a cursor at 200 in a bar up to %d, in a view of 400", (barEnd, expected) =>
  expect(followScrollLeft(200, 0, 400, barEnd)).toBe(expected),
);
