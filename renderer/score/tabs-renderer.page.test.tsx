import "../styles/index.css";
import { createTranslator } from "@quavrelle/i18n";
import { type CursorPosition, collapseTo, type SongModel } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { TabView } from "@quavrelle/view";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { playbackStore, windowStore } from "../state/index.ts";
import { formatBarFillDeltaBadge, TabsRenderer, type TabsRendererProps } from "./tabs-renderer.tsx";

const bars = (count: number, bar = "q q q q") => song(Array(count).fill(bar).join(" | "));

let host: HTMLElement;
let root: Root;
let props: TabsRendererProps;

const scoreView = () => windowStore.getState().scoreView;
const onContextMenuAt = vi.fn();

function show(changes: Partial<TabsRendererProps> = {}): void {
  props = { ...props, ...changes };
  flushSync(() => root.render(<TabsRenderer {...props} />));
}

beforeEach(() => {
  host = document.createElement("div");
  Object.assign(host.style, {
    position: "fixed",
    inset: "40px auto auto 60px",
    width: "900px",
    height: "500px",
  });
  host.style.display = "grid";
  document.body.append(host);
  root = createRoot(host);
  vi.clearAllMocks();
  vi.spyOn(console, "info").mockImplementation(() => {});
  vi.spyOn(TabView.prototype, "setModel");
  props = {
    song: bars(200),
    songInstance: 1,
    visibleTracks: "all",
    displayScale: 1,
    layoutMode: "page",
    selection: collapseTo(at(0)),
    onPointerSelect: (focus, extend) =>
      show({ selection: { anchor: extend ? props.selection.anchor : focus, focus } }),
    onContextMenuAt,
    fretBuffer: null,
    showBarFillMarks: true,
    showSystemBreakMarks: true,
  };
});

afterEach(() => {
  root.unmount();
  host.remove();
  playbackStore.setIsPlaying(false);
  vi.restoreAllMocks();
});

const container = () => host.querySelector<HTMLElement>(".qv-tab-container")!;
const find = (selector: string) => host.querySelector<HTMLElement>(`.score-overlay ${selector}`);

/** The middle of a beat in the window, read off the cursor that stands there. */
function pointOf(...place: Parameters<typeof at>): { clientX: number; clientY: number } {
  const { selection } = props;
  show({ selection: collapseTo(at(...place)) });
  const { left, top, width, height } = find(".edit-cursor")!.getBoundingClientRect();
  show({ selection });
  return { clientX: left + width / 2, clientY: top + height / 2 };
}

function fire(type: string, init: PointerEventInit): PointerEvent {
  const event = new PointerEvent(type, { bubbles: true, cancelable: true, ...init });
  flushSync(() => container().dispatchEvent(event));
  return event;
}

test.each([
  ["laid out", "pageTexts", [null]],
  ["drawn", "tracks[0].bars[0].voices[0].beats[0].barre", null],
])("a song that can't be %s leaves an empty page that says so, until it can be", (_, field, value) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { song: drawn } = props;
  show();
  show({ song: withFields(drawn, { [field]: value }), songInstance: 2 });
  expect(host.querySelector("[role=alert]")?.textContent).toContain("cannot be drawn");
  expect(find(".edit-cursor")).toBeNull();
  show({ song: drawn });
  expect(host.querySelector("[role=alert]")).toBeNull();
  expect(find(".edit-cursor")).not.toBeNull();
});

test.each([
  ["page", 0.5],
  ["page", 2],
  ["horizontal", 0.5],
  ["horizontal", 2],
] as const)("clicks, drags and the menu find their beats: %s layout, zoom %d", (layoutMode, displayScale) => {
  show({ layoutMode, displayScale });
  scoreView()!.scrollToAddress(at(100, 3));
  scoreView()!.scrollToAddress(at(100, 1));
  const [a, b, c] = [pointOf(100, 1), pointOf(100, 2), pointOf(100, 3)];
  fire("pointerdown", a);
  fire("pointerup", a);
  expect(props.selection).toMatchObject({
    anchor: { barIndex: 100, beatIndex: 1 },
    focus: { barIndex: 100, beatIndex: 1 },
  });
  fire("pointerdown", { ...c, shiftKey: true });
  fire("pointerup", c);
  expect(props.selection).toMatchObject({ anchor: { beatIndex: 1 }, focus: { beatIndex: 3 } });
  expect(host.querySelectorAll(".edit-selection")).toHaveLength(1);

  const inside = fire("contextmenu", { ...b, button: 2 });
  expect(inside.defaultPrevented).toBe(true);
  expect(props.selection.focus.beatIndex).toBe(3);
  expect(onContextMenuAt).toHaveBeenCalledExactlyOnceWith(expect.anything(), null);

  fire("pointerdown", b);
  fire("pointermove", a);
  fire("pointerup", a);
  fire("pointermove", c);
  expect(props.selection).toMatchObject({ anchor: { beatIndex: 2 }, focus: { beatIndex: 1 } });
});

