import { type NoteModel, noteIdentityKey } from "@quavrelle/model";
import { hasReplacingEffect, isRepeated } from "../techniques/strikes.ts";
import type { PlacedBeat } from "./placed-beat.ts";

/** A note of a voice, and the notes that it has to do with. */
export interface PlacedNote {
  readonly note: NoteModel;
  readonly placed: PlacedBeat;
  /** The string, pitch or drum that it is played on. */
  readonly identity: string;
  /** The notes before and after it with the same identity; the next one only when it is near. */
  readonly previous: PlacedNote | null;
  readonly next: PlacedNote | null;
  /** The first of the notes that are tied or slid together with it; null when it is struck itself. */
  readonly origin: PlacedNote | null;
  /** A trill or tremolo sounds here, perhaps on from the previous note. */
  readonly isRepeating: boolean;
  /** Reached by a hammer-on or pull-off. */
  readonly isHammerTarget: boolean;
  /** A bend, a vibrato or the whammy bar moves it, or a note that it sounds on into. */
  readonly isPitchControlled: boolean;
}

interface Linked extends PlacedNote {
  next: PlacedNote | null;
  readonly origin: Linked | null;
  isHammerTarget: boolean;
  isPitchControlled: boolean;
}

/** Whether a sound slides to this note, so that it is not struck. */
export const isSlideEnd = ({ note, origin }: PlacedNote): boolean => origin !== null && !note.tiedToPrevious;

/** How many bars ahead a tie, a slide or a hammer-on finds its other end. */
const REACH_BARS = 3;

const isNear = (from: PlacedBeat, to: PlacedBeat): boolean =>
  to.address.barIndex <= from.address.barIndex + REACH_BARS;

/** The notes of each beat of a line, in the order of the beats. Rests have none. */
export function linkNotes(line: readonly PlacedBeat[]): readonly (readonly PlacedNote[])[] {
  const last = new Map<string, Linked>();
  const notes = line.map((placed) => {
    const linked = placed.beat.notes.map((note) => {
      const identity = noteIdentityKey(note);
      return linkedTo(last.get(identity), identity, note, placed);
    });
    for (const entry of linked) last.set(entry.identity, entry);
    return linked;
  });
  markHammerTargets(notes);
  return notes;
}

function linkedTo(
  previous: Linked | undefined,
  identity: string,
  note: NoteModel,
  placed: PlacedBeat,
): Linked {
  const near = previous && isNear(previous.placed, placed) ? previous : null;
  const source = near && soundsOn(near, note, placed) ? near : null;
  const linked: Linked = {
    note,
    placed,
    identity,
    previous: previous ?? null,
    next: null,
    origin: source && (source.origin ?? source),
    isRepeating: source ? source.isRepeating : isRepeated(placed.beat, note),
    isHammerTarget: false,
    isPitchControlled: false,
  };
  if (near) near.next = linked;
  if (note.bend || note.vibrato || placed.beat.whammy) (linked.origin ?? linked).isPitchControlled = true;
  return linked;
}

/** Notes that are played as strikes of their own are struck, unless a trill or tremolo already goes on there. */
function soundsOn(previous: PlacedNote, note: NoteModel, { beat }: PlacedBeat): boolean {
  if (note.tiedToPrevious) return previous.isRepeating || !hasReplacingEffect(beat, note);
  return previous.note.slide?.out === "legato" && !previous.isRepeating && !hasReplacingEffect(beat, note);
}

/** Hammer-ons lead to the next note on their string, or to a tapped one on the string beside it. */
function markHammerTargets(notes: readonly (readonly Linked[])[]): void {
  notes.forEach((beat, index) => {
    for (const { note, placed } of beat) {
      if (!note.hammerPullToNext) continue;
      let target: Linked | undefined;
      for (let later = index + 1; !target && later < notes.length; later += 1) {
        const [first] = notes[later]!;
        if (first && !isNear(placed, first.placed)) break;
        target = hammerTarget(note.string, notes[later]!);
      }
      if (target) target.isHammerTarget = true;
    }
  });
}

function hammerTarget(string: number, beat: readonly Linked[]): Linked | undefined {
  const own = beat.find(({ note }) => note.string === string);
  if (own) return own;
  const strung = beat
    .filter(({ note }) => note.string !== undefined)
    .sort((a, b) => a.note.string! - b.note.string!);
  const above = strung.findLast(({ note }) => note.string! < string);
  const below = strung.find(({ note }) => note.string! > string);
  return [above, below].find((neighbour) => neighbour?.note.isTapping);
}
