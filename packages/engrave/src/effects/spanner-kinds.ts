import { type BeatModel, CRESCENDOS } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import { glyphHeight } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { AboveBand, BelowBand } from "../types/bands.ts";
import { type BandPlace, SPANNER_KINDS, type SpannerKind } from "../types/effects.ts";
import type { StaffFilter } from "../types/staff.ts";

/*
 * The techniques that are held over beats. Beats in a row belong to one run while the variant of a kind stays the
 * same; the empty variant is the plain technique.
 */

/** A let ring that lasts the whole piece. */
export const THROUGHOUT = "throughout";

const HARMONIC_LABELS: ReadonlyMap<string, string> = new Map([
  ["natural", "N.H."],
  ["artificial", "A.H."],
  ["pinch", "P.H."],
  ["tap", "T.H."],
  ["semi", "S.H."],
  ["feedback", "Fdbk."],
]);

const OTTAVA_GLYPHS: ReadonlyMap<string, GlyphName> = new Map([
  ["15ma", "quindicesimaAlta"],
  ["8va", "ottavaAlta"],
  ["8vb", "ottavaBassaVb"],
  ["15mb", "quindicesimaBassaMb"],
]);

const plainIf = (isHeld: boolean) => (isHeld ? "" : undefined);

/** A word of the song as a variant, if it is one that can be drawn. */
const known = (word: string | undefined, words: { has(word: string): boolean }) =>
  word !== undefined && words.has(word) ? word : undefined;

const HAIRPINS: ReadonlySet<string> = new Set(CRESCENDOS);

interface SpannerRule {
  readonly staves: StaffFilter;
  /** The variant that a beat holds; undefined when it does not hold the technique. */
  readonly variantOf: (beat: BeatModel, autoLetRing: boolean) => string | undefined;
}

export const SPANNER_RULES: Readonly<Record<SpannerKind, SpannerRule>> = {
  palmMute: {
    staves: "tab",
    variantOf: ({ notes }) => plainIf(notes.some((note) => note.isPalmMute)),
  },
  letRing: {
    staves: "tab",
    variantOf: ({ notes }, autoLetRing) =>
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
  trill: { staves: "both", variantOf: ({ notes }) => plainIf(notes.some((note) => note.trill)) },
  rasgueado: { staves: "standard", variantOf: (beat) => plainIf(beat.rasgueado !== undefined) },
  whammy: { staves: "standard", variantOf: (beat) => plainIf(beat.whammy !== undefined) },
  barre: {
    staves: "standard",
    variantOf: ({ barre }) => barre && `${barre.fret}:${barre.shape ?? "full"}`,
  },
  crescendo: { staves: "standard", variantOf: (beat) => known(beat.crescendo, HAIRPINS) },
  ottava: { staves: "standard", variantOf: (beat) => known(beat.ottava, OTTAVA_GLYPHS) },
};

export const ottavaGlyph = (variant: string): GlyphName => OTTAVA_GLYPHS.get(variant) ?? "ottavaAlta";

export const vibratoGlyph = (variant: string): GlyphName =>
  variant === "wide" ? "guitarWideVibratoStroke" : "guitarVibratoStroke";

export function spannerBand(kind: SpannerKind, variant: string): BandPlace {
  if (kind === "crescendo") return { side: "below", band: BelowBand.crescendo };
  if (kind === "ottava" && (variant === "8vb" || variant === "15mb")) {
    return { side: "below", band: BelowBand.ottava };
  }
  return { side: "above", band: AboveBand[kind] };
}

/** The height that a run needs in its band, in staff spaces. */
export function spanHeight(kind: SpannerKind, variant: string, metrics: EngraveMetrics): number {
  return inkHeight(kind, variant, metrics) + metrics.effectBandPadding;
}

function inkHeight(kind: SpannerKind, variant: string, metrics: EngraveMetrics): number {
  switch (kind) {
    case "vibrato":
      return glyphHeight(vibratoGlyph(variant));
    case "trill":
      return glyphHeight("ornamentTrill");
    case "ottava":
      return glyphHeight(ottavaGlyph(variant)) * 1.5;
    case "crescendo":
      return metrics.hairpinHeight;
    default:
      return metrics.effectTextSize;
  }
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

function toRoman(value: number): string {
  let roman = "";
  let rest = value;
  for (const [digit, worth] of ROMAN_DIGITS) {
    for (; rest >= worth; rest -= worth) roman += digit;
  }
  return roman;
}

function barreLabel(variant: string): string {
  const [fret, shape] = variant.split(":");
  return `${shape === "half" ? "1/2" : ""}B ${toRoman(Number(fret))}`;
}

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

/** Whether a text only repeats what is written for a technique of its beat. */
export const repeatsLabel = (text: string, beat: BeatModel): boolean =>
  SPANNER_KINDS.some((kind) => {
    const variant = SPANNER_RULES[kind].variantOf(beat, false);
    return variant !== undefined && spannerLabel(kind, variant) === text.trim();
  });
