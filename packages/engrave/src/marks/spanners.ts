import {
  type BarModel,
  type BeatModel,
  beatStarts,
  byWord,
  CRESCENDOS,
  type HarmonicType,
  isStringNote,
  type NoteModel,
  neighbourInKey,
  type Ottava,
  resolveSpelling,
  writtenPitch,
} from "@quavrelle/model";
import { type GlyphName, isGlyphName } from "@quavrelle/paint";
import { glyphHeight } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { accidentalGlyph } from "../pitch/accidentals.ts";
import { drawsOnStaves } from "../staves.ts";
import type { ClefContext, StaffFilter } from "../types/context.ts";
import {
  AboveBand,
  type BandPlace,
  type BarSpan,
  type BarSpanners,
  BelowBand,
  type EffectContext,
  SPANNER_KINDS,
  type SpannerKind,
  type SystemSpan,
} from "../types/marks.ts";
import type { MeasuredBar } from "../types/measured.ts";
import { NO_BANDS_ABOVE, NO_BANDS_BELOW, raise } from "./bands.ts";

/*
 * The techniques that are held over beats. Beats in a row belong to one run while the variant of a kind stays the
 * same; the empty variant is the plain technique.
 */

/** The techniques that are held over beats: palm mute, let ring, vibrato, hairpins ... */
export function measureBarSpanners(
  bar: BarModel,
  context: EffectContext,
  metrics: EngraveMetrics,
): BarSpanners {
  const spans: BarSpan[] = [];
  for (const kind of SPANNER_KINDS) {
    if (!drawsOnStaves(SPANNER_RULES[kind].staves, context)) continue;
    bar.voices.forEach(({ beats }, voiceIndex) => {
      addRuns(spans, kind, voiceIndex, beats, context);
    });
  }
  if (spans.length === 0) return NO_SPANNERS;
  const heights = { above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };
  for (const { kind, variant } of spans) {
    const { side, band } = spannerBand(kind, variant);
    heights[side] = raise(heights[side], band, spanHeight(kind, variant, metrics));
  }
  const ended = spans.map((span) => (span.kind === "ottava" ? withOtherVoices(span, bar) : span));
  return { spans: ended.sort(compareSpans), ...heights };
}

/** The notes of other voices stand under an ottava line, too, for as long as its own last beat sounds. */
function withOtherVoices(line: BarSpan, { voices }: BarModel): BarSpan {
  const starts = voices.map(beatStarts);
  const end = starts[line.voiceIndex]![line.toBeat + 1]!;
  let longest = line;
  for (const [toVoice, { beats }] of voices.entries()) {
    for (const [toBeat, { isRest, ottava = line.variant }] of beats.entries()) {
      const start = starts[toVoice]![toBeat]!;
      const isLater = start > starts[longest.toVoice]![longest.toBeat]!;
      const isUnder = start < end && !isRest && ottava === line.variant;
      if (isLater && isUnder) longest = { ...line, toVoice, toBeat };
    }
  }
  return longest;
}

/** The runs of one kind in one voice: beats with the same variant. Without a variant, a beat belongs to none. */
function addRuns(
  spans: BarSpan[],
  kind: SpannerKind,
  voiceIndex: number,
  beats: readonly BeatModel[],
  context: SpannerContext,
): void {
  const { variantOf, beginsAnew } = SPANNER_RULES[kind];
  let run: GrowingSpan | undefined;
  for (let beat = 0; beat < beats.length; beat += 1) {
    const variant = variantOf(beats[beat]!, context);
    const toBarEnd = beat === beats.length - 1;
    const isNew = beginsAnew?.(beats[beat]!) === true;
    if (variant === undefined) {
      run = undefined;
    } else if (run?.variant === variant && !isNew) {
      run.toBeat = beat;
      run.toBarEnd = toBarEnd;
    } else {
      run = {
        kind,
        variant,
        voiceIndex,
        fromBeat: beat,
        toVoice: voiceIndex,
        toBeat: beat,
        fromBarStart: beat === 0 && !isNew,
        toBarEnd,
      };
      spans.push(run);
    }
  }
}

type GrowingSpan = { -readonly [Field in keyof BarSpan]: BarSpan[Field] };

const compareSpans = (a: BarSpan, b: BarSpan): number =>
  a.voiceIndex - b.voiceIndex || a.fromBeat - b.fromBeat || (a.kind < b.kind ? -1 : 1);

