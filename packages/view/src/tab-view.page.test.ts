/*
 * Runs TabView in a page and judges it by the pixels of its canvas, its scroll position, and
 * counts of engravings, tiles and bitmaps. The tests share the host, the view and the engraving
 * count: a fresh host of 900 by 400 is attached before each test, show puts a view into it and
 * sets the count to zero, and both are taken down afterwards. A model is laid out and painted at
 * once, but scrolling and new sizes reach the view through browser events, so a test awaits frame
 * before it looks at what they changed.
 */
import type { SongModel } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { middleOf } from "./address-geometry.ts";
import { TabView } from "./index.ts";
import type { TabViewOptions } from "./tab-view.ts";

const bars = (count: number, bar = "q q q q") => song(Array(count).fill(bar).join(" | "));

let host: HTMLElement;
let view: TabView;
let engravings = 0;

beforeEach(() => {
  host = document.createElement("div");
  Object.assign(host.style, { position: "fixed", inset: "0 auto auto 0", width: "900px", height: "400px" });
  document.body.append(host);
});

afterEach(() => {
  // Some tests have destroyed their view already, so destroy has to bear a second call.
  view.destroy();
  host.remove();
  vi.restoreAllMocks();
});

/**
 * Given options come last, so an onEngraved among them would replace the counter. Only the latest
 * view is remembered: a test that calls this twice destroys the first one itself.
 */
function show(model: SongModel, options: Partial<TabViewOptions> = {}): TabView {
  engravings = 0;
  view = new TabView({ host, onEngraved: () => (engravings += 1), ...options });
  view.setModel(model);
  return view;
}

/**
 * In a frame, scroll events come before the animation callback and resize observations after it.
 * The timeout set inside the callback lets both pass.
 */
const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/**
 * Joined to one string, two pictures can be compared by content with toBe, which compares arrays
 * by identity.
 */
const pixels = () => {
  const { width, height } = view.canvas;
  return view.canvas.getContext("2d")!.getImageData(0, 0, width, height).data.join();
};

test("a second look at the same place draws nothing, not even on a large screen with a small budget", async () => {
  // At four bytes a pixel this screen takes 3008 × 1692 × 4, about 20 million bytes, even at a
  // pixel ratio of 1. The budget is 1,048,576, so the cache has to exceed it to keep what is in
  // view.
  Object.assign(host.style, { width: "3008px", height: "1692px" });
  show(bars(400), { cacheBudgetBytes: 1024 * 1024 });
  for (const top of [1000, 1100, 1000]) {
    view.container.scrollTop = top;
    await frame();
  }
  // Without this, a paint of no tiles at all would pass the next check.
  expect(view.lastPaint!.tiles).toBeGreaterThan(10);
  expect(view.lastPaint).toMatchObject({ rasterized: 0, blitted: view.lastPaint!.tiles });
});

test("a rehearsed edit shows nothing and keeps no bitmap", () => {
  show(bars(20));
  const shown = [view.document, pixels(), view.cacheSize];
  // Spreading runs the rehearsal to its end in one go, so no idle caching can change the cache
  // size in between. The edit isn't marked as likely and gets a cache of its own.
  const steps = [...view.rehearse(song("q q q q"))];
  expect(steps.length).toBeGreaterThan(1);
  expect([view.document, pixels(), view.cacheSize]).toEqual(shown);
});

test("a likely edit that comes is shown as it was rehearsed", () => {
  const edited = song("q q e@3:5 e h");
  show(song("q q q q"));
  const rehearsal = view.rehearse(edited, true);
  let step = rehearsal.next();
  // The document is the generator's return value, which a for-of loop would drop. Each step also
  // draws one row of tiles into the view's cache, so stopping early would leave rows to rasterize.
  while (!step.done) step = rehearsal.next();
  view.setModel(structuredClone(edited));
  expect(view.document).toBe(step.value);
  expect(view.lastPaint!.rasterized).toBe(0);
});

