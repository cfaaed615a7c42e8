import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { resolveSystemSpans, spannersAcross } from "../marks/spanners.ts";
import { measuredBars } from "../testing.ts";
import type { StaffKind } from "../types/context.ts";

/** The runs of the first bar: "kind variant: first-last", with a tilde at an end that meets the bar line. */
const runsOf = (model: SongModel, kind: StaffKind): readonly string[] =>
  measuredBars(model, kind)[0]!.spanners.spans.map((span) => {
    const from = `${span.fromBarStart ? "~" : ""}${span.fromBeat}`;
    const to = `${span.toBeat}${span.toBarEnd ? "~" : ""}`;
    return `${span.kind} ${span.variant}: ${from}-${to}`;
  });

test.each<[string, string, StaffKind, string[]]>([
  ["a run of palm mutes", "q q+isPalmMute q+isPalmMute q+isPalmMute", "tab", ["palmMute : 1-3~"]],
  ["a rest ends it", "q+isPalmMute rq h+isPalmMute", "tab", ["palmMute : ~0-0", "palmMute : 2-2~"]],
  [
    "a wider vibrato is a new run",
    "q+vibrato=slight q+vibrato=slight h+vibrato=wide",
    "standard",
    ["vibrato slight: ~0-1", "vibrato wide: 2-2~"],
  ],
  ["a harmonic", "q h+harmonic=pinch q", "tab", ["harmonicLabel pinch: 1-1"]],
  ["a hairpin", "q+crescendo=crescendo q+crescendo=crescendo h", "standard", ["crescendo crescendo: ~0-1"]],
  ["an unknown word", "h+crescendo=louder h+ottava=9va", "standard", []],
  ["every voice has its own", "w+isLetRing / w+isLetRing", "tab", ["letRing : ~0-0~", "letRing : ~0-0~"]],
])("%s", (_, notation, kind, expected) => expect(runsOf(song(notation), kind)).toEqual(expected));

test("a track that always lets ring says so throughout, also over rests", () => {
  const model = withFields(song("q rq h"), { "tracks[0].autoLetRing": true });
  expect(runsOf(model, "tab")).toEqual(["letRing throughout: ~0-2~"]);
});

test("hairpins and low ottavas take room below the staff, all else above", () => {
  const [bar] = measuredBars(song("h+crescendo=crescendo+ottava=8vb h+ottava=8va"), "standard");
  const { above, below } = bar!.spanners;
  expect(below.map((height) => height > 0)).toEqual([false, false, true, false, true, false]);
  expect(above.flatMap((height, band) => (height > 0 ? [band] : []))).toEqual([18]);
});

/** "<1.0-2.3>" runs from the first beat of bar 1 to the fourth of bar 2, and goes on before and after. */
function spansOf(text: string, firstBar: number, lastBar: number) {
  const spans = resolveSystemSpans(measuredBars(song(text), "tab"), firstBar, lastBar);
  return spans
    .map(
      ({ fromBar, fromBeat, toBar, toBeat, continuesBefore, continuesAfter }) =>
        `${continuesBefore ? "<" : ""}${fromBar}.${fromBeat}-${toBar}.${toBeat}${continuesAfter ? ">" : ""}`,
    )
    .join(" ");
}

const MUTED = "h h+isPalmMute | w+isPalmMute | h+isPalmMute h | q q+isPalmMute q q+isPalmMute | w";

test.each([
  ["joined over bar lines", 0, 4, "0.1-2.0 3.1-3.1 3.3-3.3"],
  ["cut at a system's end", 0, 0, "0.1-0.1>"],
  ["cut at both ends", 1, 1, "<1.0-1.0>"],
  ["brought to its end", 2, 3, "<2.0-2.0 3.1-3.1 3.3-3.3"],
])("a held technique is %s", (_, firstBar, lastBar, spans) => {
  expect(spansOf(MUTED, firstBar, lastBar)).toBe(spans);
});

test("a system knows by its key that its neighbour's end of a run has changed", () => {
  const keyOf = (text: string) => spannersAcross(measuredBars(song(text), "tab"), 1, 1);
  expect(keyOf("w | w+isPalmMute | w")).toBe(keyOf("w | w | w"));
  expect(keyOf("w+isPalmMute | w+isPalmMute | w")).not.toBe(keyOf("w | w+isPalmMute | w"));
});
