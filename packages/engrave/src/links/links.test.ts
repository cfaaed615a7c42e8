import { song, withFields } from "@quavrelle/model/testing";
import { type CurvePrimitive, glyphAdvance, type LinePrimitive, type Primitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { drawn, drawnGlyphs, measuredBars } from "../testing.ts";
import type { LinkEnd, SystemLink } from "../types/measured.ts";
import { connectionsAcross, resolveSystemLinks } from "./measure-connections.ts";

const endText = (end: LinkEnd | undefined) => (end ? `${end.bar}.${end.beat}` : "…");
const linkText = ({ kind, variant, from, to, ascending }: SystemLink) =>
  `${variant || kind} ${endText(from)} ${ascending ? "up" : "down"} ${endText(to)}`;

test.each<[string, string, "tab" | "standard", number, number, string[]]>([
  ["a tie in one system", "h h~ | ~w", "standard", 0, 1, ["tie 0.1 up 1.0"]],
  ["the first half of a tie", "h h~ | ~w", "standard", 0, 0, ["tie 0.1 up …"]],
  ["the second half of a tie", "h h~ | ~w", "standard", 1, 1, ["tie … up 1.0"]],
  ["no ties on tablature", "h h~ | ~w", "tab", 0, 1, []],
  [
    "a pull-off over the bar line",
    "w@2:7+hammerPullToNext | h@1:3 h@2:5",
    "tab",
    0,
    1,
    ["hammerPull 0.0 down 1.1"],
  ],
  ["a hammer-on to the same fret", "h@2:5+hammerPullToNext h@2:5", "tab", 0, 0, ["hammerPull 0.0 up 0.1"]],
  ["a slide into the next system", "w@2:7+slide=legato | w@2:5", "tab", 0, 0, ["legato 0.0 down …"]],
  ["no slide to another string", "w@2:7+slide=shift | w@1:5", "tab", 0, 1, []],
  ["no slide beyond the next bar", "w@2:7+slide=shift | rw | w@2:5", "tab", 0, 2, []],
  [
    "a tie over a bar of another string",
    "w@1:5 | w@2:0 | w@1:5+tiedToPrevious",
    "standard",
    0,
    2,
    ["tie 0.0 up 2.0"],
  ],
  ["its first half", "w@1:5 | w@2:0 | w@1:5+tiedToPrevious", "standard", 0, 0, ["tie 0.0 up …"]],
  [
    "a piano's tie, by its pitch",
    "piano: h@C4 h@F#4,A4~ | ~w",
    "standard",
    0,
    1,
    ["tie 0.1 up 1.0", "tie 0.1 up 1.0"],
  ],
])("%s", (_, text, kind, firstBar, lastBar, expected) => {
  const links = resolveSystemLinks(measuredBars(song(text), kind), firstBar, lastBar);
  expect(links.map(linkText)).toEqual(expected);
});

test.each([
  ["second", { "[1].alternateEndings": [1], "[2].alternateEndings": [2] }, ["tie … up 2.0"]],
  ["second without a bracket", { "[1].alternateEndings": [1] }, ["tie … up 2.0"]],
  ["bar behind both", { "[1].alternateEndings": [1, 2] }, ["tie 1.0 up 2.0"]],
])("a tie into the %s", (_, endings, expected) => {
  const model = withFields(song(": w@1:5 | w@1:5~ : | ~w"), {
    ...Object.fromEntries(Object.entries(endings).map(([path, value]) => [`masterBars${path}`, value])),
  });
  expect(resolveSystemLinks(measuredBars(model, "standard"), 0, 2).map(linkText)).toEqual(expected);
});

test("a note tied over a jump from one that has ended is struck, and drawn so", () => {
  const model = withFields(song(": q@1:5 h.@2:0 | w@1:7 : | w@1:5+tiedToPrevious"), {
    "masterBars[1].alternateEndings": [1],
    "tracks[0].showStandardNotation": false,
  });
  const frets = drawn(model, { tiedNoteDisplay: "hidden" }).filter(
    (item) => item.kind === "text" && item.text === "5",
  );
  expect(frets).toHaveLength(2);
});

test("what is tied into the second ending isn't bent by a note of the first", () => {
  const secondEnding = (bend?: object) => {
    const model = withFields(song("w@1:5 | w@1:5 : | w@1:5+tiedToPrevious"), {
      "masterBars[1].alternateEndings": [1],
      "tracks[0].bars[1].voices[0].beats[0].notes[0].bend": bend,
    });
    return measuredBars(model, "standard")[2];
  };
  const points = [0, 60].map((offset) => ({ offset, quarterTones: offset / 15 }));
  expect(secondEnding({ type: "bend", points })).toEqual(secondEnding());
});

test("a system is drawn anew when the note before it, from which a pull-off comes, moves", () => {
  const keyOf = (fret: number) => {
    const model = song(`w@2:${fret}+hammerPullToNext | w@2:5`);
    return connectionsAcross(measuredBars(model, "tab"), 1, 1);
  };
  expect(keyOf(7)).not.toBe(keyOf(3));
});

test("a tie into the next line runs to the bar line", () => {
  const items = drawn(song("piano: w@C5 | w@C5~ | ~w@C5"), { width: 30 });
  const arc = items.find((item): item is CurvePrimitive => item.kind === "curve")!;
  const end = arc.segments[0]!.to.x;
  const barLines = items.flatMap((item) =>
    item.kind === "line" && item.role === "barSeparator" ? [item.x] : [],
  );
  expect(end - arc.start.x).toBeGreaterThan(3);
  expect(Math.min(...barLines.map((x) => Math.abs(x - end)))).toBeLessThan(0.2);
});

test.each([1, 2])(
  "a tie over a bar of another string has both its halves where a system begins at bar index %d",
  (bar) => {
    const model = withFields(song("w@1:5 | w@2:0 | w@1:5+tiedToPrevious"), {
      "tracks[0].systemBreaks": [bar],
    });
    expect(drawn(model).filter(({ kind }) => kind === "curve")).toHaveLength(2);
  },
);

const arcs = (text: string, fields: Record<string, unknown> = {}) => {
  const primitives = drawn(withFields(song(text), { "tracks[0].showStandardNotation": false, ...fields }));
  return {
    labels: primitives.flatMap((item) =>
      item.kind === "text" && /^(H|P|sl\.)$/.test(item.text) ? [item] : [],
    ),
    curves: primitives.filter((item): item is CurvePrimitive => item.kind === "curve"),
    /** The y of each string. */
    lines: [
      ...new Set(
        primitives.flatMap((item) => (item.kind === "line" && item.role === "staffLine" ? [item.y] : [])),
      ),
    ].sort((a, b) => a - b),
  };
};
const bulgesDown = ({ start, segments }: CurvePrimitive) => segments[0]!.control1.y > start.y;

test("strings hammered together have an arc each, none across another, and one label beside them all", () => {
  const { labels, curves } = arcs("h@2:5,3:5,4:5+hammerPullToNext h@2:7,3:7,4:7");
  expect(curves.map(bulgesDown)).toEqual([true, true, true]);
  expect(labels.map(({ text }) => text)).toEqual(["H"]);
  expect(labels[0]!.y).toBeGreaterThan(Math.max(...curves.map((curve) => curve.segments[1]!.control1.y)));
});

test("the label of a note hammered within tied ones stands outside their ties", () => {
  const [first, second] = ["tracks[0].bars[0].voices[0].beats[0]", "tracks[0].bars[0].voices[0].beats[1]"];
  const { labels, curves } = arcs("h@1:0,2:1,3:0,4:2 h@1:0,2:1,3:2,4:2", {
    "tracks[0].showStandardNotation": true,
    "tracks[0].showTablature": false,
    [`${first}.notes[2].hammerPullToNext`]: true,
    ...Object.fromEntries([0, 1, 3].map((note) => [`${second}.notes[${note}].tiedToPrevious`, true])),
  });
  expect(curves).toHaveLength(4);
  expect(labels).toHaveLength(1);
  expect(labels[0]!.y).toBeGreaterThan(Math.max(...curves.map((curve) => curve.segments[1]!.control1.y)));
});

test("the arcs of two strings don't meet between them", () => {
  const { curves } = arcs("h@2:1,5:1+slide=legato h@2:2,5:3");
  expect(new Set(curves.map(bulgesDown)).size).toBe(1);
});

test.each([
  ["piano: h@C5~ ~h", "down", ["up"]],
  ["piano: h@C4~ ~h", "up", ["down"]],
  ["piano: h@C5~ ~h / h@C4~ ~h", "away from each other", ["up", "down"]],
  ["piano: h@C4~ ~h / rw", "up, beside a voice that rests", ["down"]],
])("ties of %s, with stems that point %s", (text, _, expected) => {
  const curves = drawn(song(text)).filter((item): item is CurvePrimitive => item.kind === "curve");
  expect(curves.map((curve) => (bulgesDown(curve) ? "down" : "up"))).toEqual(expected);
});

test.each([1, 2, 3, 4, 5, 6])(
  "the label of a hammer-on on string %i stands between two strings",
  (string) => {
    const { labels, lines } = arcs(`e@${string}:5+hammerPullToNext e@${string}:7 q h`);
    const gap = lines[1]! - lines[0]!;
    const place = (labels[0]!.y - lines[0]!) / gap;
    expect(place - Math.floor(place)).toBeCloseTo(0.5);
  },
);

test.each([
  "q@1:3+hammerPullToNext q@2:3 h@1:0 / e@5:3 e@3:0 e@4:2 e@3:0 h@5:3",
  "q@3:5+hammerPullToNext q@2:3 h@3:7 / q@5:3 q@4:0 h",
])("an arc and its letter keep off the frets between its notes: %s", (text) => {
  const { labels, curves, lines } = arcs(text);
  const [arc] = curves;
  expect(bulgesDown(arc!)).toBe(false);
  expect(arc!.start.y).toBeLessThan(lines[0]!);
  expect(labels[0]!.y).toBeLessThan(arc!.start.y);
  expect(measuredBars(song(text), "tab")[0]!.verticalExtent.above[0]).toBeGreaterThan(2);
});

test("a slur between close notes reaches over them, clear of their heads", () => {
  const model = withFields(song("t@1:0+hammerPullToNext t@1:3 q.. h"), { "tracks[0].showTablature": false });
  const primitives = drawn(model, { layoutMode: "horizontal", width: 10 });
  const arc = primitives.find((item): item is CurvePrimitive => item.kind === "curve")!;
  const head = primitives.find((item) => item.kind === "glyph" && item.glyph === "noteheadBlack");
  expect(arc.segments[0]!.to.x - arc.start.x).toBeCloseTo(1.5);
  expect(head).toMatchObject({ x: expect.toSatisfy((x: number) => x + 1.1 > arc.start.x) });
  expect(head).toMatchObject({ y: expect.toSatisfy((y: number) => y - 0.55 > arc.start.y) });
});

test("a tie from a bent note goes below it, off the arrow", () => {
  const bend = { type: "bend", points: [0, 60].map((offset) => ({ offset, quarterTones: offset / 15 })) };
  const model = withFields(song("h h@2:8~ | ~w"), {
    "tracks[0].showTablature": false,
    "tracks[0].bars[0].voices[0].beats[1].notes[0].bend": bend,
  });
  const ties = drawn(model).filter((item) => item.kind === "curve" && item.mode === "fill");
  expect(ties.map((tie) => bulgesDown(tie as CurvePrimitive))).toEqual([true]);
});

test("a slide into the next system runs to the bar line, and can be told from its string on both sides", () => {
  const model = withFields(song("w@3:5+slide=shift | w@3:7"), {
    "tracks[0].showStandardNotation": false,
    "tracks[0].systemBreaks": [1],
  });
  const lines = drawn(model).filter((item) => item.kind === "line");
  const slides = lines.filter(({ role, y, y2 }) => role === "main" && y > y2);
  expect(slides).toHaveLength(2);
  const barLines = lines.filter(({ role }) => role === "barSeparator").map(({ x }) => x);
  expect(Math.min(...barLines.map((x) => Math.abs(x - slides[0]!.x2)))).toBeLessThan(0.2);
});

test("a slide into the next system keeps off the signatures of its own staff alone", () => {
  const model = withFields(song("w@3:9+slide=shift | w@3:5"), {
    "masterBars[1].keySignature": { accidentals: -3, mode: "major" },
    "tracks[0].systemBreaks": [1],
  });
  const slides = drawn(model).filter(
    (item) => item.kind === "line" && item.y < item.y2 && item.x !== item.x2,
  );
  const [staff, tablature] = (slides as LinePrimitive[]).map(({ x2 }) => x2);
  const [flat] = drawnGlyphs(model, "accidentalFlat");
  expect(staff).toBeLessThan(flat!.x);
  expect(tablature).toBeGreaterThan(flat!.x + 2);
});

test("a slide out of an artificial harmonic at the end of a line runs on from the fret that sounds", () => {
  const model = withFields(song("w@2:7 | w@2:7+harmonic=artificial+slide=shift | w@2:5"), {
    "tracks[0].showStandardNotation": false,
  });
  const items = drawn(model, { width: 30 });
  const sounding = items.find((item) => item.kind === "text" && item.text === "19");
  const [slide] = items.flatMap((item) =>
    item.kind === "line" && item.y !== item.y2 && item.x !== item.x2 ? [item] : [],
  );
  expect(slide!.x).toBeGreaterThan((sounding as { readonly x: number }).x);
  expect(slide!.x2).toBeGreaterThan(slide!.x + 1);
});

test.each([
  ["the bar line", "h h@3:5+slide=legato | e@3:7 e q h"],
  ["the dots of a repeat", "h h@3:5+slide=legato :| e@3:7 e q h"],
  ["a new time signature", "h h@3:5+slide=legato | 3/4 e@3:7 e h"],
])("the label of a slide over a bar line stands beside %s", (_, text) => {
  const fields = { "tracks[0].showStandardNotation": false, barNumberDisplay: "hide" };
  const primitives = drawn(withFields(song(text), fields), { layoutMode: "horizontal", width: 40 });
  const label = primitives.find((item) => item.kind === "text" && item.text === "sl.");
  const signs = primitives.flatMap((item) => {
    if (item.kind === "line") return item.role === "barSeparator" ? item.x : [];
    return item.kind === "glyph" && /^(repeatDot|timeSig)/.test(item.glyph) ? item.x : [];
  });
  if (label?.kind !== "text") throw new Error("no label");
  expect(Math.min(...signs.map((x) => Math.abs(x - label.x)))).toBeGreaterThan(1);
});

test("the label of a steep slur stands higher, clear of its upper end", () => {
  const distance = (frets: string) => {
    const model = withFields(song(`h@1:${frets}`), { "tracks[0].showTablature": false });
    const items = drawn(model);
    const label = items.find((item) => item.kind === "text" && item.text === "P");
    const arc = items.find((item) => item.kind === "curve");
    if (label?.kind !== "text" || !arc) throw new Error("no label");
    return (arc.start.y + arc.segments[0]!.to.y) / 2 - label.y;
  };
  expect(distance("24+hammerPullToNext h@1:12")).toBeGreaterThan(distance("13+hammerPullToNext h@1:12"));
});

test.each([
  ["a hammer-on", "h@2:7~ ~q+hammerPullToNext q@2:9", 1],
  ["a slide", "h@2:7~ ~q+slide=legato q@2:9", 1],
  ["a fall", "h@2:7~ ~h+slide=outDown", 0],
])("%s from a tied note is drawn from where its hidden number stands", (_, text, curves) => {
  const primitives = drawn(withFields(song(text), { "tracks[0].showStandardNotation": false }));
  const numbers = primitives.flatMap((item) => (item.kind === "text" && item.text === "7" ? [item.x] : []));
  const stems = primitives.flatMap((item) => (item.kind === "line" && item.x === item.x2 ? [item.x] : []));
  const tied = stems.filter((x) => x > numbers[0]! + 1).sort((a, b) => a - b)[0]!;
  const starts = primitives.flatMap((item) => {
    if (item.kind === "curve") return [item.start.x];
    return item.kind === "line" && item.y !== item.y2 && item.x !== item.x2 ? [item.x] : [];
  });
  expect(primitives.filter((item) => item.kind === "curve")).toHaveLength(curves);
  expect(Math.min(...starts)).toBeGreaterThan(tied - 0.5);
  expect(Math.min(...starts)).toBeLessThan(tied + 0.5);
});

test("drums are tied drum by drum", () => {
  const curves = drawn(song("drums: h@1,2~ ~h | w@1")).filter((item) => item.kind === "curve");
  expect(curves).toHaveLength(2);
});

test("a grace note is slurred to its beat", () => {
  const notes = [{ string: 2, fret: 7, hammerPullToNext: true }];
  const grace = { type: "beforeBeat", duration: "eighth", notes };
  const { labels, curves } = arcs("w@2:5", { "tracks[0].bars[0].voices[0].beats[0].grace": grace });
  expect([curves.length, labels.map(({ text }) => text)]).toEqual([1, ["P"]]);
});

test("of two voices, each slurs its grace notes off their flags", () => {
  const graceOn = (string: number) => {
    const notes = [{ string, fret: 7, hammerPullToNext: true }];
    return { type: "beforeBeat", duration: "eighth", notes };
  };
  const { curves } = arcs("w@1:5 / w@5:5", {
    "tracks[0].showStandardNotation": true,
    "tracks[0].showTablature": false,
    "tracks[0].bars[0].voices[0].beats[0].grace": graceOn(1),
    "tracks[0].bars[0].voices[1].beats[0].grace": graceOn(5),
  });
  expect(curves.map(bulgesDown)).toEqual([true, false]);
});

test("a note tied to its grace note is tied from there, not from the beat before", () => {
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ string: 2, fret: 5 }] };
  const model = withFields(song("h@2:5~ ~h"), { "tracks[0].bars[0].voices[0].beats[1].grace": grace });
  const [tie] = resolveSystemLinks(measuredBars(model, "standard"), 0, 0);
  expect(tie?.from).toMatchObject({ beat: 1, graceIndex: 0 });
});