describe("in bars of two voices", () => {
  const inBass = (barIndex: number, beatIndex = 0, string = 6) => ({
    ...at(barIndex, beatIndex, 0, 1),
    string,
  });
  const chords = song(
    "q@1:5 q q q / h@6:3 h | q@1:5 q q q | rw / q@6:3 q@6:3 q@6:3 q@6:3 | rw / rw | q@1:5 q q q / h.@6:3",
  );

  /** On a string at a beat that is there, or so many pixels beside its middle. */
  const pointAt = (place: CursorPosition, aside = 0) => {
    const { selection } = props;
    show({ selection: collapseTo(place) });
    const { left, top, width, height } = find(".edit-cursor-string")!.getBoundingClientRect();
    show({ selection });
    return { clientX: left + width / 2 + aside, clientY: top + height / 2 };
  };

  test.each([
    ["on a fret", at(0), inBass(0), 0, inBass(0)],
    ["beside a fret", at(0), inBass(0), 8, inBass(0)],
    ["beside the frets", at(0), inBass(0, 0, 4), 0, { ...at(0), string: 4 }],
    ["where a low note sounds on", inBass(0), { ...at(0, 1), string: 5 }, 0, inBass(0, 0, 5)],
    ["where the bass has no beats", inBass(0), { ...at(1, 2), string: 6 }, 0, { ...inBass(1), offset: 1920 }],
    ["where the melody rests", at(0), inBass(2, 2, 1), 0, { ...at(2), offset: 1920 }],
    ["under a note that still sounds", inBass(0), { ...at(4, 2), string: 6 }, 0, inBass(4)],
    ["where that has ended", inBass(0), { ...at(4, 3), string: 6 }, 0, inBass(4, 1)],
    ["where all rest", inBass(0), { ...at(3), string: 2 }, 0, { ...at(3), string: 2 }],
  ])("a click %s keeps what it frames in its voice", (_, cursor, place, aside, expected) => {
    show({ song: chords, selection: collapseTo(cursor) });
    fire("pointerdown", pointAt(place, aside));
    expect(props.selection).toEqual(collapseTo(expected));
    fire("pointerup", {});
  });

  test("a selection begins at a beat that is there", () => {
    const gap = { ...inBass(1), offset: 1920 };
    show({ song: chords, selection: collapseTo(inBass(0)) });
    const [from, to] = [pointAt({ ...at(1, 2), string: 6 }), pointAt({ ...at(1, 3), string: 6 })];
    const selected = { anchor: { ...at(1, 2), string: 6 }, focus: { ...at(1, 3), string: 6 } };
    fire("pointerdown", from);
    fire("pointermove", { ...from, clientX: from.clientX + 1 });
    expect(props.selection).toEqual(collapseTo(gap));
    fire("pointermove", to);
    expect(props.selection).toEqual(selected);
    fire("pointermove", from);
    fire("pointerup", from);
    expect(props.selection).toEqual(collapseTo(gap));

    fire("pointerdown", { ...to, shiftKey: true });
    fire("pointerup", to);
    expect(props.selection).toEqual(selected);

    show({ selection: collapseTo(inBass(0)) });
    fire("contextmenu", { ...from, button: 2 });
    expect(props.selection).toEqual(collapseTo(selected.anchor));
    expect(onContextMenuAt).toHaveBeenLastCalledWith(expect.anything(), gap);
  });

  test("a menu opens where the cursor stands already", () => {
    show({ song: chords, selection: collapseTo(inBass(0)) });
    const point = pointAt({ ...at(1, 2), string: 6 });
    fire("pointerdown", point);
    fire("pointerup", point);
    fire("contextmenu", { ...point, button: 2 });
    expect(props.selection).toEqual(collapseTo({ ...inBass(1), offset: 1920 }));
  });

  test("beside a triplet, within which no other voice can begin, a selection begins at the note there", () => {
    show({ song: song("w@1:5 / w@6:3 | 3(q@1:5 q q) h"), selection: collapseTo(inBass(0)) });
    const [from, to] = [1, 2].map((beat) => ({ ...at(1, beat), string: 6 }));
    const point = pointAt(from!);
    fire("contextmenu", { ...point, button: 2 });
    expect(props.selection).toEqual(collapseTo(from!));

    show({ selection: collapseTo(inBass(0)) });
    fire("pointerdown", point);
    fire("pointermove", pointAt(to!));
    fire("pointerup", point);
    expect(props.selection).toEqual({ anchor: from, focus: to });
  });
});

