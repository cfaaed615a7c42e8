import {
  type Chord,
  clamp,
  compact,
  type GraceNoteModel,
  MAX_FRET,
  type NoteModel,
  noteIdentityKey,
  type PercussionNoteModel,
  type PitchedNoteModel,
  pitchOfMidi,
  type StringNoteModel,
  type TrackKind,
  type Vibrato,
  type WarningCollector,
  writtenPitch,
} from "@quavrelle/model";
import { flag } from "../gpif/values.ts";
import type { WarnAt } from "../warnings.ts";
import type { NoteEntry } from "./beat-records.ts";
import { bendOf } from "./curves.ts";
import type { ArticulationResolver } from "./drum-kit.ts";
import type { ParsedNote } from "./note-record.ts";

/** What the beats and notes of one staff are read against. */
export interface StaffContext {
  readonly kind: TrackKind;
  /** The file's open strings, lowest first. A keyboard's strings are made up, but its notes lie on them. */
  readonly tuning: readonly number[];
  readonly capo: number;
  /** Semitones from the written to the sounding notes. */
  readonly displayTransposition: number;
  readonly articulations: ArticulationResolver;
  /** By the id that beats name. */
  readonly chords: ReadonlyMap<string, Chord>;
  readonly trackIndex: number;
  readonly warnings: WarningCollector;
}

/** The notes of a beat. `vibrato` is the beat's, for notes without their own. */
export function convertNotes(
  notes: readonly NoteEntry[],
  vibrato: Vibrato | undefined,
  context: StaffContext,
  warn: WarnAt,
): readonly NoteModel[] {
  const converted = notes.flatMap((note) => {
    const place = placeOf(note.parsed, context, warn);
    if (place) return toNote(place, note, vibrato, context);
    warn("note-shape-unknown");
    return [];
  });
  return withoutCollisions(converted, warn);
}

/** The notes of a grace beat, which keep only where they stand and how they lead on. */
export function convertGraceNotes(
  notes: readonly NoteEntry[],
  context: StaffContext,
  warn: WarnAt,
): readonly GraceNoteModel[] {
  return notes.flatMap(({ isHammered, parsed }) => {
    const place = placeOf(parsed, context, warn);
    if (!place) return [];
    return compact<object>({
      ...place,
      ...(context.kind === "strings" && {
        hammerPullToNext: flag(isHammered),
        slide: unlessBlank(parsed.slide),
        isDead: parsed.techniques.isDead,
      }),
      ...(context.kind !== "percussion" && { bend: bendOf(parsed.bendPoints, false) }),
    }) as GraceNoteModel;
  });
}

function toNote(
  place: Place,
  note: NoteEntry,
  vibrato: Vibrato | undefined,
  context: StaffContext,
): NoteModel {
  const { parsed } = note;
  const read = {
    ...place,
    ...(note.isTied && { tiedToPrevious: true }),
    ...(context.kind === "strings" && stringTechniques(note, context)),
    ...(context.kind !== "percussion" && pitchTechniques(note, vibrato)),
    ...parsed.techniques,
  } as NoteModel;
  return isSpelled(read, parsed, context) ? ({ ...read, accidental: parsed.accidental } as NoteModel) : read;
}

type Techniques = Partial<Omit<StringNoteModel, "string" | "fret">>;

function stringTechniques({ isHammered, parsed }: NoteEntry, context: StaffContext): Techniques {
  const { trill } = parsed;
  return compact<Techniques>({
    hammerPullToNext: flag(isHammered),
    slide: unlessBlank(parsed.slide),
    harmonic: parsed.harmonic,
    trill: trill && { fret: trill.pitch - openPitch(context, parsed.string ?? 0), speed: trill.speed },
    isTapping: flag(parsed.isLeftHandTapped),
    showStringNumber: flag(parsed.showStringNumber),
  });
}

const pitchTechniques = ({ continuesBend, parsed }: NoteEntry, vibrato: Vibrato | undefined): Techniques =>
  compact<Techniques>({
    bend: bendOf(parsed.bendPoints, continuesBend),
    vibrato: parsed.vibrato ?? vibrato,
    fingering: unlessBlank(parsed.fingering),
  });

/**
 * Whether the file spells the pitch that is written here. It may write detuned instruments as if in tune, and harmonics
 * at their frets.
 */
function isSpelled(
  note: NoteModel,
  { accidental, spelledPitch }: ParsedNote,
  context: StaffContext,
): boolean {
  if (context.kind === "percussion" || !accidental) return false;
  const written = writtenPitch(note, context);
  return written === null || spelledPitch === undefined || (written - spelledPitch) % 12 === 0;
}

/** A record with any fields at all. */
const unlessBlank = <Fields extends object>(record: Fields): Fields | undefined =>
  Object.keys(record).length > 0 ? record : undefined;

/** Of the notes at one place the first stays, unless it is only tied and another is struck. */
function withoutCollisions(notes: readonly NoteModel[], warn: WarnAt): readonly NoteModel[] {
  const byPlace = new Map<string, NoteModel>();
  for (const note of notes) {
    const place = noteIdentityKey(note);
    const kept = byPlace.get(place);
    if (kept) warn("overlapping-note-approximated");
    if (!kept || (kept.tiedToPrevious && !note.tiedToPrevious)) byPlace.set(place, note);
  }
  return [...byPlace.values()];
}

/** Where a note stands, in the form that its staff asks for. */
type Place =
  | Pick<StringNoteModel, "string" | "fret">
  | Pick<PitchedNoteModel, "octave" | "tone">
  | Pick<PercussionNoteModel, "articulation">;

/** Undefined for a note that the staff can't hold. */
function placeOf(parsed: ParsedNote, context: StaffContext, warn: WarnAt): Place | undefined {
  const { articulation, fret, string } = parsed;
  const { articulations, kind, tuning } = context;
  if (kind === "percussion") {
    if (articulation === undefined) return undefined;
    return { articulation: articulations.resolve(articulation, warn) };
  }
  if (kind === "strings") {
    if (string === undefined) return undefined;
    const reached = clamp(fret, 0, MAX_FRET);
    if (reached !== fret) warn("fret-beyond-neck");
    return { string: tuning.length - string, fret: reached };
  }
  const pitch = string === undefined ? parsed.pitch : openPitch(context, string) + fret;
  if (pitch === undefined) return undefined;
  return pitchOfMidi(clamp(pitch, 0, 127));
}

/** The MIDI number of a string counted from 0, the lowest. */
export const openPitch = ({ capo, tuning }: Pick<StaffContext, "capo" | "tuning">, string: number): number =>
  (tuning[string] ?? 0) + capo;