test.each([
  ["slides", "q.@3:5+slide=shift e@3:7 h@3:9", 2, 2],
  ["falls", "q.@3:5+slide=outDown e@3:7 h@3:9", 2, 2],
  ["the inner ties of a chord", "q.@1:0,2:1,3:0~ ~e h@3:9", 2, 3],
  ["the inner slurs of a chord", "q.@1:0,2:2+hammerPullToNext e@1:2,2:4 h@3:9", 2, 4],
  ["ties over a dot above a line", "q.@2:3~ ~e h@3:9", 1, 1],
  ["no ties over a dot beside its head", "q.@2:1~ ~e h@3:9", 0, 1],
])("%s begin behind the dots, which they would cross out", (_, text, behind, all) => {
  const items = drawn(song(text));
  const starts = items.flatMap((item) => {
    if (item.kind === "curve") return [item.start.x];
    return item.kind === "line" && item.y !== item.y2 && item.x !== item.x2 ? [item.x] : [];
  });
  const dots = items.flatMap((item) =>
    item.kind === "glyph" && item.glyph === "augmentationDot" ? [item.x] : [],
  );
  expect([starts.filter((x) => x > Math.max(...dots)).length, starts.length]).toEqual([behind, all]);
});

test("a slide from the line before is as long in front of a sharp as elsewhere", () => {
  const lengths = [7, 6].map((fret) => {
    const model = withFields(song(`w@3:5+slide=shift | w@3:${fret}`), {
      "tracks[0].showTablature": false,
      "tracks[0].systemBreaks": [1],
    });
    const slides = drawn(model).flatMap((item) =>
      item.kind === "line" && item.y !== item.y2 && item.x !== item.x2 ? [item.x2 - item.x] : [],
    );
    return slides.at(-1)!;
  });
  expect(lengths[1]).toBeCloseTo(lengths[0]!, 0);
});