test("a click behind the last beat of a bar that lacks time leads there, and one beside that beat to it", () => {
  show({ song: song("h q | w"), selection: collapseTo(at(1)) });
  const [last, behind] = [pointOf(0, 1), pointOf(0, 2)];
  const clicked = (point: PointerEventInit) => {
    fire("pointerdown", point);
    fire("pointerup", point);
    return props.selection.focus;
  };
  expect(clicked(behind)).toMatchObject({ barIndex: 0, beatIndex: 2 });
  expect(clicked({ ...last, clientX: last.clientX + 10 })).toMatchObject({ barIndex: 0, beatIndex: 1 });
});

test("a hand that slips while it clicks selects no more than the one note", () => {
  show({ song: song("q@1:5,2:3 h."), selection: collapseTo(at(0)) });
  const { left, bottom } = find(".edit-cursor-string")!.getBoundingClientRect();
  const press = { clientX: left + 8, clientY: bottom - 1 };
  fire("pointerdown", press);
  fire("pointermove", { ...press, clientY: bottom + 2 });
  expect(props.selection).toEqual(collapseTo(at(0)));
  fire("pointermove", { ...press, clientY: bottom + 4 });
  expect(props.selection.focus.string).toBe(2);
  fire("pointerup", press);
});

test("a double click at the lower edge stays at the place that it has brought into view", () => {
  const { tracks, ...guitar } = bars(60);
  show({ song: { ...guitar, tracks: [...tracks, ...tracks] } });
  const { clientX, clientY } = pointOf(20);
  const edge = { clientX, clientY: container().getBoundingClientRect().bottom - 14 };
  const hidden = clientY - edge.clientY;
  container().scrollTop = hidden;
  const click = () => {
    fire("pointerdown", edge);
    fire("pointerup", edge);
    return props.selection.focus;
  };
  const clicked = click();
  expect(clicked).toMatchObject({ trackIndex: 0, barIndex: 20 });
  expect(container().scrollTop).toBeGreaterThan(hidden);
  expect(click()).toEqual(clicked);
});

test("without tablature, a click beside a note is on its string, also when the hand slips", () => {
  const model = withFields(song("h@3:5 h@3:5"), { "tracks[0].showTablature": false });
  show({ song: model, songInstance: 2, selection: collapseTo(at(0)) });
  const { clientX, clientY } = pointOf(0, 1);
  const beside = { clientX: clientX + 20, clientY };
  fire("pointerdown", beside);
  fire("pointermove", { ...beside, clientX: beside.clientX + 6 });
  fire("pointerup", beside);
  expect(props.selection).toEqual(collapseTo({ ...at(0, 1), string: 3 }));
});

