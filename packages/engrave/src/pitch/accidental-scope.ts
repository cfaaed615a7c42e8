import { type Accidental, type Clef, resolveSpelling } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import { computeAccidental } from "./accidentals.ts";
import { noteSteps } from "./clef-steps.ts";
import { boundedSteps } from "./noteheads.ts";

interface ScopeOptions {
  /** The pitch lies a quarter tone above the value. */
  readonly quarterTone?: boolean;
  /** Tied into the bar: it keeps the accidental that it has there. */
  readonly tiedAtBarHead?: boolean;
}

export interface PlacedPitch {
  readonly steps: number;
  readonly accidental: GlyphName | null;
}

/** A quarter tone above a flat, a natural and a sharp. */
const QUARTER_TONE_GLYPHS: readonly GlyphName[] = [
  "accidentalQuarterToneFlatArrowUp",
  "accidentalQuarterToneSharpNaturalArrowUp",
  "accidentalThreeQuarterTonesSharpArrowUp",
];

/**
 * Remembers which accidental each step of a bar shows, so that it is drawn once. One for each bar of a
 * standard staff, shared by its voices: ask it in the order of time.
 */
export class AccidentalScope {
  private readonly accidentals: number;
  private readonly clef: Clef;
  private readonly registered = new Map<number, number>();

  constructor(accidentals: number, clef: Clef) {
    this.accidentals = accidentals;
    this.clef = clef;
  }

  /** Places a written MIDI number and registers the accidental that it shows. */
  resolve(value: number, forced?: Accidental, options: ScopeOptions = {}): PlacedPitch {
    const spelling = resolveSpelling(this.accidentals, value, forced);
    const steps = boundedSteps(noteSteps(this.clef, spelling));
    if (options.quarterTone) {
      return { steps, accidental: QUARTER_TONE_GLYPHS[Math.sign(spelling.accidentalOffset) + 1]! };
    }
    if (options.tiedAtBarHead) return { steps, accidental: null };
    const accidental = computeAccidental(this.accidentals, spelling, this.registered.get(steps) ?? null);
    if (accidental) this.registered.set(steps, spelling.accidentalOffset);
    return { steps, accidental };
  }
}
