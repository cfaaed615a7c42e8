import { type BarModel, beatStarts } from "@quavrelle/model";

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
export function shownStringNumbers(bar: BarModel): readonly StringNumberMark[] {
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
