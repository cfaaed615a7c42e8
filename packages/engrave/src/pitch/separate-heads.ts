import type { NoteHead, PrefixGlyph, StaffBeat } from "../types/staff-beat.ts";

/** Whether two voices can be read from one head: a later one with its own accidental is another pitch. */
const sharesHead = (head: NoteHead, later: NoteHead, { accidentals }: StaffBeat): boolean =>
  head.steps === later.steps &&
  head.glyph === later.glyph &&
  !accidentals.some(({ steps }) => steps === later.steps);

const collides = (beat: StaffBeat, later: StaffBeat): boolean =>
  beat.heads.some((head) =>
    later.heads.some((other) => Math.abs(head.steps - other.steps) <= 1 && !sharesHead(head, other, later)),
  );

/** Whether voices cross: the stem of each would run along the heads of the other, and read as that of a chord. */
const crosses = (up: StaffBeat, down: StaffBeat): boolean =>
  up.direction === "up" &&
  down.direction === "down" &&
  up.heads.some((head) => down.heads.some((other) => head.steps > other.steps));

const moved = (glyphs: readonly PrefixGlyph[], shift: number): readonly PrefixGlyph[] =>
  glyphs.map((glyph) => ({ ...glyph, offset: glyph.offset + shift }));

/** Moves the heads to the right, and leaves what stands before them where it is. */
const moveHeads = (beat: StaffBeat, shift: number): StaffBeat => ({
  ...beat,
  accidentals: moved(beat.accidentals, shift),
  fingerings: moved(beat.fingerings, shift),
  prefixWidth: beat.prefixWidth + shift,
});

/**
 * Heads of different voices a second apart would cover each other: those with their stem down then stand right
 * of the others, so that the stems meet. Where voices cross they stand left of them, so that the stems keep apart;
 * but drums that sound together stand below each other, whoever plays them.
 */
export function separateHeads(staffBeats: readonly StaffBeat[], isPercussion: boolean): readonly StaffBeat[] {
  const isCrossed = !isPercussion && staffBeats.some((up) => staffBeats.some((down) => crosses(up, down)));
  const first = isCrossed ? "down" : "up";
  const shifts = new Map<StaffBeat, number>();
  for (const beat of staffBeats.toSorted(
    (a, b) => Number(b.direction === first) - Number(a.direction === first),
  )) {
    let shift = 0;
    for (const [placed, placedShift] of shifts) {
      const parentheses = placed.suffixWidth + beat.suffixWidth;
      if (collides(placed, beat) || (isCrossed && crosses(beat, placed))) {
        shift = Math.max(shift, placedShift + placed.headWidth + parentheses);
      }
    }
    shifts.set(beat, shift);
  }
  return staffBeats.map((beat) => {
    const shift = shifts.get(beat)!;
    return shift > 0 ? moveHeads(beat, shift) : beat;
  });
}