test.each([
  ["that its note shows, others reach theirs over it", "F#4,C5", 3, [false, true]],
  ["of another note, which it would cross out", "F#4,A#4,C#5", -3, [true, true, true]],
])("in a new key, a tie ends before the accidental %s", (_, notes, accidentals, isShort) => {
  const keySignature = { accidentals, mode: "major" };
  const model = withFields(song(`piano: w@${notes}~ | ~w`), { "masterBars[1].keySignature": keySignature });
  const sign = drawnGlyphs(model, "accidentalNatural", "accidentalFlat").at(-1)!;
  const ends = drawn(model).flatMap((item) => (item.kind === "curve" ? item.segments[0]!.to.x : []));
  expect(ends.map((x) => x < sign.x)).toEqual(isShort);
});

test("a slide ends before the accidental of its target", () => {
  const model = withFields(song("h@3:5+slide=shift h@3:6"), { "tracks[0].showTablature": false });
  const [sharp] = drawnGlyphs(model, "accidentalSharp");
  const slide = drawn(model).find(
    (item) => item.kind === "line" && item.role === "main" && item.y !== item.y2 && item.x !== item.x2,
  );
  expect(slide).toMatchObject({ x2: expect.closeTo(sharp!.x - 0.2) });
});

test("what runs along a string doesn't cross out the fret of another voice there", () => {
  const points = [0, 60].map((offset) => ({ offset, quarterTones: offset / 15 }));
  const model = withFields(song("q@1:5+slide=shift q@1:7 h@1:9 / q@1:3 q@1:8+slide=shift h@1:6"), {
    "tracks[0].showStandardNotation": false,
    "tracks[0].bars[0].voices[0].beats[2].notes[0].bend": { type: "bend", points },
  });
  const items = drawn(model);
  const frets = items.flatMap((item) => (item.kind === "text" && /^[356789]$/.test(item.text) ? item.x : []));
  const runs = items.flatMap((item) => {
    if (item.kind === "curve") return [[item.start.x, item.segments.at(-1)!.to.x] as const];
    return item.kind === "line" && item.y !== item.y2 && item.x !== item.x2
      ? [[item.x, item.x2] as const]
      : [];
  });
  expect(runs).toHaveLength(3);
  expect(frets.filter((x) => runs.some(([from, to]) => x > from && x < to))).toEqual([]);
});

