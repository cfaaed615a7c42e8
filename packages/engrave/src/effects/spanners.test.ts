/*
 * Checks how beats are gathered into runs of held techniques and in which bands those runs take
 * room. Songs are written in a short notation and measured for one kind of staff, and the runs of
 * the first bar are turned into strings for comparison.
 */
import type { SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { measuredBars } from "../testing.ts";
import type { StaffKind } from "../types/context.ts";

/** The runs of the first bar: "kind variant: first-last", with a tilde at an end that meets the bar line. */
const runsOf = (model: SongModel, kind: StaffKind): readonly string[] =>
  measuredBars(model, kind)[0]!.spanners.spans.map((span) => {
    const from = `${span.fromBarStart ? "~" : ""}${span.fromBeat}`;
    const to = `${span.toBeat}${span.toBarEnd ? "~" : ""}`;
    return `${span.kind} ${span.variant}: ${from}-${to}`;
  });

// The plain variant is the empty string, hence the space before the colon. In the vibrato case
// beats 0 and 1 share a variant and beat 2 does not, so two runs come out, and only the second
// touches the bar's end.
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
  // One run is a hairpin and one an 8vb, so two of the six bands below are filled; the indexes
  // follow the numbering of the bands.
  expect(below.map((height) => height > 0)).toEqual([false, false, true, false, true, false]);
  expect(above.flatMap((height, band) => (height > 0 ? [band] : []))).toEqual([18]);
});
