/** The kinds of instruments that General MIDI programs belong to. Plucked strings have no recipe. */
export type InstrumentFamily =
  | "struckString"
  | "mallet"
  | "organ"
  | "pluckedString"
  | "bowedString"
  | "brass"
  | "reed"
  | "pipe"
  | "synthLead"
  | "synthPad";

/** Each family with the last program of its range; a range begins where the one before ends. */
const RANGES: readonly (readonly [lastProgram: number, family: InstrumentFamily])[] = [
  [7, "struckString"],
  [15, "mallet"],
  [23, "organ"],
  [39, "pluckedString"],
  [45, "bowedString"],
  [46, "pluckedString"],
  [47, "mallet"],
  [55, "bowedString"],
  [63, "brass"],
  [71, "reed"],
  [79, "pipe"],
  [87, "synthLead"],
  [103, "synthPad"],
  [108, "pluckedString"],
  [109, "pipe"],
  [110, "bowedString"],
  [111, "reed"],
  [119, "mallet"],
];

/** Sound effects, and what is no program, count as plucked strings. */
export function familyOfProgram(program: number): InstrumentFamily {
  const whole = Math.trunc(program);
  return (whole >= 0 && RANGES.find(([last]) => whole <= last)?.[1]) || "pluckedString";
}