test("a slur ends there as well", () => {
  const model = withFields(song("h@3:5+hammerPullToNext h@3:6"), { "tracks[0].showTablature": false });
  const [sharp] = drawnGlyphs(model, "accidentalSharp");
  const [slur] = drawn(model).filter((item) => item.kind === "curve");
  expect(slur!.segments[0]!.to.x).toBeLessThan(sharp!.x);
});

test.each([
  ["out of a note", "s@3:5+slide=outDown s@3:6 s@3:7 s@3:8 h.", undefined],
  ["into a sharp", "s@3:5 s@3:6 s@3:7 s@3:8 h.", { in: "fromBelow" }],
])("a slide %s touches no other sign, however narrow the bar", (_, text, slide) => {
  const model = withFields(song(text), {
    "tracks[0].showTablature": false,
    "tracks[0].bars[0].voices[0].beats[1].notes[0].slide": slide,
  });
  const primitives = drawn(model, { layoutMode: "horizontal", width: 10 });
  const line = primitives.find(
    (item) => item.kind === "line" && item.role === "main" && item.y !== item.y2 && item.x !== item.x2,
  );
  if (line?.kind !== "line") throw new Error("no slide");
  const isTouched = (item: Primitive) =>
    item.kind === "glyph" && item.x < line.x2 && item.x + glyphAdvance(item.glyph) > line.x;
  expect(primitives.filter(isTouched)).toEqual([]);
});