test("edits and scrolling show what a fresh view would", async () => {
  const model = bars(60);
  const withBar = (index: number, text: string): SongModel => ({
    ...model,
    tracks: model.tracks.map((track) => ({
      ...track,
      bars: track.bars.with(index, song(text).tracks[0]!.bars[0]!),
    })),
  });
  // Each edit starts from the model, so they don't add up: the third changes bar 9 and puts bar 1
  // back as it was.
  const edits = [withBar(1, "e@3:3 e@2:5 q h"), withBar(1, "e@3:12 e@2:5 q h"), withBar(9, "w")];
  const picturesOf = async (first: SongModel, ...others: readonly SongModel[]) => {
    show(first);
    for (const edited of others) view.setModel(edited);
    // Taken before any frame passes, this is what the edit itself painted, over whatever the
    // earlier songs left on the canvas.
    const atOnce = pixels();
    view.container.scrollTop = 150;
    await frame();
    const scrolled = pixels();
    view.destroy();
    return [atOnce, scrolled];
  };
  for (const [index, edited] of edits.entries()) {
    // For index 2 the view goes from the model through all three edits, and must end up like a
    // view that only ever saw the third.
    const drawn = await picturesOf(model, ...edits.slice(0, index + 1));
    const fresh = await picturesOf(edited);
    expect(drawn.map((picture, moment) => picture === fresh[moment])).toEqual([true, true]);
  }
});

test("every bitmap is closed in the end", async () => {
  // The spies sit on the prototypes before the view exists, so the bitmaps of its first paint are
  // counted too.
  const created = vi.spyOn(OffscreenCanvas.prototype, "transferToImageBitmap");
  const closed = vi.spyOn(ImageBitmap.prototype, "close");
  show(bars(200), { cacheBudgetBytes: 1024 * 1024 });
  // Ten positions from 0 to 2700. Each is 300 further down in a view 400 high, so neighbours
  // overlap by 100.
  for (let top = 0; top < 3000; top += 300) {
    view.container.scrollTop = top;
    await frame();
  }
  // The new theme empties the cache and paints again, which makes new bitmaps that destroy has to
  // close.
  view.setTheme({ colors: {} as never, textFamily: "serif", textWeight: 400 });
  view.destroy();
  expect(created.mock.calls.length).toBeGreaterThan(10);
  expect(closed.mock.calls.length).toBe(created.mock.calls.length);
});

test("a narrower window shows what a fresh view would, also of a bar too wide for it", async () => {
  const wide = bars(3, Array(64).fill("s@3:12").join(" "));
  show(wide);
  host.style.width = "880px";
  await frame();
  const resized = pixels();
  view.destroy();
  // The host is still 880 wide, so this view never knew the 900 that the first one began with.
  show(wide);
  expect(pixels()).toBe(resized);
});

test("a song and new settings cost one engraving, a new height none", async () => {
  show(bars(20));
  // A ResizeObserver reports once by itself after it starts to observe. The width is the engraved
  // one, so that only repaints.
  await frame();
  expect(engravings).toBe(1);
  // Song and settings go in with one call; setModel followed by setOptions would engrave twice.
  view.setModel(bars(21), { scale: 1.5 });
  expect(engravings).toBe(2);
  host.style.height = "300px";
  await frame();
  expect(engravings).toBe(2);
  expect(view.canvas.clientHeight).toBe(300);
});

test("a hidden view waits until it has a width", async () => {
  host.style.display = "none";
  show(bars(20));
  expect(view.document).toBeNull();
  host.style.display = "";
  await frame();
  // Fewer systems than bars means that some system holds several bars, so the song was laid out
  // for a real width.
  expect(view.document!.systems.length).toBeLessThan(20);
  expect(engravings).toBe(1);
});

test("a view squeezed to nothing rests, and costs no engraving when it comes back", async () => {
  show(bars(20));
  await frame();
  // Set after the view was made, so its own first observe isn't counted. Engraving at width 0
  // would observe anew, which makes the observer report again, and so on frame after frame.
  const observed = vi.spyOn(ResizeObserver.prototype, "observe");
  host.style.width = "0";
  for (let count = 0; count < 5; count += 1) await frame();
  expect(observed).not.toHaveBeenCalled();
  // This is the width that the song was last engraved for, so a repaint is enough.
  host.style.width = "900px";
  await frame();
  expect(engravings).toBe(1);
});

test("the reading position holds while the music above it grows", async () => {
  const before = bars(300);
  show(before);
  view.container.scrollTop = 900;
  await frame();
  const top = at(view.topVisibleBar);
  // How far the bar stands below the top of the viewport. This has to stay, while scrollTop grows
  // with the music above.
  const distance = () => view.addressGeometry(top)!.y - view.container.scrollTop;
  const [held, scrollTop] = [distance(), view.container.scrollTop];
  const crowded = bars(1, Array(16).fill("s@3:12").join(" ")).tracks[0]!.bars[0]!;
  const [track] = before.tracks;
  // Only the first eight bars change, so the bar that is read keeps its index.
  const grown = track!.bars.map((bar, index) => (index < 8 ? crowded : bar));
  view.setModel({ ...before, tracks: [{ ...track!, bars: grown }] });
  expect(Math.abs(distance() - held)).toBeLessThanOrEqual(1);
  expect(view.container.scrollTop).toBeGreaterThan(scrollTop);
});

