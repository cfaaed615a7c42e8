/*
 * Collects what single beats show besides their notes and works out the room it needs. Symbols go
 * into bands above or below the staff, from the dynamics, the string numbers and a table of rules
 * that is filtered by the staves being drawn; each one raises its band through a shared helper.
 * Marks such as tremolos and strums are listed apart, without a band of their own. A bar with
 * neither gives one shared empty result.
 */
import type { BarModel, BeatModel } from "@quavrelle/model";
import { type GlyphName, isGlyphName } from "@quavrelle/paint";
import { glyphHeight } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsNoteheads, drawsOnStaves, tabRhythmOffset } from "../staff-kinds.ts";
import { NO_BANDS_ABOVE, NO_BANDS_BELOW } from "../system/bands.ts";
import { AboveBand, BelowBand } from "../types/bands.ts";
import type { BandEffect, BandPlace, BarEffects, EffectMark, EffectSymbol } from "../types/effects.ts";
import type { StaffFilter } from "../types/staff.ts";
import type { EffectContext } from "./context.ts";
import { shownDynamics } from "./dynamics.ts";
import { raise } from "./raise.ts";
import { shownStringNumbers } from "./string-numbers.ts";

/**
 * The frame is the glyph whose height is measured in place of the drawn one; by default they are
 * the same.
 */
const glyphSymbol = (glyph: GlyphName, scale = 1, frame = glyph): EffectSymbol => ({
  kind: "glyph",
  glyph,
  scale,
  frame,
});
const textSymbol = (text: string): EffectSymbol => ({ kind: "text", text });

/** Glyphs by the song's words. A word that a file made up has none, and nothing is drawn for it. */
type Vocabulary = ReadonlyMap<unknown, EffectSymbol>;

const vocabulary = (glyphs: Readonly<Record<string, GlyphName>>, frame?: GlyphName): Vocabulary =>
  new Map(Object.entries(glyphs).map(([word, name]) => [word, glyphSymbol(name, 1, frame)]));

/**
 * With one frame for the whole set, each level takes the height of dynamicMF, whatever the ink of
 * its own glyph.
 */
const DYNAMICS = vocabulary(
  {
    ppp: "dynamicPPP",
    pp: "dynamicPP",
    p: "dynamicPiano",
    mp: "dynamicMP",
    mf: "dynamicMF",
    f: "dynamicForte",
    ff: "dynamicFF",
    fff: "dynamicFFF",
  },
  "dynamicMF",
);

const FADES = vocabulary({
  fadeIn: "guitarFadeIn",
  fadeOut: "guitarFadeOut",
  volumeSwell: "guitarVolumeSwell",
});

const PICK_STROKES = vocabulary({ up: "stringsUpBow", down: "stringsDownBow" });

const WAHS = vocabulary({ open: "guitarOpenPedal", closed: "guitarClosePedal" });

/**
 * Only the first note of a beat that has an ornament is looked up; if its word is unknown, the
 * beat shows none.
 */
const ORNAMENTS = vocabulary({
  turn: "ornamentTurn",
  invertedTurn: "ornamentTurnInverted",
  upperMordent: "ornamentShortTrill",
  lowerMordent: "ornamentMordent",
});

/**
 * Plain glyph names instead of symbols, because tremolos become marks and are not placed in a
 * band.
 */
const TREMOLOS: ReadonlyMap<unknown, GlyphName> = new Map([
  ["eighth", "tremolo1"],
  ["sixteenth", "tremolo2"],
  ["thirtySecond", "tremolo3"],
]);

const GOLPE = glyphSymbol("guitarGolpe");
const LEFT_HAND_TAP = glyphSymbol("guitarLeftHandTapping");
const SLAP = textSymbol("S");
const POP = textSymbol("P");
const TAP = textSymbol("T");

/**
 * A beat gets one letter at most: slap wins over pop, and pop over tap.
 */
function strokeOf({ slap, pop, tap }: BeatModel): EffectSymbol | undefined {
  if (slap) return SLAP;
  if (pop) return POP;
  return tap ? TAP : undefined;
}

interface SymbolRule extends BandPlace {
  readonly staves: StaffFilter;
  readonly symbolOf: (beat: BeatModel) => EffectSymbol | undefined;
}

const above = (
  band: keyof typeof AboveBand,
  staves: StaffFilter,
  symbolOf: SymbolRule["symbolOf"],
): SymbolRule => ({ side: "above", band: AboveBand[band], staves, symbolOf });

const DYNAMICS_PLACE: BandPlace = { side: "below", band: BelowBand.dynamics };
const STRING_NUMBER_PLACE: BandPlace = { side: "above", band: AboveBand.stringNumber };

