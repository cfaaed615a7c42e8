import { type BarModel, type BeatModel, compact, type SimileMark } from "@quavrelle/model";
import type { GlyphName, Primitive } from "@quavrelle/paint";
import { centeredGlyph } from "../draw.ts";
import { staffCenter } from "../staves.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import type { MeasureMark } from "../types/marks.ts";

/** The sign of a bar that repeats earlier ones. */
export const simile: MeasureMark = (_, { simileMark }) => {
  const layout = measureSimile(simileMark);
  return layout && { bands: [], emit: (scene) => emitSimile(layout, scene) };
};

/** A bar as its simile mark leaves it: nothing of its own sounds, but words and chords may stand over the sign. */
export const underSimile = (bar: BarModel): BarModel => ({
  ...bar,
  voices: bar.voices.map(({ beats }) => ({
    beats: beats.map(({ duration, dots, tuplet, text, chord, lyrics, timer, showTimer }) =>
      compact<BeatModel>({
        duration,
        dots,
        tuplet,
        text,
        chord,
        lyrics,
        timer,
        showTimer,
        isRest: true,
        notes: [],
      }),
    ),
  })),
});

/** The sign of a double simile stands between its two bars, so the second one cannot open a system. */
export const canStartSystem = (mark: SimileMark | undefined): boolean => mark !== "secondOfDouble";

interface SimileLayout {
  readonly glyph: GlyphName;
  readonly placement: "barCenter" | "barStart";
}

/** Null also for the first bar of a double simile, which is blank. */
function measureSimile(mark: SimileMark | undefined): SimileLayout | null {
  if (mark === "simple") return { glyph: "repeat1Bar", placement: "barCenter" };
  if (mark === "secondOfDouble") return { glyph: "repeat2Bars", placement: "barStart" };
  return null;
}

function emitSimile(
  { glyph, placement }: SimileLayout,
  { bar, staff, pxPerSpace }: StaffBarScene,
): readonly Primitive[] {
  const x = placement === "barCenter" ? bar.middleX : bar.x;
  return [centeredGlyph(glyph, x, staffCenter(staff), pxPerSpace)];
}