test("bars that come and go above the reading position leave it where it is", async () => {
  const before = bars(300);
  show(before);
  view.container.scrollTop = 900;
  await frame();
  const read = view.topVisibleBar;
  const distance = (barIndex: number) => view.addressGeometry(at(barIndex))!.y - view.container.scrollTop;
  const held = distance(read);
  const [track] = before.tracks;
  // Builds on the original song each time, so one call differs from the last by a single bar at
  // the front. As many master bars are added as bars.
  const insert = (count: number) =>
    view.setModel({
      ...before,
      masterBars: [...before.masterBars.slice(0, count), ...before.masterBars],
      tracks: [{ ...track!, bars: [...bars(count).tracks[0]!.bars, ...track!.bars] }],
    });
  for (let count = 1; count <= 20; count += 1) {
    insert(count);
    // Measured against the position before the first insertion: a small error in each layout would
    // add up over twenty of them and show here.
    expect(Math.abs(distance(read + count) - held)).toBeLessThanOrEqual(1);
  }
  view.setModel(before);
  expect(Math.abs(distance(read) - held)).toBeLessThanOrEqual(1);
});

test("the bar that was read stays in sight when other staves are shown", async () => {
  const part = Array(200).fill("q q q q").join(" | ");
  const band = song(Array(6).fill(part).join("\n"));
  const visibleTracks = (...tracks: number[]) => ({ visibleTracks: tracks });
  show(band);
  view.scrollToAddress(at(60, 0, 4));
  await frame();
  const read = view.topVisibleBar;
  const isInSight = (track: number) => {
    const top = view.addressGeometry(at(read, 0, track))!.y - view.container.scrollTop;
    return top > -100 && top < view.container.clientHeight;
  };
  // Each change takes away the staves that were on show, so only the bar can be held on to, not
  // its track.
  view.setOptions(visibleTracks(4));
  expect(isInSight(4)).toBe(true);
  view.setOptions(visibleTracks(1));
  expect(isInSight(1)).toBe(true);
  view.setOptions(visibleTracks(0, 1, 2, 3, 4, 5));
  expect([0, 1, 2].some(isInSight)).toBe(true);
});

test("another document starts at its top, also when it comes while the view is hidden", async () => {
  show(bars(300));
  for (const display of ["", "none"]) {
    view.container.scrollTop = 900;
    await frame();
    host.style.display = display;
    // The hidden view can't engrave yet. It remembers that it starts at the top until a layout
    // takes place, which is when the observer reports a width again.
    view.setModel(bars(200), {}, true);
    host.style.display = "";
    await frame();
    expect(view.container.scrollTop).toBe(0);
  }
});

test("who reads the title keeps seeing it", () => {
  show(bars(40));
  // Holding the first bar in its place would push the new title out above the viewport.
  view.setModel({ ...bars(40), title: "A title" });
  expect(view.container.scrollTop).toBe(0);
});

test("a song that cannot be engraved leaves nothing of the last one on show", () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  show(bars(4));
  const drawing = pixels();
  // Engraving throws on this song. The view logs that once and clears the canvas, without trying
  // the song again for the repaint.
  view.setModel({ ...bars(4), tracks: null as never });
  expect([view.document, view.isFailed]).toEqual([null, true]);
  expect(pixels()).not.toBe(drawing);
  expect(logged).toHaveBeenCalledOnce();
  view.setModel(bars(4));
  expect(view.isFailed).toBe(false);
  expect(pixels()).toBe(drawing);
});