/** What a beat shows at most once. */
const BEAT_SYMBOLS: readonly SymbolRule[] = [
  above("fade", "tab", (beat) => FADES.get(beat.fade)),
  above("pickStroke", "tab", (beat) => PICK_STROKES.get(beat.pickStroke)),
  above("wah", "standard", (beat) => WAHS.get(beat.wah)),
  {
    side: "below",
    band: BelowBand.golpeThumb,
    staves: "standard",
    symbolOf: (beat) => (beat.golpe === "thumb" ? GOLPE : undefined),
  },
  above("golpe", "standard", (beat) => (beat.golpe === "finger" ? GOLPE : undefined)),
  above("tap", "both", strokeOf),
  above("ornament", "standard", ({ notes }) => ORNAMENTS.get(notes.find((note) => note.ornament)?.ornament)),
  above("leftHandTap", "both", ({ notes }) =>
    notes.some((note) => note.isTapping) ? LEFT_HAND_TAP : undefined,
  ),
];

const NO_EFFECTS: BarEffects = { bands: [], marks: [], above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

/**
 * Adds the marks of one beat to the list it is given; one beat can add a tremolo, a dead slap and
 * a strum together.
 */
function collectMarks(
  beat: BeatModel,
  voiceIndex: number,
  beatIndex: number,
  context: EffectContext,
  marks: EffectMark[],
): void {
  const tremolo = TREMOLOS.get(beat.tremoloPicking);
  if (tremolo) marks.push({ voiceIndex, beatIndex, mark: { kind: "tremolo", glyph: tremolo } });
  if (beat.deadSlapped) marks.push({ voiceIndex, beatIndex, mark: { kind: "deadSlap" } });
  if (!beat.strum) return;
  const { direction } = beat.strum;
  const isArpeggio = direction === "arpeggioUp" || direction === "arpeggioDown";
  // Arpeggios are kept for any staff, other strums only where a tablature is drawn.
  if (isArpeggio || drawsOnStaves("tab", context)) {
    marks.push({ voiceIndex, beatIndex, mark: { kind: "strum", direction } });
  }
}

/** The symbols and marks that stand at single beats: dynamics, pick strokes, ornaments, strums ... */
export function measureBarEffects(
  bar: BarModel,
  context: EffectContext,
  metrics: EngraveMetrics,
): BarEffects {
  const bands: BandEffect[] = [];
  const marks: EffectMark[] = [];
  const heights = { above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

  const add = (
    { side, band }: BandPlace,
    voiceIndex: number,
    beatIndex: number,
    symbol: EffectSymbol,
    stack = 0,
  ) => {
    // Text has a fixed height; a glyph takes that of its frame, scaled.
    const height = symbol.kind === "text" ? metrics.effectTextSize : glyphHeight(symbol.frame) * symbol.scale;
    // Room for this symbol and those between it and the staff: at stack 1, height 1.5 and padding
    // 0.5 it is 2 * 2 = 4. The band keeps the largest such value, so symbols at different beats do
    // not add up.
    const room = (stack + 1) * (height + metrics.effectBandPadding);
    heights[side] = raise(heights[side], band, room);
    bands.push({ voiceIndex, beatIndex, side, band, symbol, stack });
  };

  const showsStandard = drawsOnStaves("standard", context);
  if (showsStandard && !context.hideDynamics) {
    for (const { voiceIndex, beatIndex, level, stack } of shownDynamics(bar, context.previousDynamics)) {
      const symbol = DYNAMICS.get(level);
      if (symbol) add(DYNAMICS_PLACE, voiceIndex, beatIndex, symbol, stack);
    }
  }
  if (showsStandard) {
    for (const { voiceIndex, beatIndex, string, stack } of shownStringNumbers(bar)) {
      const glyph = `guitarString${string}`;
      // A string without a glyph of its own is passed over; the other numbers keep their stacks.
      if (!isGlyphName(glyph)) continue;
      const symbol = glyphSymbol(glyph, metrics.stringNumberScale);
      add(STRING_NUMBER_PLACE, voiceIndex, beatIndex, symbol, stack);
    }
  }
  // Depends on the staff alone, so the filter runs once for the bar instead of at each beat.
  const rules = BEAT_SYMBOLS.filter((rule) => drawsOnStaves(rule.staves, context));
  for (const [voiceIndex, { beats }] of bar.voices.entries()) {
    for (const [beatIndex, beat] of beats.entries()) {
      for (const rule of rules) {
        const symbol = rule.symbolOf(beat);
        if (symbol) add(rule, voiceIndex, beatIndex, symbol);
      }
      collectMarks(beat, voiceIndex, beatIndex, context, marks);
    }
  }
  if (bands.length === 0 && marks.length === 0) return NO_EFFECTS;

  // The strokes of a tremolo stand where the stems of a tablature do, also under notes without a stem.
  if (!drawsNoteheads(context.staffKind) && marks.some(({ mark }) => mark.kind === "tremolo")) {
    // Tremolo marks raised no band in collectMarks, so their room is claimed here; raise leaves
    // the band alone if it is already as high.
    heights.below = raise(heights.below, BelowBand.notes, tabRhythmOffset(metrics) + metrics.stemLength);
  }
  return { bands, marks, ...heights };
}
