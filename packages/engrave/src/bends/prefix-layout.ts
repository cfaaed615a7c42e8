import { glyphAdvance } from "@quavrelle/paint";
import type { BendHead } from "../types/bends.ts";

/** Between the glyphs before a note, in staff spaces. */
const GAP = 0.2;

/** Small heads in parentheses before a note: where their parts stand, in staff spaces from the body's start. */
interface BendPrefixLayout {
  readonly accidentalX: number;
  readonly headX: number;
  readonly closeX: number;
  readonly width: number;
}

/** Null when no head is bent before the note. */
export function bendPrefixLayout(heads: readonly BendHead[], graceScale: number): BendPrefixLayout | null {
  const before = heads.filter((head) => head.at === "pre");
  if (before.length === 0) return null;
  const parenthesis = glyphAdvance("noteheadParenthesisLeft") + GAP;
  const accidental = Math.max(...before.map((head) => (head.accidental ? glyphAdvance(head.accidental) : 0)));
  const headX = parenthesis + (accidental > 0 ? (accidental + GAP) * graceScale : 0);
  const closeX = headX + glyphAdvance("noteheadBlack") * graceScale;
  return { accidentalX: parenthesis, headX, closeX, width: closeX + parenthesis };
}
