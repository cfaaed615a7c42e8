import type { TextAdvanceRatios } from "./draw.ts";

/**
 * The constants of engraving. Lengths are staff spaces, text sizes too; ratios and exponents have no unit.
 * A caller that wants other values passes a changed copy: the engraver measures everything again then.
 */
export const DEFAULT_ENGRAVE_METRICS = {
  // Staff, bar lines, leger lines
  /** Px per staff space at scale 1. */
  staffSpace: 6,
  staffLineThickness: 0.13,
  barLineThickness: 0.16,
  barLineHeavyThickness: 0.5,
  /** Gap between the strokes of a double or final bar line. */
  barLineSeparation: 0.4,
  /** Gap between a repeat bar line and its dots. */
  repeatDotSeparation: 0.16,
  repeatDotWidth: 0.4,
  dashedBarLineDashLength: 0.5,
  dashedBarLineGapLength: 0.25,
  /** How far a ledger line reaches past the notehead on each side. */
  legerLineExtension: 0.4,
  legerLineThickness: 0.16,

  // Bar numbers, repeat counts, voltas
  repeatCountSize: 1.2,
  barNumberSize: 1.2,
  barNumberGap: 0.5,
  /** Alternate-ending bracket stroke. */
  voltaLineThickness: 0.16,
  voltaTextSize: 1.2,
  /** Padding around the alternate-ending text (the volta band is text size + 2 × padding high). */
  voltaPadding: 0.3,

  // Rests, stems, beams, dots, tuplets, grace notes
  /** Vertical step, in staff lines, by which rests of several voices are moved apart. */
  voiceRestOffset: 1,
  stemThickness: 0.12,
  /** How far a stem reaches beyond the last notehead in its direction. */
  stemLength: 3.5,
  beamThickness: 0.5,
  /** Gap between beam levels. */
  beamSpacing: 0.25,
  /** Largest height difference between the two ends of a beam. */
  beamMaxSlope: 1,
  /** Length of a partial (broken) beam. */
  brokenBeamLength: 1,
  /** Distance from one augmentation dot to the next. */
  augmentationDotSpacing: 0.4,
  /** Gap between a beat's body and its first dot. */
  augmentationDotGap: 0.4,
  tupletBracketThickness: 0.16,
  /** Distance of a tuplet bracket beyond the stem tips. */
  tupletBracketOffset: 0.5,
  tupletNumberSize: 1.4,
  /** Scale of grace notes, and of the suffix text after a fret number. */
  graceScale: 0.75,

  // Horizontal and vertical spacing
  /** Space in a bar before its first column. */
  marginBeforeFirstNote: 3,
  /** Space in a bar after its last column. */
  marginAfterLastNote: 0,
  /** A bar's free width is shared among its columns in proportion to (column ticks) raised to this power. */
  rhythmPower: 0.5,
  /** Narrowest body of a column. */
  minColumnWidth: 2.4,
  systemGap: 4,
  staffGap: 3,
  /** Margin on every side of the document and of each printed page. */
  pageMargin: 2,

  // Tablature
  tabTextSize: 1.4,
  tabLineGap: 1.5,
  /** Space on each side of a fret number: widens a column with fret numbers by twice this, and cuts the tablature line behind the number this far beyond it. */
  tabNumberGap: 0.2,
  /** Advance of the characters "<" and ">" (angle) and "(" and ")" (paren) in fret texts, as fractions of the text size. */
  tabBracketAdvanceRatios: { angle: 0.65, paren: 0.4 },
  /** Extra gap below a tablature staff before its rhythm marks. */
  tabRhythmGap: 0.2,

  // Text measurement
  /** Advance of one character of each class as a fraction of the text size. */
  textAdvanceRatios: { latin: 0.62, cjk: 1, digit: 0.62 },

  // Marks and texts attached to bars and beats
  fermataSize: 1,
  sectionTextSize: 1.4,
  tempoTextSize: 1.2,
  /** Scale of the note glyph in a tempo mark. */
  tempoNoteScale: 0.7,
  directionTextSize: 1.2,
  directionGlyphScale: 0.6,
  beatTextSize: 1.2,
  timerTextSize: 1,
  timerPadding: 0.22,
  timerFrameThickness: 0.13,
  lyricsTextSize: 1.2,
  lyricsLineGap: 0.3,

  // Chord diagrams
  chordNameSize: 1.2,
  chordDiagramPaddingX: 0.5,
  chordDiagramPaddingY: 0.2,
  chordDiagramStringSpacing: 1.1,
  chordDiagramFretSpacing: 1.3,
  /** Nut thickness. */
  chordDiagramNutHeight: 0.33,
  /** Fret line thickness. */
  chordDiagramFretHeight: 0.1,
  /** String line thickness. */
  chordDiagramLineWidth: 0.11,

  // Score header and page footer
  scoreTitleSize: 3,
  /** Size of the other header and footer texts. */
  scoreInfoSize: 1.4,
  scoreInfoLineGap: 0.6,
  scoreHeaderGap: 3,
  tuningTextSize: 1.2,
  /** Gap between the tuning line and the chord diagrams of the header. */
  tuningChordGap: 1.5,
  pageFooterGap: 2,

  // Effect bands and techniques
  effectBandPadding: 0.4,
  /** Text size of effect labels (also bend and whammy labels). */
  effectTextSize: 1.2,
  deadSlapWidth: 1.2,
  deadSlapThickness: 0.25,
  strumThickness: 0.12,
  /** Strum arrow head size, also the width a strum adds before its beat. */
  strumArrowSize: 0.912,
  arpeggioWaveAmplitude: 0.32,
  arpeggioWavePeriod: 0.7,
  /** Gap between a strum arrow and its beat. */
  preNoteGap: 0.4,
  /** Gap between a note and the marks placed on it. */
  onNoteGap: 0.2,
  stringNumberScale: 0.7,

  // Spanners, ties, slides
  spannerDashLength: 1,
  spannerDashGap: 0.5,
  spannerLineThickness: 0.16,
  spannerHookLength: 1,
  /** Opening of a hairpin. */
  hairpinHeight: 1.052,
  hairpinThickness: 0.16,
  /** Largest height of a tie arc. */
  tieHeight: 1.2,
  /** A tie arc is at most this fraction of its length high. */
  tieHeightSpanRatio: 0.25,
  /** Length of the stub drawn where a tie, slide or link enters or leaves a system without its other end. */
  connectionStubLength: 2,
  /** Thickness of a tie at its middle. */
  tieThickness: 0.264,
  /** Width of a slide mark, also the width a slide out of a note adds after it. */
  slideWidth: 1.3,
  slideRise: 0.3,

  // Bends and whammies
  bendHeightPerQuarterTone: 0.6,
  /** Distance of a bend's zero level above the top tablature line. */
  bendStaffPadding: 0.5,
  bendDashLength: 0.4,
  /** Bend arrow head size, and the least height step between neighbouring bend levels. */
  bendArrowSize: 0.912,
  bendLabelPadding: 0.3,
  /** Space after the last bend notehead. */
  bendEndPadding: 0.2,
  bendLineThickness: 0.16,
  /** Height of a whammy graph for a value of 2 quarter tones. */
  whammyBaseHeight: 2.1,
  /** Height added each time the whammy value doubles. */
  whammyHeightPerDoubling: 0.45,
  whammyLabelPadding: 0.4,
  whammyDashLength: 0.5,
  whammyDashGap: 0.25,

  // Brackets and track names
  bracketThickness: 0.5,
  bracketGap: 1 / 3,
  trackNameSize: 1.2,
  trackNameGap: 1 / 3,
};

export type EngraveMetrics = Readonly<
  Omit<typeof DEFAULT_ENGRAVE_METRICS, "tabBracketAdvanceRatios" | "textAdvanceRatios">
> & {
  readonly tabBracketAdvanceRatios: { readonly angle: number; readonly paren: number };
  readonly textAdvanceRatios: TextAdvanceRatios;
};