test("a tie into a chord ends before the fingers that it would cross out", () => {
  const chord = "tracks[0].bars[0].voices[0].beats[1].notes";
  const model = withFields(song("piano: h@C4,G4 h@D4,G4"), {
    [`${chord}[1].tiedToPrevious`]: true,
    [`${chord}[0].fingering`]: { left: "index" },
    [`${chord}[1].fingering`]: { left: "little" },
  });
  const arc = drawn(model).find((item): item is CurvePrimitive => item.kind === "curve")!;
  const [finger] = drawnGlyphs(model, "fingering4");
  expect(arc.segments[0]!.to.x).toBeLessThan(finger!.x);
});

test("an arc over a bar line keeps off the frets before its target", () => {
  const { labels, curves, lines } = arcs("h h@2:5+hammerPullToNext | e@4:5 e@3:5 q@2:7 h");
  expect(bulgesDown(curves[0]!)).toBe(false);
  expect(labels[0]!.y).toBeLessThan(lines[1]!);
});

test("an arc that leaves the tablature only because of the next bar keeps off that bar's number", () => {
  const model = withFields(song("h@1:5 h@3:5+hammerPullToNext | e@2:3,4:3 e@3:7 q h"), {
    "tracks[0].showStandardNotation": false,
  });
  const items = drawn(model);
  const yOf = (content: string, role: string) =>
    items.flatMap((item) =>
      item.kind === "text" && item.text === content && item.role === role ? [item.y] : [],
    );
  const [letter] = yOf("H", "main");
  const [number] = yOf("2", "barNumber");
  expect(number).toBeLessThan(letter! - 1);
});