test.each([
  ["page", 0.5],
  ["page", 2],
  ["horizontal", 0.5],
  ["horizontal", 2],
] as const)("points find their beats in %s layout at zoom %d, scrolled", (layoutMode, scale) => {
  show(bars(200), { engrave: { layoutMode, scale } });
  const place = at(150, 2);
  view.scrollToAddress(place);
  const rect = view.addressGeometry(place)!;
  const { left, top } = view.container.getBoundingClientRect();
  // From document to window: the scroll offset goes off and the container's corner comes on, the
  // reverse of what hitTest does.
  const x = left + rect.x + rect.width / 2 - view.container.scrollLeft;
  const y = top + middleOf(rect) - view.container.scrollTop;
  // A page scrolls down and a single line sideways, so the sum covers both layouts.
  expect(view.container.scrollTop + view.container.scrollLeft).toBeGreaterThan(0);
  expect(x > left && x < left + 900 && y > top && y < top + 400).toBe(true);
  expect(view.hitTest(x, y, {})).toMatchObject({ barIndex: 150, beatIndex: 2 });
  // The canvas stays at the container's corner while the document scrolls beneath it.
  const canvas = view.canvas.getBoundingClientRect();
  expect([canvas.left, canvas.top]).toEqual([left, top]);

  const scrolled = view.container.scrollTop;
  // The beat is in view already, so asking for it again must not move anything.
  view.scrollToAddress(place);
  expect(view.container.scrollTop).toBe(scrolled);
});

test("the first beat comes back with its whole system and the title", () => {
  show({ ...bars(200), title: "A title" });
  view.scrollToAddress(at(199, 3));
  const last = view.document!.systems.at(-1)!;
  expect(view.container.scrollTop + 400).toBeGreaterThanOrEqual(Math.floor(last.y + last.height));
  view.scrollToAddress(at(20));
  // Systems come in order, so the first one that ends at bar 20 or later contains it.
  const system = view.document!.systems.find(({ lastBar }) => lastBar >= 20)!;
  expect(view.container.scrollTop).toBe(Math.floor(system.y));
  view.scrollToAddress(at(0));
  expect(view.container.scrollTop).toBe(0);
});

test("a voice that its bar lacks comes into view with the bar", () => {
  show(bars(200));
  view.scrollToAddress(at(150));
  const withBeats = view.container.scrollTop;
  // Both trips to bar 150 have to start from the same place, since where scrolling ends depends on
  // where it began.
  view.scrollToAddress(at(0));
  view.scrollToAddress(at(150, 0, 0, 1));
  expect(view.container.scrollTop).toBe(withBeats);
});

test("in a system taller than the view the tablature comes with the notes above it", () => {
  const { tracks, ...band } = bars(60);
  show({ ...band, tracks: Array(6).fill(tracks[0]) });
  const staves = () =>
    view.document!.hitIndex.systems[0]!.staves.filter(({ trackIndex }) => trackIndex === 4);
  // Comes to track 4 of the first system from both sides: up from the last bar, then down or up
  // within the system from track 5.
  for (const away of [59, 0]) {
    view.scrollToAddress(at(away, 0, away ? 0 : 5));
    view.scrollToAddress(at(0, 0, 4));
    const { scrollTop, clientHeight } = view.container;
    expect(staves()).toHaveLength(2);
    for (const { top, bottom } of staves())
      expect(Math.floor(top) >= scrollTop && Math.floor(bottom) <= scrollTop + clientHeight).toBe(true);
  }
});

test("in one line the first beat comes back with clef and title", () => {
  show(bars(50), { engrave: { layoutMode: "horizontal" } });
  view.scrollToAddress(at(49));
  expect(view.container.scrollLeft).toBeGreaterThan(0);
  view.scrollToAddress(at(0));
  // Zero is further left than the beat needs, and leaves room for what stands before it.
  expect(view.container.scrollLeft).toBe(0);
});

test("another size keeps the cursor in view, but only one that was there", async () => {
  let cursor = at(30);
  show(bars(200), { keepInView: () => cursor });
  const isInView = () => {
    const top = view.addressGeometry(cursor)!.y - view.container.scrollTop;
    return top >= 0 && top < view.container.clientHeight;
  };
  view.scrollToAddress(cursor);
  // Whether the cursor was in view is judged by the viewport as it was painted last, so that paint
  // has to come first.
  await frame();
  Object.assign(host.style, { width: "300px", height: "250px" });
  await frame();
  expect(isInView()).toBe(true);
  // Bar 199 is out of view when the next size comes, so the view must not jump to it.
  cursor = at(199);
  Object.assign(host.style, { width: "500px" });
  await frame();
  expect(isInView()).toBe(false);
});

test("whoever reads far from the cursor in one line stays there when the music changes", async () => {
  // The kept place is the first beat, which is out of sight once the view has scrolled to bar 49.
  show(bars(50), { engrave: { layoutMode: "horizontal" }, keepInView: () => at(0) });
  view.scrollToAddress(at(49));
  const { scrollLeft } = view.container;
  await frame();
  view.setModel({ ...bars(50), title: "Edited" });
  expect(view.container.scrollLeft).toBe(scrollLeft);
});
