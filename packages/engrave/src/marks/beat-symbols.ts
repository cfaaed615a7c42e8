import {
  type BarModel,
  type BeatModel,
  beatStarts,
  type Dynamics,
  type Fade,
  type Ornament,
  type PickStroke,
  type StrumDirection,
  type Wah,
} from "@quavrelle/model";
import {
  type GlyphName,
  type GlyphPrimitive,
  glyphMetrics,
  isGlyphName,
  type Primitive,
} from "@quavrelle/paint";
import { glyph, glyphHeight, glyphInk, line } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { BeatLookup, BeatPlace } from "../places.ts";
import { tremoloGlyph } from "../rhythm/stems.ts";
import { rowBeatAt, type TabRow } from "../rhythm/tab-row.ts";
import {
  drawsForStrumming,
  drawsNoteheads,
  drawsOnStaves,
  staffBottomOf,
  staffCenter,
  tabRhythmOffset,
} from "../staves.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { StaffFilter } from "../types/context.ts";
import {
  AboveBand,
  type BandEffect,
  type BandPlace,
  type BarEffects,
  BelowBand,
  type EffectContext,
  type EffectMark,
  type EffectSymbol,
} from "../types/marks.ts";
import { bandGlyph, bandLine, bandText, NO_BANDS_ABOVE, NO_BANDS_BELOW, raise } from "./bands.ts";
import type { CloseTop } from "./close-marks.ts";
import { fitLevels, shownDynamics, type WantedLevel } from "./dynamics.ts";
import { emitStrum } from "./strum.ts";

/**
 * The symbols and marks that stand at single beats: dynamics, pick strokes, ornaments, strums ... Those of stems are the
 * row's where two voices share one.
 */
export function measureBarEffects(
  bar: BarModel,
  context: EffectContext,
  metrics: EngraveMetrics,
  tabRow: TabRow | undefined,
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
    const height = symbol.kind === "text" ? metrics.effectTextSize : glyphHeight(symbol.frame) * symbol.scale;
    const room = (stack + 1) * (height + metrics.effectBandPadding);
    heights[side] = raise(heights[side], band, room);
    bands.push({ voiceIndex, beatIndex, side, band, symbol, stack });
  };

  const showsStandard = drawsOnStaves("standard", context);
  if (showsStandard && !context.hideDynamics) {
    for (const { voiceIndex, beatIndex, level, stack } of shownDynamics(
      bar,
      context.previousDynamics,
      context.leadingDynamics,
    )) {
      const symbol = DYNAMICS.get(level);
      if (symbol) add(DYNAMICS_PLACE, voiceIndex, beatIndex, symbol, stack);
    }
  }
  if (showsStandard) {
    for (const { voiceIndex, beatIndex, string, stack } of shownStringNumbers(bar)) {
      const glyph = `guitarString${string}`;
      if (!isGlyphName(glyph)) continue;
      const symbol = glyphSymbol(glyph, metrics.stringNumberScale);
      add(STRING_NUMBER_PLACE, voiceIndex, beatIndex, symbol, stack);
    }
  }
  const rules = BEAT_SYMBOLS.filter(({ staves, isForStrumming }) =>
    (isForStrumming ? drawsForStrumming : drawsOnStaves)(staves, context),
  );
  for (const [voiceIndex, { beats }] of bar.voices.entries()) {
    for (const [beatIndex, beat] of beats.entries()) {
      for (const rule of rules) {
        const symbol = rule.symbolOf(beat);
        if (symbol) add(rule, voiceIndex, beatIndex, symbol);
      }
      const stemmed = tabRow ? rowBeatAt(tabRow, { voiceIndex, beatIndex }) : beat;
      const strokes = stemmed && tremoloGlyph(stemmed);
      if (strokes) marks.push({ voiceIndex, beatIndex, mark: { kind: "tremolo", glyph: strokes } });
      collectMarks(beat, voiceIndex, beatIndex, context, marks);
    }
  }
  if (bands.length === 0 && marks.length === 0) return NO_EFFECTS;

  // The strokes of a tremolo stand where the stems of a tablature do, also under notes without a stem.
  if (!drawsNoteheads(context.staffKind) && marks.some(({ mark }) => mark.kind === "tremolo")) {
    heights.below = raise(heights.below, BelowBand.notes, tabRhythmOffset(metrics) + metrics.stemLength);
  }
  return { bands, marks, ...heights };
}

