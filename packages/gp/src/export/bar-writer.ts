import {
  type Accidental,
  type BarModel,
  type BeatModel,
  type GraceNoteModel,
  graceStepsOf,
  isPercussionNote,
  isSameList,
  isSameValue,
  type NoteModel,
} from "@quavrelle/model";
import { childText } from "../gpif/values.ts";
import { GRACE_WORDS, NOTE_VALUE_WORDS } from "../tables/words.ts";
import type { XmlElement } from "../xml/parse.ts";
import { type BeatPlaces, beatPlaces, partAt, type Row, type ScoreDraft } from "./draft.ts";
import { propertyOf, withProperty, withPropertyFlag, withText, writeFields } from "./fields.ts";
import { withTie } from "./links.ts";
import { align, barKey, beatKey, noteKey } from "./matching.ts";
import { PLAIN_BEAT, PLAIN_GRACE_BEAT, PLAIN_NOTE, PLAIN_VOICE } from "./new-rows.ts";
import { BAR_WRITERS, BEAT_WRITERS, RHYTHM_WRITERS, withDynamics, withStem } from "./writers/beats.ts";
import type { ChordLibrary } from "./writers/chords.ts";
import {
  GRACE_NOTE_WRITERS,
  NOTE_WRITERS,
  stringIn,
  type WrittenStaff,
  withPlace,
  withSound,
  withVibrato,
} from "./writers/notes.ts";

/** What decides how the bars of a staff are written. */
export interface BarContext extends WrittenStaff {
  readonly chords: ChordLibrary;
  /** Lyrics of the beats would silence those that stand with the tracks. */
  readonly canHaveLyrics: boolean;
  /** The strings changed, or what they let ring: every note then says something else than before. */
  readonly rewritesNotes: boolean;
}

type Path = readonly number[];

/**
 * Writes a staff's bars into the rows that the file has for them. Each record comes with what its row was read
 * as: only the difference is written. Beats and notes that are new get plain rows, the others keep theirs.
 */
export class BarWriter {
  readonly #draft: ScoreDraft;
  readonly #masterBar: Row;
  readonly #context: BarContext;

  constructor(draft: ScoreDraft, masterBar: Row, context: BarContext) {
    this.#draft = draft;
    this.#masterBar = masterBar;
    this.#context = context;
  }

  /** The bar at the index among those of the master bar. */
  write(index: number, bar: BarModel, before: BarModel): void {
    if (isSameValue(bar, before) && !this.#context.rewritesNotes) return;
    // A bar that several master bars name is one bar to the file: only different music parts them.
    const isShared = this.#draft.isShared(partAt(this.#masterBar, [index]));
    if (isShared && barKey(bar) === barKey(before)) return;

    this.#change([index], (element) => writeFields(BAR_WRITERS, element, bar, before, this.#context));
    const voiceCount = Math.max(bar.voices.length, before.voices.length);
    for (let voice = 0; voice < voiceCount; voice += 1) {
      this.#writeVoice([index], voice, bar.voices[voice]?.beats ?? [], before.voices[voice]?.beats ?? []);
    }
  }

  #change(path: Path, change: (element: XmlElement) => XmlElement): void {
    this.#draft.change(this.#masterBar, path, change);
  }

