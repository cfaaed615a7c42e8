import type { SongModel } from "@quavrelle/model";
import { type GlyphName, type GlyphPrimitive, type Primitive, placedPrimitives } from "@quavrelle/paint";
import { expect } from "vitest";
import { textWidth } from "./draw.ts";
import { engrave } from "./engrave.ts";
import { DEFAULT_ENGRAVE_METRICS } from "./metrics.ts";
import { defaultEngraveOptions, type EngraveOptions } from "./options.ts";
import type { StaffKind } from "./types/context.ts";
import type { EngravedDocument } from "./types/document.ts";
import type { EffectContext } from "./types/marks.ts";
import type { MeasuredBar } from "./types/measured.ts";

/** Test helpers of this package. One pixel is one staff space, so that what is drawn reads like the rules. */
const OPTIONS = defaultEngraveOptions({
  width: 400,
  metrics: { ...DEFAULT_ENGRAVE_METRICS, staffSpace: 1 },
});

/** The width that a text is given, at the size of most texts around a staff. */
export const widthOf = (text: string, size = 1.2): number =>
  textWidth(text, size, DEFAULT_ENGRAVE_METRICS.textAdvanceRatios);

/** The measured bars of the first staff of a kind. */
export function measuredBars(song: SongModel, kind: StaffKind): readonly MeasuredBar[] {
  const { lanes } = engrave(song, OPTIONS).session;
  return lanes.find((lane) => lane.kind === kind)!.measurements;
}

/** What the marks around a staff of a track with notation and tablature depend on. */
export const effectContext = (staffKind: StaffKind): EffectContext => ({
  staffKind,
  trackStaves: "both",
  hasSlashes: false,
  hideDynamics: false,
  chordDiagramsInScore: false,
  autoLetRing: false,
  widestText: 70,
  previousDynamics: undefined,
  leadingDynamics: undefined,
  clefs: undefined,
});

/** Everything that a song is drawn with, in painting order. */
export function drawn(song: SongModel, options: Partial<EngraveOptions> = {}): readonly Primitive[] {
  return primitivesOf(engrave(song, { ...OPTIONS, ...options }).document);
}

/** Everything that a document is drawn with: its systems, then what belongs to its pages. */
export const primitivesOf = ({ systems, pages }: EngravedDocument): readonly Primitive[] =>
  [...systems, ...pages].flatMap(({ segments }) => placedPrimitives(segments));

/** The glyphs of some names among them. */
export const drawnGlyphs = (song: SongModel, ...names: readonly GlyphName[]): readonly GlyphPrimitive[] =>
  drawn(song).filter((item) => item.kind === "glyph" && names.includes(item.glyph)) as GlyphPrimitive[];

/** As texts, documents compare much faster; `toEqual` then says where they differ. */
export function expectSameDocument(actual: EngravedDocument, expected: EngravedDocument): void {
  const [one, other] = [actual, expected].map(withPlaces);
  if (JSON.stringify(one) !== JSON.stringify(other)) expect(one).toEqual(other);
}

/** With the places and spans of all beats, which are only found when someone asks. */
const withPlaces = (document: EngravedDocument) => ({
  ...document,
  addressIndex: document.addressIndex.tracks.map(({ staves }) =>
    staves.map((staff) =>
      document.systems.flatMap(({ firstBar, lastBar }) =>
        Array.from({ length: lastBar - firstBar + 1 }, (_, offset) => staff.voicesIn(firstBar + offset)),
      ),
    ),
  ),
  spans: document.hitIndex.systems.map(({ bars }) =>
    bars.map(({ staves }) => staves.map(({ voices }) => voices)),
  ),
});
