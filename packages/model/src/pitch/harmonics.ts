/** The upper end of each range of fret positions, with the semitones that a harmonic there sounds. */
const HARMONIC_PITCHES: readonly (readonly [number, number])[] = [
  [3.5, 31],
  [4, 28],
  [5, 24],
  [6, 34],
  [7, 19],
  [8.5, 36],
  [9, 28],
  [10, 34],
  [11, 0],
  [12, 12],
  [14, 0],
  [15, 34],
  [16, 28],
  [17, 36],
  [18, 0],
  [19, 19],
  [21, 0],
  [22, 36],
  [24, 24],
];

const isAlmostEqualTo = (a: number, b: number) => Math.abs(a - b) < 0.00001;

/** Semitones above the open string of a natural harmonic touched at a fret position; 0 where none sounds. */
export function harmonicPitch(position: number | undefined): number {
  if (position === undefined) return 0;
  if (isAlmostEqualTo(position, 2.4)) return 36;
  if (isAlmostEqualTo(position, 2.7)) return 34;
  if (position < 3) return 0;
  if (position === 14) return 34;
  return HARMONIC_PITCHES.find(([end]) => position <= end)?.[1] ?? 0;
}