test("a drag that begins or ends on a rest for several bars selects all of them", () => {
  const model = { ...song("w@1:5 | rw | | rw | w@1:5"), perTrackMultiBarRest: [0] };
  show({ song: model, visibleTracks: [0], selection: collapseTo(at(0)) });
  const [first, rest, last] = [0, 2, 4].map((bar) => pointOf(bar));
  const selected = (from: PointerEventInit, to: PointerEventInit) => {
    fire("pointerdown", from);
    fire("pointermove", to);
    fire("pointerup", to);
    const { anchor, focus } = props.selection;
    return [anchor.barIndex, focus.barIndex];
  };
  expect(selected(first!, rest!)).toEqual([0, 3]);
  expect(selected(rest!, first!)).toEqual([3, 0]);
  expect(selected(last!, rest!)).toEqual([4, 1]);
  expect(selected(rest!, last!)).toEqual([1, 4]);
});

test("a selection that is dragged stays in its track, and takes the score along at the edge", async () => {
  const [guitar, bass] = [bars(60), song("bass: w")].map(({ tracks }) => tracks[0]!);
  const band = { ...bars(60), tracks: [guitar!, { ...bass!, bars: guitar!.bars }] };
  show({ song: band, songInstance: 9, visibleTracks: [0, 1], selection: collapseTo(at(0)) });
  const [from, below] = [pointOf(0, 0), pointOf(0, 2, 1)];
  fire("pointerdown", from);
  fire("pointermove", below);
  expect(props.selection.focus).toMatchObject({ trackIndex: 0, barIndex: 0, beatIndex: 2 });
  const { bottom } = container().getBoundingClientRect();
  fire("pointermove", { ...below, clientY: bottom + 10 });
  const { barIndex } = props.selection.focus;
  await expect.poll(() => props.selection.focus.barIndex, { timeout: 5000 }).toBeGreaterThan(barIndex + 1);
  fire("pointerup", below);
});

test("below the last system, on the scroll bar and with other buttons a click does nothing", () => {
  show({ song: bars(4) });
  const { selection } = props;
  const below = { clientX: 200, clientY: 530 };
  fire("pointerdown", below);
  expect(fire("contextmenu", below).defaultPrevented).toBe(false);
  fire("pointerdown", { ...pointOf(0, 2), button: 1 });
  // The test browser hides scroll bars; a border takes the same room.
  container().style.borderRight = "20px solid";
  const edge = container().getBoundingClientRect().right - 2;
  expect(fire("pointerdown", { clientX: edge, clientY: 80 }).defaultPrevented).toBe(false);
  expect(props.selection).toBe(selection);
});

test("each change is engraved once, and the reading position survives edits but not another document", () => {
  show();
  expect(TabView.prototype.setModel).toHaveBeenCalledTimes(1);
  show({ displayScale: 1.5 });
  expect(TabView.prototype.setModel).toHaveBeenCalledTimes(2);
  show({ selection: collapseTo(at(3)), visibleTracks: [0] });
  expect(TabView.prototype.setModel).toHaveBeenCalledTimes(2);

  container().scrollTop = 1000;
  show({ song: { ...props.song, title: "Edited" } });
  expect(container().scrollTop).toBeGreaterThan(900);
  show({ song: bars(150), songInstance: 2 });
  expect(container().scrollTop).toBe(0);
});

test("wrong bars are marked where the reader is", async () => {
  show({ song: bars(200, "q q q") });
  const count = () => host.querySelectorAll(".bar-fill-mark").length;
  expect(count()).toBeGreaterThan(10);
  expect(count()).toBeLessThan(150);
  container().scrollTop = 1e6;
  const isMarked = () =>
    [...host.querySelectorAll(".bar-fill-mark")].some((mark) => {
      const { top, bottom } = container().getBoundingClientRect();
      const place = mark.getBoundingClientRect();
      return place.top > top && place.bottom < bottom;
    });
  await expect.poll(isMarked).toBe(true);
});

test("marks stand on the score before the next frame", () => {
  const plain = song("w | q | w | w");
  const model: SongModel = { ...plain, tracks: [{ ...plain.tracks[0]!, systemBreaks: [2] }] };
  show({ song: model, fretBuffer: "12", selection: collapseTo({ ...at(0), string: 3 }) });
  expect(find(".bar-fill-badge.is-short")!.textContent).toBe("−Dotted Half Note");
  expect(host.querySelectorAll('[data-testid="system-break-mark"]')).toHaveLength(1);
  const [string, buffer] = [find(".edit-cursor-string")!, find(".fret-buffer")!].map((element) =>
    element.getBoundingClientRect(),
  );
  expect(buffer!.top + buffer!.height / 2).toBeCloseTo(string!.top + string!.height / 2, 0);
  const system = scoreView()!.systemRectForBar(3)!;
  const cursor = find(".edit-cursor")!.getBoundingClientRect();
  expect(system.y).toBeGreaterThan(cursor.bottom);
  show({ selection: collapseTo(at(3)) });
  expect(find(".edit-cursor")!.getBoundingClientRect().top).toBeGreaterThanOrEqual(system.y);
});

