import { type GraceNoteModel, isPitchedNote, midiNumberOf, type NoteModel } from "@quavrelle/model";
import { openPitch } from "../import/notes.ts";
import { partAt, type ScoreDraft } from "./score/draft.ts";
import { type StaffContext, stringIn, withString } from "./writers/notes.ts";

/** A note in the file, by its way down from the master bar. */
export interface Place {
  readonly barIndex: number;
  readonly path: readonly number[];
  readonly note: NoteModel | GraceNoteModel;
  readonly isGrace: boolean;
}

/**
 * The made-up strings of a keyboard's voice. A tied note sounds whatever was played last on its string, so it has to
 * lie on the string of the note that it goes on from.
 */
export class HeldStrings {
  readonly #draft: ScoreDraft;
  readonly #tuning: Pick<StaffContext, "tuning" | "capo">;
  /** What was played last on each string. */
  readonly #pitches = new Map<number, number>();
  /** The last bar in which a note went to another string. */
  lastMove = -1;

  constructor(draft: ScoreDraft, tuning: Pick<StaffContext, "tuning" | "capo">) {
    this.#draft = draft;
    this.#tuning = tuning;
  }

  /**
   * Puts a note of a chord on the string of an earlier one, and gives its own to the note that lay there. False when
   * the string played something else in between.
   */
  hold(place: Place, from: Place, chord: readonly Place[]): boolean {
    if (!isPitchedNote(place.note as NoteModel)) return true;
    const [own, wanted] = [this.#stringOf(place), this.#stringOf(from)];
    if (wanted >= 0 && this.#pitches.get(wanted) !== midiNumberOf(place.note)) return false;
    if (own === wanted) return true;
    const bar = partAt(this.#draft.masterBars[place.barIndex]!, place.path.slice(0, 1));
    if (own < 0 || wanted < 0 || this.#draft.isShared(bar)) return false;
    const other = chord.find((note) => this.#stringOf(note) === wanted);
    this.#move(place, wanted);
    if (other) this.#move(other, own);
    return true;
  }

  /** A chord was played. A grace note passes without ending what its string holds. */
  play(chord: readonly Place[]): void {
    for (const place of chord) {
      const string = this.#stringOf(place);
      if (!place.isGrace || !this.#pitches.has(string)) this.#pitches.set(string, midiNumberOf(place.note));
    }
  }

  #stringOf({ barIndex, path }: Place): number {
    return stringIn(partAt(this.#draft.masterBars[barIndex]!, path).element);
  }

  #move({ barIndex, note, path }: Place, string: number): void {
    const fret = midiNumberOf(note) - openPitch(this.#tuning, string);
    this.#draft.change(this.#draft.masterBars[barIndex]!, path, (row) => withString(row, string, fret));
    this.lastMove = barIndex;
  }
}
