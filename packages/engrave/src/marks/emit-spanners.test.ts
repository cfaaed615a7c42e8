import { song, withFields } from "@quavrelle/model/testing";
import type { LinePrimitive, Primitive, TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { EMPTY_PACKING } from "../marks/bands.ts";
import { emitSpanners } from "../marks/emit-spanners.ts";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import { drawn, drawnGlyphs, widthOf } from "../testing.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { SystemSpan } from "../types/marks.ts";

const staff: AlignedStaff = {
  trackIndex: 0,
  kind: "standard",
  top: 20,
  lineGap: 1,
  lineCount: 5,
  lineThickness: 0.13,
  bands: EMPTY_PACKING,
  bandsBelow: EMPTY_PACKING,
};

/**
 * Draws runs in bars of four beats, ten staff spaces apart; a grace note stands one before its beat, and the next
 * column begins `room` behind it.
 */
function emit(...spans: (Pick<SystemSpan, "kind"> & Partial<SystemSpan>)[]): readonly Primitive[] {
  return emitWithRoom(9, ...spans);
}

function emitWithRoom(
  room: number,
  ...spans: (Pick<SystemSpan, "kind"> & Partial<SystemSpan>)[]
): readonly Primitive[] {
  return emitSpanners({
    spans: spans.map((span) => ({
      variant: "",
      voiceIndex: 0,
      fromBar: 0,
      fromBeat: 0,
      toBar: 0,
      toVoice: 0,
      toBeat: 0,
      continuesBefore: false,
      continuesAfter: false,
      ...span,
    })),
    placeOf: (bar, _, beat) => {
      const body = 40 * bar + 10 * beat;
      return { column: body, entry: body - 1, body, notesEnd: body + 2, end: body + room };
    },
    closeTopOf: () => Number.NEGATIVE_INFINITY,
    arcs: [],
    staff,
    systemRight: 100,
    metrics: DEFAULT_ENGRAVE_METRICS,
    pxPerSpace: 1,
  });
}

const texts = (items: readonly Primitive[]) =>
  items.filter((item): item is TextPrimitive => item.kind === "text").map((item) => item.text);
const lines = (items: readonly Primitive[]) =>
  items.filter((item): item is LinePrimitive => item.kind === "line");
const hooks = (items: readonly Primitive[]) => lines(items).filter((item) => item.x === item.x2);

test("palm mutes of two voices over the same beats share one line, which ends behind the last notes", () => {
  const items = emit({ kind: "palmMute", toBeat: 2 }, { kind: "palmMute", voiceIndex: 1, toBeat: 3 });
  expect(texts(items)).toEqual(["P.M."]);
  expect(hooks(items)).toMatchObject([{ x: 32 }]);
  expect(Math.max(...lines(items).map((item) => item.x2))).toBe(32);
});

test("what rings in one voice and then in the other is one run", () => {
  const next = { voiceIndex: 1, fromBeat: 0.3, toBeat: 0.3 };
  expect(texts(emitWithRoom(3, { kind: "letRing" }, { kind: "letRing", ...next }))).toEqual(["let ring"]);
});

test.each([
  ["trill", "ornamentTrill"],
  ["ottava", "ottavaAlta"],
] as const)("%s: its sign begins anew in each voice", (kind, sign) => {
  const next = { voiceIndex: 1, fromBeat: 1, toBeat: 1 };
  const items = emitWithRoom(10, { kind, variant: "8va" }, { kind, variant: "8va", ...next });
  expect(items.filter((item) => item.kind === "glyph" && item.glyph === sign)).toHaveLength(2);
});

test("a label that fills the room of its beat still ends with a hook", () => {
  expect(hooks(emitWithRoom(2, { kind: "palmMute" }))).toHaveLength(1);
});

test.each(["letRing", "harmonicLabel"] as const)(
  "its hook keeps off the label of the next run: %s",
  (kind) => {
    const next = { kind, variant: kind === "letRing" ? "" : "natural", fromBeat: 0.55, toBeat: 0.55 };
    const items = emitWithRoom(3, { kind: "letRing" }, next);
    const [first, second] = items.filter((item): item is TextPrimitive => item.kind === "text");
    const [hook] = hooks(items);
    expect(hook!.x).toBeGreaterThan(first!.x + widthOf("let ring"));
    expect(hook!.x).toBeLessThan(second!.x - 0.4);
  },
);

test("a run that goes on in the next system reaches the right edge without a hook", () => {
  const items = emit({ kind: "letRing", toBeat: 3, continuesAfter: true });
  expect(hooks(items)).toEqual([]);
  expect(Math.max(...lines(items).map((item) => item.x2))).toBeGreaterThan(99);
});

test("a label at the last beat ends inside the system", () => {
  const [label] = emit({
    kind: "palmMute",
    fromBar: 2,
    fromBeat: 2,
    toBar: 2,
    toBeat: 2,
  }) as readonly TextPrimitive[];
  expect(label!.x).toBeLessThan(100 - 2);
});

test.each<[string, Parameters<typeof emit>[0], string | undefined, number]>([
  ["a barre over the whole neck, solid", { kind: "barre", variant: "19:full", toBeat: 3 }, "B XIX", 2],
  ["half a barre", { kind: "barre", variant: "9:half", toBeat: 3 }, "1/2B IX", 2],
  [
    "let ring throughout, without a line",
    { kind: "letRing", variant: "throughout", toBeat: 3 },
    undefined,
    0,
  ],
  [
    "a harmonic on one beat, with a line nonetheless",
    { kind: "harmonicLabel", variant: "natural" },
    "N.H.",
    2,
  ],
])("%s", (_, span, label, lineCount) => {
  const items = emit(span);
  expect(texts(items)).toEqual([label ?? "let ring throughout"]);
  expect(lines(items)).toHaveLength(lineCount);
});

test("an ottava begins at the grace notes of its first beat, low ones below the staff", () => {
  expect(emit({ kind: "ottava", variant: "8va", toBeat: 1 })[0]).toMatchObject({
    glyph: "ottavaAlta",
    x: -1,
  });
  const [low] = emit({ kind: "ottava", variant: "8vb" });
  expect(low!.kind === "glyph" && low!.y).toBeGreaterThan(24);
});

test.each([
  ["that it shifts", "q@C6 q@D6 q@B5 rq"],
  ["that would have one of its own", "rq q@D6+ottava=8va q@B5+ottava=8va rq"],
])("an ottava line ends behind the last note %s, whichever voice has it", (_, lower) => {
  const model = song(`piano: w@E6+ottava=8va / ${lower}`);
  const [hook] = hooks(drawn(model)).toSorted((a, b) => a.y - b.y);
  expect(hook!.x).toBeCloseTo(drawnGlyphs(model, "noteheadBlack").at(-1)!.x + 1.18);
});

test("hairpins open with the sound and are never shorter than a notehead", () => {
  const mouthOf = (variant: string, toBeat: number) => {
    const [hairpin] = emit({ kind: "crescendo", variant, toBeat });
    const [mouth, tip] = hairpin?.kind === "path" ? hairpin.points : [];
    return mouth!.x - tip!.x;
  };
  expect(mouthOf("crescendo", 3)).toBeCloseTo(39 - 0.59);
  expect(mouthOf("decrescendo", 3)).toBeCloseTo(-39 + 0.59);
  expect(mouthOf("crescendo", -1)).toBeCloseTo(1.18);
});

test("a wide vibrato waves with wider strokes, a trill to the end of its beat", () => {
  const glyphs = (items: readonly Primitive[]) => items.map((item) => item.kind === "glyph" && item.glyph);
  expect(new Set(glyphs(emit({ kind: "vibrato", variant: "wide", toBeat: 2 })))).toEqual(
    new Set(["guitarWideVibratoStroke"]),
  );
  expect(glyphs(emit({ kind: "trill" }))).toEqual(["ornamentTrill", ...Array(8).fill("wiggleTrill")]);
  const last = emit({ kind: "trill", fromBar: 2, toBar: 2, fromBeat: 1, toBeat: 1 }).at(-1);
  expect(last?.kind === "glyph" && last.x + 1.08).toBeLessThanOrEqual(100);
});

test("a hairpin that goes on in the next system is open there", () => {
  const openings = (span: Partial<SystemSpan>) => {
    const [first, second] = emit({ kind: "crescendo", variant: "crescendo", toBeat: 3, ...span });
    if (first?.kind === "path") return [0, first.points[2]!.y - first.points[0]!.y];
    if (first?.kind !== "line" || second?.kind !== "line") throw new Error("no hairpin");
    return [second.y - first.y, second.y2 - first.y2];
  };
  const [closed, full] = openings({}) as [number, number];
  const [, before] = openings({ continuesAfter: true }) as [number, number];
  const [after, end] = openings({ continuesBefore: true }) as [number, number];
  expect(closed).toBe(0);
  expect(before).toBeLessThan(full);
  expect(after).toBeGreaterThan(0);
  expect(after).toBeLessThan(before);
  expect(end).toBeCloseTo(full);
});

test.each([
  ["F# to G# in G major", 1, "1:2", 4, ["accidentalSharp"]],
  ["F# to G in G major", 1, "1:2", 3, []],
  ["B to C# in C major", 0, "2:0", 2, ["accidentalSharp"]],
  ["E to F in D major", 2, "1:0", 1, ["accidentalNatural"]],
  ["D down to C# in C major", 0, "2:3", 2, ["accidentalSharp"]],
  ["E to G in C major, which the fret says", 0, "1:0", 3, []],
])("an accidental stands over a trill that leaves the key: %s", (_, accidentals, note, fret, signs) => {
  const model = withFields(song(`w@${note}`), {
    "tracks[0].showTablature": false,
    "masterBars[0].keySignature": { accidentals, mode: "major" },
    "tracks[0].bars[0].voices[0].beats[0].notes[0].trill": { fret, speed: "sixteenth" },
  });
  const [trill] = drawnGlyphs(model, "ornamentTrill");
  const above = drawnGlyphs(model, "accidentalSharp", "accidentalNatural", "accidentalFlat").filter(
    ({ y }) => y < trill!.y,
  );
  expect(above.map(({ glyph }) => glyph)).toEqual(signs);
});