test("the playback cursor is seen once the music has played, until the song is changed", () => {
  show();
  const cursor = find(".playback-cursor")!;
  expect(cursor.getBoundingClientRect().height).toBe(0);
  scoreView()!.visual.prepare({ markers: [{ at: 0, bar: 0, repeatPass: 0, address: at(0, 2) }] }, props.song);
  scoreView()!.visual.showBeat(0, 0);
  expect(cursor.getBoundingClientRect().height).toBeGreaterThan(50);
  const beat = pointOf(0, 2).clientX;
  expect(Math.abs(cursor.getBoundingClientRect().left - beat)).toBeLessThan(20);
  show({ song: { ...props.song, tempoBpm: 90 } });
  expect(cursor.getBoundingClientRect().height).toBe(0);
});

test("while the music plays, the browser leads the cursor to the next beat, until it rests", () => {
  show();
  const cursor = find(".playback-cursor")!;
  const left = () => cursor.getBoundingClientRect().left;
  const { visual } = scoreView()!;
  const markers = [0, 2].map((beat) => ({ at: beat / 2, bar: 0, repeatPass: 0, address: at(0, beat) }));
  visual.prepare({ markers }, props.song);
  const places = markers.map((_, index) => {
    visual.showBeat(index, 0);
    return left();
  });
  visual.reset();
  visual.showBeat(0, 0.25, 1);
  const [glide] = cursor.getAnimations();
  glide!.currentTime = 500;
  expect(left()).toBeCloseTo(places[0]! + 0.75 * (places[1]! - places[0]!), 0);
  visual.showBeat(0, 0);
  expect(cursor.getAnimations()).toEqual([]);
});

test("another theme repaints the score without engraving it", async () => {
  show();
  const canvas = host.querySelector("canvas")!;
  const inkOf = () => canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height).data;
  const light = inkOf();
  document.documentElement.dataset.theme = "dark";
  await Promise.resolve();
  const dark = inkOf();
  delete document.documentElement.dataset.theme;
  expect(dark.some((value, index) => value !== light[index])).toBe(true);
  expect(TabView.prototype.setModel).toHaveBeenCalledTimes(1);
});

test("nothing stays behind when the score goes", () => {
  const small = bars(4);
  const comeAndGo = () => {
    show({ song: small });
    flushSync(() => root.render(null));
  };
  comeAndGo();
  const isShared = (target: unknown) =>
    target instanceof MediaQueryList || target === window || target === document;
  const pairs = [ResizeObserver, MutationObserver].map(({ prototype }) => [
    vi.spyOn(prototype as ResizeObserver, "observe"),
    vi.spyOn(prototype, "disconnect"),
  ]);
  const added = vi.spyOn(EventTarget.prototype, "addEventListener");
  const removed = vi.spyOn(EventTarget.prototype, "removeEventListener");
  for (let round = 0; round < 50; round += 1) comeAndGo();

  for (const [observed, disconnected] of pairs) {
    expect(new Set(observed!.mock.contexts).size).toBe(50);
    expect(new Set(disconnected!.mock.contexts)).toEqual(new Set(observed!.mock.contexts));
  }
  expect(added.mock.contexts.filter(isShared)).toHaveLength(removed.mock.contexts.filter(isShared).length);
  expect(windowStore.getState()).toMatchObject({ scoreView: null, unsupported: [] });
  expect(host.childElementCount).toBe(0);
});

test.each([
  [-480, "−Eighth Note"],
  [1440, "+Dotted Quarter Note"],
  [-1000, "−1000 ticks"],
])("a difference of %d ticks reads %s", (deltaTicks, text) =>
  expect(formatBarFillDeltaBadge(createTranslator("en"), deltaTicks)).toBe(text),
);