const NO_SPANNERS: BarSpanners = { spans: [], above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

interface SpannerRule {
  readonly staves: StaffFilter;
  /** The variant that a beat holds; undefined when it does not hold the technique. */
  readonly variantOf: (beat: BeatModel, context: SpannerContext) => string | undefined;
  /** Whether a beat has a run of its own, whatever the one before it holds. */
  readonly beginsAnew?: (beat: BeatModel) => boolean;
}

type SpannerContext = Pick<EffectContext, "autoLetRing" | "clefs">;

const SPANNER_RULES: Readonly<Record<SpannerKind, SpannerRule>> = {
  palmMute: {
    staves: "tab",
    variantOf: ({ notes }) => plainIf(notes.some((note) => note.isPalmMute)),
  },
  letRing: {
    staves: "tab",
    variantOf: ({ notes }, { autoLetRing }) =>
      autoLetRing ? THROUGHOUT : plainIf(notes.some((note) => note.isLetRing)),
  },
  harmonicLabel: {
    staves: "tab",
    variantOf: ({ notes }) => known(notes.find((note) => note.harmonic)?.harmonic?.type, HARMONIC_LABELS),
  },
  vibrato: {
    staves: "both",
    variantOf: ({ notes }) => notes.find((note) => note.vibrato)?.vibrato,
  },
  trill: {
    staves: "both",
    variantOf: (beat, { clefs }) => {
      const note = beat.notes.find(({ trill }) => trill);
      return note && (trillAccidental(note, beat, clefs) ?? "");
    },
    beginsAnew: ({ notes }) => !notes.some((note) => note.trill && note.tiedToPrevious),
  },
  rasgueado: { staves: "standard", variantOf: (beat) => plainIf(beat.rasgueado !== undefined) },
  whammy: { staves: "standard", variantOf: (beat) => plainIf(beat.whammy !== undefined) },
  barre: {
    staves: "standard",
    variantOf: ({ barre }) => barre && `${barre.fret}:${barre.shape ?? "full"}`,
  },
  crescendo: { staves: "standard", variantOf: (beat) => known(beat.crescendo, HAIRPINS) },
  ottava: { staves: "standard", variantOf: (beat) => known(beat.ottava, OTTAVA_GLYPHS) },
};

/** The accidental that a trill needs where it goes to a pitch that the key does not have there. */
function trillAccidental(
  note: NoteModel,
  { ottava }: BeatModel,
  clefs: ClefContext | undefined,
): GlyphName | undefined {
  if (!clefs?.pitch || !note.trill || !isStringNote(note)) return undefined;
  const { keySignature: key, clefOttava, pitch } = clefs;
  const own = writtenPitch(note, pitch, ottava, clefOttava);
  const other = writtenPitch({ ...note, fret: note.trill.fret }, pitch, ottava, clefOttava);
  if (own === null || other === null || own === other) return undefined;
  const inKey = neighbourInKey(key, own, other > own ? 1 : -1, note.accidental);
  if (Math.abs(other - inKey) !== 1) return undefined;
  return accidentalGlyph(resolveSpelling(key, inKey).accidentalOffset + other - inKey) ?? undefined;
}

const plainIf = (isHeld: boolean) => (isHeld ? "" : undefined);

/** A word of the song as a variant, if it is one that can be drawn. */
const known = (word: string | undefined, words: { has(word: string): boolean }) =>
  word !== undefined && words.has(word) ? word : undefined;

/** A let ring that lasts the whole piece. */
export const THROUGHOUT = "throughout";

const HARMONIC_LABELS = byWord<HarmonicType, string>({
  natural: "N.H.",
  artificial: "A.H.",
  pinch: "P.H.",
  tap: "T.H.",
  semi: "S.H.",
  feedback: "Fdbk.",
});

const OTTAVA_GLYPHS = byWord<Ottava, GlyphName>({
  "15ma": "quindicesimaAlta",
  "8va": "ottavaAlta",
  "8vb": "ottavaBassaVb",
  "15mb": "quindicesimaBassaMb",
});

const HAIRPINS: ReadonlySet<string> = new Set(CRESCENDOS);

export function spannerBand(kind: SpannerKind, variant: string): BandPlace {
  if (kind === "crescendo") return { side: "below", band: BelowBand.crescendo };
  if (kind === "ottava" && (variant === "8vb" || variant === "15mb")) {
    return { side: "below", band: BelowBand.ottava };
  }
  return { side: "above", band: AboveBand[kind] };
}

/** The height that a run needs in its band, in staff spaces. */
function spanHeight(kind: SpannerKind, variant: string, metrics: EngraveMetrics): number {
  return inkHeight(kind, variant, metrics) + metrics.effectBandPadding;
}

function inkHeight(kind: SpannerKind, variant: string, metrics: EngraveMetrics): number {
  switch (kind) {
    case "vibrato":
      return glyphHeight(vibratoGlyph(variant));
    case "trill":
      return glyphHeight("ornamentTrill") + trillSignHeight(variant, metrics);
    case "ottava":
      return glyphHeight(ottavaGlyph(variant)) * 1.5;
    case "crescendo":
      return metrics.hairpinHeight;
    default:
      return metrics.effectTextSize;
  }
}

/** The room that an accidental takes over a trill, with the gap below it. */
const trillSignHeight = (variant: string, metrics: EngraveMetrics): number =>
  isGlyphName(variant) ? metrics.onNoteGap + glyphHeight(variant) * metrics.graceScale : 0;

/** What is written where a run begins; undefined for kinds that are drawn with glyphs or hairpins. */
export function spannerLabel(kind: SpannerKind, variant: string): string | undefined {
  switch (kind) {
    case "palmMute":
      return "P.M.";
    case "letRing":
      return variant === THROUGHOUT ? "let ring throughout" : "let ring";
    case "harmonicLabel":
      return HARMONIC_LABELS.get(variant);
    case "rasgueado":
      return "rasg.";
    case "whammy":
      return "w/bar";
    case "barre":
      return barreLabel(variant);
    default:
      return undefined;
  }
}

function barreLabel(variant: string): string {
  const [fret, shape] = variant.split(":");
  return `${shape === "half" ? "1/2" : ""}B ${toRoman(Number(fret))}`;
}

function toRoman(value: number): string {
  let roman = "";
  let rest = value;
  for (const [digit, worth] of ROMAN_DIGITS) {
    for (; rest >= worth; rest -= worth) roman += digit;
  }
  return roman;
}

const ROMAN_DIGITS = [
  ["L", 50],
  ["XL", 40],
  ["X", 10],
  ["IX", 9],
  ["V", 5],
  ["IV", 4],
  ["I", 1],
] as const;

/** Whether a text only repeats what is written for a technique of its beat. */
export const repeatsLabel = (text: string, beat: BeatModel): boolean =>
  SPANNER_KINDS.some((kind) => {
    const variant = SPANNER_RULES[kind].variantOf(beat, { autoLetRing: false, clefs: undefined });
    return variant !== undefined && spannerLabel(kind, variant) === text.trim();
  });

export const ottavaGlyph = (variant: string): GlyphName => OTTAVA_GLYPHS.get(variant) ?? "ottavaAlta";

export const vibratoGlyph = (variant: string): GlyphName =>
  variant === "wide" ? "guitarWideVibratoStroke" : "guitarVibratoStroke";

/** The runs of held techniques that one staff shows in a system, joined across its bars. */
export function resolveSystemSpans(
  bars: readonly (MeasuredBar | undefined)[],
  firstBar: number,
  lastBar: number,
): readonly SystemSpan[] {
  const spansOf = (bar: number): readonly BarSpan[] => bars[bar]?.spanners.spans ?? [];
  const meets = (key: string, bar: number, edge: "fromBarStart" | "toBarEnd") =>
    spansOf(bar).some((span) => span[edge] && runKey(span) === key);
  const runs = new Set<SystemSpan>();
  let open = new Map<string, SystemSpan>();
  for (let bar = firstBar; bar <= lastBar; bar += 1) {
    const next = new Map<string, SystemSpan>();
    for (const span of spansOf(bar)) {
      const key = runKey(span);
      const continuesBefore = span.fromBarStart && meets(key, bar - 1, "toBarEnd");
      const goesOn = span.toBarEnd && meets(key, bar + 1, "fromBarStart");
      const before = continuesBefore ? open.get(key) : undefined;
      const run: SystemSpan = {
        kind: span.kind,
        variant: span.variant,
        voiceIndex: span.voiceIndex,
        fromBar: before?.fromBar ?? bar,
        fromBeat: before?.fromBeat ?? span.fromBeat,
        toBar: bar,
        toVoice: span.toVoice,
        toBeat: span.toBeat,
        continuesBefore: before?.continuesBefore ?? continuesBefore,
        continuesAfter: goesOn && bar === lastBar,
      };
      if (before) runs.delete(before);
      runs.add(run);
      if (goesOn) next.set(key, run);
    }
    open = next;
  }
  return runs.size === 0 ? NO_SPANS : [...runs].sort(compareSystemSpans);
}

type Run = Pick<BarSpan, "kind" | "variant" | "voiceIndex">;

const runKey = ({ kind, variant, voiceIndex }: Run) => `${kind}:${variant}:${voiceIndex}`;

const NO_SPANS: readonly SystemSpan[] = Object.freeze([]);

const compareSystemSpans = (a: SystemSpan, b: SystemSpan): number =>
  a.voiceIndex - b.voiceIndex ||
  a.fromBar - b.fromBar ||
  a.fromBeat - b.fromBeat ||
  compareText(a.kind, b.kind) ||
  compareText(a.variant, b.variant);

const compareText = (a: string, b: string) => (a === b ? 0 : a < b ? -1 : 1);

/** What spans cross the edges of a system on one staff, as a text by which a cached system is known to be out of date. */
export function spannersAcross(bars: readonly MeasuredBar[], firstBar: number, lastBar: number): string {
  const before = bars[firstBar - 1]?.spanners.spans.filter((span) => span.toBarEnd) ?? [];
  const after = bars[lastBar + 1]?.spanners.spans.filter((span) => span.fromBarStart) ?? [];
  return `${before.map(runKey).join()}>${after.map(runKey).join()}`;
}
