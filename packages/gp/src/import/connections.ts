import { type jumpsOf, LINK_REACH_BARS, leadsToNext } from "@quavrelle/model";
import type { BeatEntry, NoteEntry, VoiceLine } from "./beat-records.ts";
import { whammyOf } from "./curves.ts";

/*
 * The file says of a note only that it is tied to an earlier one or leads on to a later one. These find the
 * other, and drop what leads nowhere.
 */

/**
 * Ties notes to the last one on their string, at their pitch or, for drums, at their place in the beat, and
 * lets them take over its fret. A grace note may come in between: it is tied only when it says so. After a jump they stay with
 * the fret that is played before it, if they have that: a second ending goes on from before the first.
 */
export function resolveTies(line: VoiceLine, isPercussion: boolean, jumps: Jumps): void {
  const latest = new Map<string, { readonly note: NoteEntry; readonly barIndex: number }>();
  const sources = new Map(jumps.map(({ from, to }) => [to, from]));
  const jumpedFrom = new Set(sources.values());
  const barEnds = new Map<number, ReadonlyMap<string, { readonly note: NoteEntry }>>();
  line.forEach((beats, barIndex) => {
    const led = barEnds.get(sources.get(barIndex) ?? -1);
    for (const { effects, notes } of beats) {
      const keys = notes.map(({ parsed: { pitch, string } }, index) => {
        if (string !== undefined && !isPercussion) return `string ${string}`;
        return pitch === undefined ? `place ${index}` : `pitch ${pitch}`;
      });
      notes.forEach((note, index) => {
        if (!note.isTied) return;
        const before = led?.get(keys[index]!)?.note;
        if (beats[0]!.notes === notes && before?.parsed.fret === note.parsed.fret) {
          note.continuesBend = before.parsed.bendPoints.length > 0;
          return;
        }
        const origin = latest.get(keys[index]!);
        note.isTied = origin !== undefined && origin.barIndex >= barIndex - LINK_REACH_BARS;
        if (!origin || !note.isTied) return;
        note.parsed = { ...note.parsed, fret: origin.note.parsed.fret };
        note.continuesBend = origin.note.parsed.bendPoints.length > 0;
      });
      notes.forEach((note, index) => {
        const key = keys[index]!;
        const isPassing = effects.graceKind && !note.parsed.isTieOrigin && latest.has(key);
        if (!isPassing) latest.set(key, { note, barIndex });
      });
    }
    if (jumpedFrom.has(barIndex)) barEnds.set(barIndex, new Map(latest));
  });
}

/** As `jumpsOf` gives them. */
export type Jumps = ReturnType<typeof jumpsOf>;

/** Finds out which hammer-ons, pull-offs and slides on strings lead to a note. */
export function resolveLegato(line: VoiceLine): void {
  line.forEach((beats, barIndex) => {
    beats.forEach(({ notes }, beatIndex) => {
      // The later beats of the bar and the first of the next one.
      const reaches = (test: (beat: BeatEntry) => boolean): boolean =>
        beats.some((beat, index) => index > beatIndex && test(beat)) ||
        (line[barIndex + 1]?.slice(0, 1).some(test) ?? false);

      for (const note of notes) {
        const { isHammerOrigin, slide, string } = note.parsed;
        if (string === undefined) continue;
        if (isHammerOrigin) note.isHammered = reaches((beat) => takesHammer(beat, string));
        if (leadsToNext(slide.out) && !reaches((beat) => hasString(beat, string))) {
          const { out: _, ...into } = slide;
          note.parsed = { ...note.parsed, slide: into };
        }
      }
    });
  });
}

const hasString = ({ notes }: BeatEntry, string: number): boolean =>
  notes.some(({ parsed }) => parsed.string === string);

/** A hammer-on leads to a note on its own string, or to one tapped on the next string that sounds. */
function takesHammer(beat: BeatEntry, string: number): boolean {
  if (hasString(beat, string)) return true;
  const strung = beat.notes.filter(({ parsed }) => parsed.string !== undefined);
  const distance = ({ parsed }: NoteEntry): number => parsed.string! - string;
  const nearest = (side: 1 | -1): NoteEntry | undefined =>
    strung
      .filter((note) => distance(note) * side > 0)
      .sort((a, b) => (distance(a) - distance(b)) * side)
      .at(0);
  return [nearest(-1), nearest(1)].some((note) => note?.parsed.isLeftHandTapped);
}

/** Names the whammies, which go on from that of the beat before. */
export function resolveWhammies(line: VoiceLine): void {
  let continues = false;
  for (const beats of line) {
    for (const beat of beats) {
      const { whammyPoints } = beat.effects;
      beat.whammy = whammyOf(whammyPoints, continues);
      continues = whammyPoints.length > 0;
    }
    if (beats.length === 0) continues = false;
  }
}
