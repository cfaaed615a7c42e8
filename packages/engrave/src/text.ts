/** Advance of one character of each class, on average, as a fraction of the text size. */
export interface TextAdvanceRatios {
  readonly latin: number;
  readonly cjk: number;
  readonly digit: number;
}

type CharClass = keyof TextAdvanceRatios;

/** The code points that are as wide as they are high, in ascending ranges with both ends included. */
const WIDE_RANGES: readonly (readonly [number, number])[] = [
  [0x1100, 0x115f],
  [0x2e80, 0x303e],
  [0x3041, 0x33ff],
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0xa000, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe10, 0xfe19],
  [0xfe30, 0xfe6f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x20000, 0x2fffd],
  [0x30000, 0x3fffd],
];

export function charClassOf(codePoint: number): CharClass {
  if (codePoint >= 0x30 && codePoint <= 0x39) return "digit";
  for (const [first, last] of WIDE_RANGES) {
    if (codePoint < first) return "latin";
    if (codePoint <= last) return "cjk";
  }
  return "latin";
}

/** Characters by their width, in thousandths of the text size: amid those of the common fonts without serifs. */
const LETTER_WIDTHS: readonly (readonly [number, string])[] = [
  [191, "'"],
  [260, "ijl"],
  [278, "I"],
  [300, " !,./:;[\\]|"],
  [350, "()-`ft{}"],
  [389, '*"r'],
  [500, "^Jcksvxyz"],
  [556, "?#$_L"],
  [584, "+<=>abdeghnopqu~"],
  [611, "FTZ"],
  [667, "&ABEKPSVXY"],
  [722, "CDHNRUw"],
  [778, "GOQ"],
  [833, "Mm"],
  [889, "%"],
  [944, "W"],
  [1015, "@"],
];

/** Of the letters A to Z and a to z. */
const AVERAGE_LETTER = 595;

/** The width of a character in average letters; 1 for those that no font is known for. */
const widthInLetters: ReadonlyMap<string, number> = new Map(
  LETTER_WIDTHS.flatMap(([width, characters]) =>
    Array.from(characters, (character) => [character, width / AVERAGE_LETTER] as const),
  ),
);

/** Letters are as wide as without their accents. */
const letterWidth = (character: string): number =>
  widthInLetters.get(character) ?? widthInLetters.get(character.normalize("NFD")[0]!) ?? 1;

/**
 * Width of a text in the unit of `size`. It is measured from a table, so that the same song is laid out alike in
 * every process, without a font.
 */
export function textWidth(text: string, size: number, ratios: TextAdvanceRatios): number {
  let width = 0;
  for (const character of text) {
    const charClass = charClassOf(character.codePointAt(0)!);
    width += ratios[charClass] * (charClass === "latin" ? letterWidth(character) : 1);
  }
  return width * size;
}
