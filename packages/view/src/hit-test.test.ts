/*
 * Checks how points on an engraved score become cursor positions, and how positions become
 * rectangles again. One band of three tracks is engraved once and shared by the tests that only
 * read it; tests that need other notation or other visible tracks engrave a document of their own,
 * which hides the shared one. Points are mostly derived from the engraved geometry, so they move
 * along with the layout. `resolveString` and `nearestSystem` need no document and get hand-made
 * staves and systems.
 */
import { defaultEngraveOptions, engrave, type HitStaff } from "@quavrelle/engrave";
import { getBeat } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { beatGeometry, cursorRect, middleOf, selectionRects } from "./address-geometry.ts";
import { hitTest, nearestHitTest, nearestSystem, resolveString } from "./hit-test.ts";

const bars = (count: number) => Array(count).fill("q q e e q").join(" | ");
const band = song(`${bars(20)}\npiano: ${bars(20)}\ndrums: ${bars(20)}`);
const { document } = engrave(band, defaultEngraveOptions({ width: 700 }));

test("a click on a beat finds that beat", () => {
  let count = 0;
  for (const { staves } of document.addressIndex.tracks) {
    for (const beat of staves.flatMap((staff) =>
      [...band.masterBars.keys()].flatMap((bar) => staff.voicesIn(bar)[0]?.beats ?? []),
    )) {
      const { x, width } = beat!.rect;
      const hit = hitTest(document.hitIndex, x + width / 2, middleOf(beat!.rect), {});
      expect(hit).toMatchObject(beat!.address);
      count += 1;
    }
  }
  // Three tracks of 20 bars with 5 beats make 300, the least that passes; a track with several
  // staves counts its beats once for each. Without this check the loops would also pass on an
  // empty index.
  expect(count).toBeGreaterThan(3 * 20 * 5 - 1);
});

const strings: HitStaff = {
  trackIndex: 0,
  kind: "tab",
  top: 0,
  bottom: 200,
  lineTop: 100,
  lineGap: 9,
  lineCount: 6,
};

// The lines lie at 100, 109 and so on to 145, and heights from 95.5 up to, but not including,
// 149.5 count as on them. At 104.5 the quotient 0.5 rounds up to 1, which is string 2. Off the
// lines, at 160, the string before wins, with 9 cut down to 6.
test.each([
  [100, undefined, 1],
  [104.5, undefined, 2],
  [149, undefined, 6],
  [160, undefined, 6],
  [90, undefined, 1],
  [160, 3, 3],
  [160, 9, 6],
])("a click at height %d, with string %s before, is on string %d", (y, preferred, string) =>
  expect(resolveString(strings, y, preferred)).toBe(string),
);

test("staves without strings have none", () =>
  expect(resolveString({ ...strings, kind: "standard" }, 100)).toBe(0));

test("clicks beside and between systems find the nearest beat", () => {
  const [first] = document.hitIndex.systems;
  const lastBar = first!.bars.at(-1)!;
  // No bar lies at 9999, so the second attempt clamps x to just inside the last bar's end, which
  // falls on the last of its five beats.
  expect(nearestHitTest(document, 9999, first!.top + 1, {})).toMatchObject({
    barIndex: lastBar.barIndex,
    beatIndex: 4,
  });
  expect(nearestHitTest(document, 0, -500, {})).toMatchObject({ barIndex: 0, beatIndex: 0 });
});

// The frame reaches 5 pixels to the left, so 4 is inside and 6 is not. Among the 64 short notes
// the beat before ends less than 4 pixels from the point, which shrinks the reach to that distance
// and leaves the point with beat 0.
test.each([
  ["in its frame belongs to a beat", "h h", -4, 1],
  ["before it to the beat before", "h h", -6, 0],
  ["in the frames of two close ones to the nearer", `${"x ".repeat(64)}`, -4, 0],
])("a point %s", (_, notation, aside, beatIndex) => {
  const { document } = engrave(song(notation), defaultEngraveOptions({ width: 700 }));
  const { bodyRect } = beatGeometry(document.addressIndex, at(0, 1))!;
  expect(nearestHitTest(document, bodyRect.x + aside, middleOf(bodyRect), {})).toMatchObject({ beatIndex });
});

test("half-way between two systems the upper one is nearest", () => {
  const systems = [0, 30].map((top) => ({ top, bottom: top + 10, staves: [], bars: [] }));
  // 20 is 10 away from both systems, and only a strictly smaller distance replaces the one found
  // first. 21 is 11 from the upper and 9 from the lower.
  expect([-5, 20, 21, 99].map((y) => nearestSystem(systems, y)?.top)).toEqual([0, 0, 30, 30]);
});

test("an empty voice is a place of its own", () => {
  const { document } = engrave(song("w | | w"), defaultEngraveOptions({ width: 700 }));
  const [system] = document.hitIndex.systems;
  const bar = system!.bars[1]!;
  const staff = system!.staves.find(({ kind }) => kind === "tab")!;
  const hit = hitTest(document.hitIndex, (bar.x + bar.end) / 2, staff.lineTop + staff.lineGap, {});
  expect(hit).toEqual({ ...at(1), string: 2 });
});

test("a range is one rectangle for each system, from either end", () => {
  const [from, to] = [at(0, 1), at(document.systems[2]!.firstBar, 2)];
  const rects = selectionRects(document, { from, to });
  expect(rects).toHaveLength(3);
  expect(selectionRects(document, { from: to, to: from })).toEqual(rects);
  const first = beatGeometry(document.addressIndex, from)!;
  expect(rects[0]!.x).toBe(first.rect.x);
});

test("a range reaches to the end of its last note, whatever other voices play meanwhile", () => {
  const { document } = engrave(song("h h / q q q q"), defaultEngraveOptions({ width: 700 }));
  const [range] = selectionRects(document, { from: at(0, 0), to: at(0, 1) });
  // The second half note and the fourth quarter of the other voice end at the same moment, though
  // the quarter begins later.
  const { rect } = beatGeometry(document.addressIndex, at(0, 3, 0, 1))!;
  expect(range!.x + range!.width).toBe(rect.x + rect.width);
});

test("the cursor covers one string on tablature and the beat elsewhere", () => {
  const tab = document.hitIndex.systems[0]!.staves.find(({ kind }) => kind === "tab")!;
  const place = at(0, 1);
  expect(getBeat(band, place)).toBeDefined();
  // String 3 lies two gaps below the top line, and its band is centred on it, so it starts at 1.5
  // gaps.
  expect(cursorRect(document, { ...place, string: 3 })).toMatchObject({
    y: tab.lineTop + 1.5 * tab.lineGap,
    height: tab.lineGap,
  });
  const piano = at(0, 1, 1);
  expect(cursorRect(document, { ...piano, string: 1 })).toEqual(cursorRect(document, piano));
});

test("a hidden track is nowhere", () => {
  const options = defaultEngraveOptions({ width: 700, visibleTracks: [1] });
  const { document } = engrave(band, options);
  expect(cursorRect(document, at(0))).toBeNull();
  expect(selectionRects(document, { from: at(0), to: at(3) })).toEqual([]);
});