function collectMarks(
  beat: BeatModel,
  voiceIndex: number,
  beatIndex: number,
  context: EffectContext,
  marks: EffectMark[],
): void {
  if (beat.deadSlapped) marks.push({ voiceIndex, beatIndex, mark: { kind: "deadSlap" } });
  if (!beat.strum) return;
  const { direction } = beat.strum;
  const isArpeggio = direction === "arpeggioUp" || direction === "arpeggioDown";
  if (isArpeggio || drawsOnStaves("tab", context)) {
    marks.push({ voiceIndex, beatIndex, mark: { kind: "strum", direction } });
  }
}

const NO_EFFECTS: BarEffects = { bands: [], marks: [], above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

/** The band symbols of a staff bar, then its marks. */
export function emitEffects(context: EffectEmitContext): readonly Primitive[] {
  return [...emitBandEffects(context), ...context.effects.marks.flatMap((mark) => emitMark(mark, context))];
}

/** Pixels from the system's top. Lookups give undefined for a beat that was not drawn. */
interface EffectEmitContext {
  readonly effects: BarEffects;
  readonly placeOf: BeatLookup<BeatPlace>;
  readonly closeTopOf: CloseTop;
  readonly spanOf: BeatLookup<NotesSpan>;
  /** No lookup at all on tablature. */
  readonly stemSpanOf: BeatLookup<StemSpan> | undefined;
  readonly staff: AlignedStaff;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** The height of a beat's notes. */
interface NotesSpan {
  readonly top: number;
  readonly bottom: number;
}

/** The ends of a stem. */
interface StemSpan {
  readonly foot: number;
  readonly tip: number;
  /** As half notes have it under a tablature. */
  readonly isShort?: boolean;
}

/** Symbols stand over the middle of their notes, levels as near to it as they have room. */
function emitBandEffects(context: EffectEmitContext): readonly Primitive[] {
  const rows = new Map<number, LevelInRow[]>();
  const symbols = context.effects.bands.flatMap((effect) => {
    const drawn = emitBandEffect(effect, context);
    for (const symbol of isDynamics(effect) ? drawn : []) {
      if (symbol.kind !== "glyph") continue;
      // The hooks of an f reach farther than the room that it takes.
      const { left, right } = glyphInk(symbol);
      const level = { symbol, name: `${effect.voiceIndex} ${symbol.glyph}`, x: left, width: right - left };
      rows.set(effect.stack, [...(rows.get(effect.stack) ?? []), level]);
    }
    return drawn;
  });
  const places = new Map<Primitive, number | undefined>();
  for (const row of rows.values()) {
    const xs = fitLevels(row, LEVEL_GAP * context.pxPerSpace);
    for (const [index, { symbol, x }] of row.entries()) {
      const fitted = xs[index];
      places.set(symbol, fitted === undefined ? undefined : symbol.x + fitted - x);
    }
  }
  return symbols.flatMap((symbol) => {
    const x = places.get(symbol);
    if (x !== undefined) return { ...symbol, x };
    return places.has(symbol) ? [] : symbol;
  });
}

/** Between the ink of two levels, in staff spaces: the letters of one touch. */
const LEVEL_GAP = 0.3;

interface LevelInRow extends WantedLevel {
  readonly symbol: GlyphPrimitive;
}

function emitBandEffect(effect: BandEffect, context: EffectEmitContext): readonly Primitive[] {
  const { staff, metrics, pxPerSpace: px } = context;
  const { side, symbol } = effect;
  const place = context.placeOf(effect.voiceIndex, effect.beatIndex);
  if (!place) return [];
  const { middle } = place;
  const gap = metrics.effectBandPadding * px;
  if (symbol.kind === "text") {
    const textSize = metrics.effectTextSize * px;
    return [
      { ...bandText(symbol.text, middle, bandLine(staff, effect, gap), textSize, side), anchor: "middle" },
    ];
  }
  const size = symbol.scale * px;
  const { bbox } = glyphMetrics(symbol.glyph);
  const x = middle - ((bbox.x0 + bbox.x1) / 2) * size;
  const stackOffset = effect.stack * (glyphHeight(symbol.frame) * size + gap);
  const bandY = bandLine(staff, effect, gap + stackOffset);
  const lineY = isOrnament(effect) ? Math.max(bandY, closeTopOf(effect, context) - gap) : bandY;
  const { y } = bandGlyph(symbol.frame, x, lineY, size, side);
  return [glyph(symbol.glyph, x, y, size)];
}

const closeTopOf = ({ voiceIndex, beatIndex, band }: BandEffect, context: EffectEmitContext): number =>
  context.closeTopOf({ voiceIndex, fromBeat: beatIndex, toBeat: beatIndex }, band);

const isOrnament = ({ side, band }: BandEffect): boolean => side === "above" && band === AboveBand.ornament;
const isDynamics = ({ side, band }: BandEffect): boolean => side === "below" && band === BelowBand.dynamics;

function emitMark(
  { mark, voiceIndex, beatIndex }: EffectMark,
  context: EffectEmitContext,
): readonly Primitive[] {
  const place = context.placeOf(voiceIndex, beatIndex);
  if (!place) return [];
  if (mark.kind === "deadSlap") return emitDeadSlap(place.body, context);
  const notes = context.spanOf(voiceIndex, beatIndex);
  if (mark.kind === "strum") return emitStrumOf(mark.direction, place.column, notes, context);
  return emitTremolo(mark, place, notes, context.stemSpanOf?.(voiceIndex, beatIndex), context);
}

/**
 * The strokes of a tremolo cross the stem half-way between the notes and its tip. A whole note carries them where
 * its stem would be, towards the middle of the staff. From a short stem they hang: across it, they would hide that it
 * is short.
 */
function emitTremolo(
  { glyph: strokes }: Extract<EffectMark["mark"], { kind: "tremolo" }>,
  place: BeatPlace,
  notes: NotesSpan | undefined,
  stem: StemSpan | undefined,
  { staff, metrics, pxPerSpace: px }: EffectEmitContext,
): readonly Primitive[] {
  const stemMiddle = (metrics.stemLength / 2) * px;
  if (stem?.isShort) {
    return [glyph(strokes, place.stem, stem.tip + (glyphHeight(strokes) / 2 - HELD_BY_STEM) * px, px)];
  }
  if (stem) {
    // The heads of a chord cover the stem between them.
    const covered = notes && drawsNoteheads(staff.kind) ? notes.bottom - notes.top : 0;
    const free = stem.foot + Math.sign(stem.tip - stem.foot) * covered;
    return [glyph(strokes, place.stem, (free + stem.tip) / 2, px)];
  }
  if (!drawsNoteheads(staff.kind)) {
    const y = staffBottomOf(staff) + tabRhythmOffset(metrics) * px + stemMiddle;
    return [glyph(strokes, place.middle, y, px)];
  }
  if (!notes) return [];
  const isHigh = notes.top + notes.bottom < 2 * staffCenter(staff);
  return [glyph(strokes, place.middle, isHigh ? notes.bottom + stemMiddle : notes.top - stemMiddle, px)];
}

/** How much of the strokes lies on the short stem from which they hang, in staff spaces. */
const HELD_BY_STEM = 0.5;

/** A cross through the whole staff. */
function emitDeadSlap(x: number, { staff, metrics, pxPerSpace: px }: EffectEmitContext): Primitive[] {
  const right = x + metrics.deadSlapWidth * px;
  const bottom = staffBottomOf(staff);
  const thickness = metrics.deadSlapThickness * px;
  return [line(x, staff.top, right, bottom, thickness), line(x, bottom, right, staff.top, thickness)];
}

function emitStrumOf(
  direction: StrumDirection,
  left: number,
  notes: NotesSpan | undefined,
  { staff, metrics, pxPerSpace: px }: EffectEmitContext,
): readonly Primitive[] {
  const span = notes ?? { top: staff.top, bottom: staffBottomOf(staff) };
  return emitStrum(left + (metrics.strumArrowSize * px) / 2, direction, span, metrics, px);
}

interface StringNumberMark {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly string: number;
  /** Counts the numbers between this one and the staff. */
  readonly stack: number;
}

const NO_MARKS: readonly StringNumberMark[] = [];

/**
 * The string numbers that a bar writes. Those of one moment stand on top of each other in the order of the strings,
 * whatever their voices, and each of them once.
 */
function shownStringNumbers(bar: BarModel): readonly StringNumberMark[] {
  const isShown = bar.voices.some(({ beats }) =>
    beats.some(({ notes }) => notes.some((note) => note.showStringNumber)),
  );
  if (!isShown) return NO_MARKS;
  const moments = new Map<number, Omit<StringNumberMark, "stack">[]>();
  for (const [voiceIndex, voice] of bar.voices.entries()) {
    const starts = beatStarts(voice);
    for (const [beatIndex, { notes }] of voice.beats.entries()) {
      for (const { showStringNumber, string } of notes) {
        if (!showStringNumber || string === undefined) continue;
        const marks = moments.get(starts[beatIndex]!) ?? [];
        if (!marks.some((mark) => mark.string === string)) marks.push({ voiceIndex, beatIndex, string });
        moments.set(starts[beatIndex]!, marks);
      }
    }
  }
  return [...moments.values()].flatMap((marks) =>
    marks.sort((a, b) => b.string - a.string).map((mark, stack) => ({ ...mark, stack })),
  );
}

const glyphSymbol = (glyph: GlyphName, scale = 1, frame = glyph): EffectSymbol => ({
  kind: "glyph",
  glyph,
  scale,
  frame,
});
const textSymbol = (text: string): EffectSymbol => ({ kind: "text", text });

/** Glyphs by the song's words. A word that a file made up has none, and nothing is drawn for it. */
type Vocabulary = ReadonlyMap<unknown, EffectSymbol>;

const vocabulary = <Word extends string>(
  glyphs: Readonly<Record<Word, GlyphName>>,
  frame?: GlyphName,
): Vocabulary =>
  new Map(Object.entries<GlyphName>(glyphs).map(([word, name]) => [word, glyphSymbol(name, 1, frame)]));

const DYNAMICS = vocabulary<Dynamics>(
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

const FADES = vocabulary<Fade>({
  fadeIn: "guitarFadeIn",
  fadeOut: "guitarFadeOut",
  volumeSwell: "guitarVolumeSwell",
});

const PICK_STROKES = vocabulary<PickStroke>({ up: "stringsUpBow", down: "stringsDownBow" });

const WAHS = vocabulary<Wah>({ open: "guitarOpenPedal", closed: "guitarClosePedal" });

const ORNAMENTS = vocabulary<Ornament>({
  turn: "ornamentTurn",
  invertedTurn: "ornamentTurnInverted",
  upperMordent: "ornamentShortTrill",
  lowerMordent: "ornamentMordent",
});

const GOLPE = glyphSymbol("guitarGolpe");
const LEFT_HAND_TAP = glyphSymbol("guitarLeftHandTapping");
const SLAP = textSymbol("S");
const POP = textSymbol("P");
const TAP = textSymbol("T");

function strokeOf({ slap, pop, tap }: BeatModel): EffectSymbol | undefined {
  if (slap) return SLAP;
  if (pop) return POP;
  return tap ? TAP : undefined;
}

interface SymbolRule extends BandPlace {
  readonly staves: StaffFilter;
  readonly isForStrumming?: true;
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
  { ...above("pickStroke", "tab", (beat) => PICK_STROKES.get(beat.pickStroke)), isForStrumming: true },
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