  #setParts(path: Path, parts: readonly (Row | null)[]): void {
    if (isSameList(parts, partAt(this.#masterBar, path).parts)) return;
    this.#draft.setParts(this.#draft.own(this.#masterBar, ...path), parts);
  }

  #writeVoice(bar: Path, voice: number, beats: readonly BeatModel[], before: readonly BeatModel[]): void {
    if (isSameValue(beats, before) && !this.#context.rewritesNotes) return;
    const voices = partAt(this.#masterBar, bar).parts;
    if (beats.length === 0 || !voices[voice]) {
      const filled = Array.from({ length: Math.max(4, voices.length) }, (_, index) => voices[index] ?? null);
      const plain = beats.length === 0 ? null : this.#draft.add("Voices", PLAIN_VOICE);
      this.#setParts(bar, filled.with(voice, plain));
    }
    if (beats.length > 0) this.#writeBeats([...bar, voice], beats, before);
  }

  #writeBeats(voice: Path, beats: readonly BeatModel[], before: readonly BeatModel[]): void {
    const row = partAt(this.#masterBar, voice);
    const places = beatPlaces(row);
    const known = places.length === before.length ? before : [];
    const sources = align(beats.map(beatKey), known.map(beatKey));

    this.#setParts(
      voice,
      beats.flatMap((beat, index) => {
        const source = sources[index] ?? -1;
        return this.#rowsOf(beat, known[source], row, places[source]);
      }),
    );

    const now = beatPlaces(partAt(this.#masterBar, voice));
    beats.forEach((beat, index) => {
      const old = known[sources[index] ?? -1];
      if (isSameValue(beat, old) && !this.#context.rewritesNotes) return;
      const { graces, main } = now[index]!;
      this.#writeBeat([...voice, main], beat, old ?? {});
      const gracePaths = graces.map((at) => [...voice, at]);
      this.#writeGrace(gracePaths, beat, old ?? {});
    });
  }

  /** The rows of a beat and of its grace notes: those that it had, and new ones where it needs more. */
  #rowsOf(
    beat: BeatModel,
    before: BeatModel | undefined,
    voice: Row,
    place: BeatPlaces | undefined,
  ): readonly Row[] {
    const graces = (place?.graces ?? []).map((at) => voice.parts[at]!);
    const stepCount = graceStepsOf(beat.grace).length;
    const steps =
      stepCount === graceStepsOf(before?.grace).length
        ? graces
        : Array.from(
            { length: stepCount },
            (_, step) => graces[step] ?? this.#draft.add("Beats", PLAIN_GRACE_BEAT),
          );
    return [...steps, place ? voice.parts[place.main]! : this.#draft.add("Beats", PLAIN_BEAT)];
  }

  #writeBeat(place: Path, beat: BeatModel, before: Partial<BeatModel>): void {
    const { chord } = beat;
    this.#change(place, (element) => {
      const written = writeFields(BEAT_WRITERS, element, beat, before, this.#context);
      if (isSameValue(chord, before.chord)) return written;
      const id = chord ? this.#context.chords.idOf(chord, childText(element, "Chord")) : null;
      return withText(written, "Chord", id, "forPeople");
    });
    this.#draft.changeRhythm(this.#masterBar, place, (rhythm) =>
      writeFields(RHYTHM_WRITERS, rhythm, beat, before, undefined),
    );
    this.#writeNotes(place, beat.notes, before.notes ?? [], (element, note, old) => {
      const isTied = note.tiedToPrevious === true;
      const isTiedBefore = old.tiedToPrevious === true;
      const tied = isTied === isTiedBefore ? element : withTie(element, { destination: isTied });
      return writeFields(NOTE_WRITERS, tied, note, old, this.#context);
    });
    this.#writeTap(place, beat.tap === true);
    this.#writeVibrato(place, beat.notes);
  }

  /** Files say at its notes that a beat is tapped: one that does is enough. */
  #writeTap(beat: Path, isTapped: boolean): void {
    const notes = partAt(this.#masterBar, beat).parts;
    if (isTapped === notes.some((note) => note && propertyOf(note.element, "Tapped"))) return;
    for (const index of notes.keys())
      this.#change([...beat, index], (element) => withPropertyFlag(element, "Tapped", isTapped));
  }

  /** Vibrato with the bar is read as one of each note: when a note goes without, the others say it themselves. */
  #writeVibrato(beat: Path, notes: readonly NoteModel[]): void {
    const { element } = partAt(this.#masterBar, beat);
    if (!propertyOf(element, "VibratoWTremBar")) return;
    if (notes.every((note) => note.vibrato || isPercussionNote(note))) return;
    this.#change(beat, (written) => withProperty(written, "VibratoWTremBar", null));
    notes.forEach((note, index) => {
      this.#change([...beat, index], (written) => withVibrato(written, note.vibrato));
    });
  }

  /**
   * The group's steps stand in beats of their own, as loud as the one that they lead to. There may be more of them than
   * steps with notes.
   */
  #writeGrace(places: readonly Path[], { dynamics, grace }: BeatModel, before: Partial<BeatModel>): void {
    if (!grace) return;
    const steps = [grace, ...(grace.run ?? [])];
    const known = before.grace ? [before.grace, ...(before.grace.run ?? [])] : [];
    places.forEach((place, index) => {
      const { computedBeamDirection: stem, notes = [] } = steps[index] ?? {};
      const old = known[index];
      this.#change(place, (element) => {
        const typed = withText(element, "GraceNotes", GRACE_WORDS.write(grace.type));
        const played = dynamics === (old && before.dynamics) ? typed : withDynamics(typed, dynamics);
        return stem === old?.computedBeamDirection ? played : withStem(played, stem);
      });
      if (!old) {
        this.#draft.changeRhythm(this.#masterBar, place, (rhythm) =>
          withText(rhythm, "NoteValue", NOTE_VALUE_WORDS.write(grace.duration)),
        );
      }
      this.#writeNotes(place, notes, old?.notes ?? [], (element, note, oldNote) =>
        writeFields(GRACE_NOTE_WRITERS, element, note, oldNote, undefined),
      );
    });
  }

  #writeNotes<Note extends NoteModel | GraceNoteModel>(
    beat: Path,
    notes: readonly Note[],
    before: readonly Note[],
    write: (element: XmlElement, note: Note, old: Partial<Note>) => XmlElement,
  ): void {
    const rows = partAt(this.#masterBar, beat).parts;
    const known = rows.length === before.length ? before : [];
    const sources = align(notes.map(noteKey), known.map(noteKey));
    this.#setParts(
      beat,
      sources.map((source) => rows[source ?? -1] ?? this.#draft.add("Notes", PLAIN_NOTE)),
    );

    const { rewritesNotes } = this.#context;
    const isAtPlace = notes.map((note, index) => {
      const old = known[sources[index] ?? -1];
      return old !== undefined && !rewritesNotes && noteKey(old) === noteKey(note);
    });
    const stringAt = (index: number): number => stringIn(partAt(this.#masterBar, [...beat, index]).element);
    const taken = new Set([...notes.keys()].filter((index) => isAtPlace[index]).map(stringAt));
    notes.forEach((note, index) => {
      const old = known[sources[index] ?? -1];
      if (isSameValue(note, old) && !rewritesNotes) return;
      this.#change([...beat, index], (element) => {
        const spelled =
          spellingOf(note) === spellingOf(old) ? element : withSound(element, note, this.#context);
        const placed = isAtPlace[index] ? spelled : withPlace(element, note, this.#context, taken);
        return write(placed, note, old ?? {});
      });
      taken.add(stringAt(index));
    });
  }
}

/** Grace notes have none of their own. */
const spellingOf = (note: NoteModel | GraceNoteModel | undefined): Accidental | undefined =>
  note && "accidental" in note ? note.accidental : undefined;
