import {
  type Accidental,
  type Bend,
  type GraceNoteModel,
  type Harmonic,
  harmonicPosition,
  isPercussionNote,
  isStringNote,
  midiNumberOf,
  type NoteModel,
  resolveSpelling,
  type Slide,
  type TrackModel,
  type Trill,
} from "@quavrelle/model";
import { parseIntSafe, propertiesOf } from "../../gpif/values.ts";
import { openPitch } from "../../import/notes.ts";
import { pitchElement, spelledPitchOf } from "../../tables/pitches.ts";
import {
  ACCENT_FLAGS,
  FILE_TICKS_PER_QUARTER,
  noteValueNumber,
  SLIDE_IN_FLAGS,
  SLIDE_OUT_FLAGS,
  STACCATO_FLAG,
  X_PROPERTIES,
} from "../../tables/properties.ts";
import { FINGER_WORDS, HARMONIC_WORDS, ORNAMENT_WORDS, VIBRATO_WORDS } from "../../tables/words.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { curveTexts, plainCurve } from "../curves.ts";
import {
  type FieldWriters,
  propertyOf,
  withChild,
  withFlag,
  withProperty,
  withPropertyFlag,
  withPropertyText,
  withText,
  withXProperty,
} from "../fields.ts";

/** Everything about a note but its place and its ties. */
export const NOTE_WRITERS: FieldWriters<NoteModel, WrittenStaff> = {
  hammerPullToNext: flag("HopoOrigin"),
  slide: writeSlide,
  isDead: flag("Muted"),
  bend: writeBend,
  accent: writeAccent,
  isStaccato: writeAccent,
  isGhost: (note, isOn) => withText(note, "AntiAccent", isOn ? "Normal" : null),
  isLetRing: (note, isOn, _, staff) => withFlag(note, "LetRing", isOn === true || staff.ringsByNote),
  isPalmMute: flag("PalmMuted"),
  isTapping: flag("LeftHandTapped"),
  showStringNumber: flag("ShowStringNumber"),
  vibrato: withVibrato,
  ornament: (note, ornament) => withText(note, "Ornament", ornament ? ORNAMENT_WORDS.write(ornament) : null),
  harmonic: writeHarmonic,
  trill: writeTrill,
  fingering: writeFingering,
};

/** The techniques that grace notes have too. */
export const GRACE_NOTE_WRITERS: FieldWriters<GraceNoteModel> = {
  hammerPullToNext: flag("HopoOrigin"),
  slide: writeSlide,
  isDead: flag("Muted"),
  bend: writeBend,
};

/** What the notes of one staff in one bar are written against. */
export interface WrittenStaff {
  readonly track: TrackModel;
  /** The file's open strings, lowest first. Keyboards and drums have made-up ones, since all notes lie on some. */
  readonly tuning: readonly number[];
  readonly capo: number;
  /** How many drums the file's kit has. Notes name others by their id. */
  readonly kitLength: number;
  /** Semitones from the sounding to the written notes. */
  readonly writtenOffset: number;
  /** Sharps of the key in which the file writes the staff, or flats when negative. */
  readonly key: number;
  /** The same of the key that sounds. */
  readonly concertKey: number;
  /** The staff lets all notes ring, and says so at each of them. */
  readonly ringsByNote: boolean;
}

export function withVibrato(note: XmlElement, vibrato: NoteModel["vibrato"]): XmlElement {
  return withText(note, "Vibrato", vibrato ? VIBRATO_WORDS.write(vibrato) : null);
}

type AnyNote = NoteModel | GraceNoteModel;

/**
 * Puts a note where the song has it, and writes all that depends on the place or on the track. `taken` are the
 * strings of the other notes that sound with it.
 */
export function withPlace(
  element: XmlElement,
  note: AnyNote,
  staff: WrittenStaff,
  taken: ReadonlySet<number>,
): XmlElement {
  const placed = withPosition(element, note, staff, taken);
  const trilled = "trill" in note ? writeTrill(placed, note.trill, note, staff) : placed;
  const touched = "harmonic" in note ? writeHarmonic(trilled, note.harmonic, note) : trilled;
  return withFlag(touched, "LetRing", ("isLetRing" in note && note.isLetRing === true) || staff.ringsByNote);
}

function withPosition(
  element: XmlElement,
  note: AnyNote,
  staff: WrittenStaff,
  taken: ReadonlySet<number>,
): XmlElement {
  const plain = ["Octave", "Tone", "Element", "Variation"].reduce(
    (written, name) => withProperty(written, name, null),
    element,
  );
  if (isPercussionNote(note as NoteModel)) return withDrum(plain, note.articulation!, staff, taken);
  const named = withText(plain, "InstrumentArticulation", 0);
  if (isStringNote(note as NoteModel)) {
    return withSound(withString(named, staff.tuning.length - note.string!, note.fret!), note, staff);
  }
  const midi = midiNumberOf(note);
  const string = stringFor(midi, stringIn(element), staff, taken);
  const placed =
    string === undefined
      ? withPropertyText(
          withPropertyText(withString(named, null, null), "Octave", "Number", note.octave!),
          "Tone",
          "Step",
          note.tone!,
        )
      : withString(named, string, midi - openPitch(staff, string));
  return withSound(placed, note, staff);
}

/** Puts a note on a string of the file and a fret; null takes them away. */
export const withString = (note: XmlElement, string: number | null, fret: number | null): XmlElement =>
  withPropertyText(withPropertyText(note, "String", "String", string), "Fret", "Fret", fret);

/** The string that a note lies on, counted from 0, the lowest. */
export const stringIn = (note: XmlElement): number =>
  parseIntSafe(propertiesOf(note).childText("String", "String"), -1);

/** Writes what a note on a string or at a pitch sounds, and how that is spelled. */
export function withSound(element: XmlElement, note: AnyNote, staff: WrittenStaff): XmlElement {
  const midi = isStringNote(note as NoteModel)
    ? openPitch(staff, staff.tuning.length - note.string!) + note.fret!
    : midiNumberOf(note);
  const accidental = "accidental" in note ? note.accidental : undefined;
  const isAtPitch = staff.writtenOffset % 12 === 0;
  return withPitch(
    withPropertyText(
      withPitch(element, "ConcertPitch", midi, staff.concertKey, isAtPitch ? accidental : undefined),
      "Midi",
      "Number",
      midi,
    ),
    "TransposedPitch",
    midi + staff.writtenOffset,
    staff.key,
    accidental,
  );
}

/** The note's own string, or the free one on which it lies nearest to the nut; undefined when all are taken. */
function stringFor(
  midi: number,
  own: number,
  staff: WrittenStaff,
  taken: ReadonlySet<number>,
): number | undefined {
  const free = [...staff.tuning.keys()].filter((string) => !taken.has(string));
  if (free.includes(own)) return own;
  const distance = (string: number): number => {
    const fret = midi - openPitch(staff, string);
    return fret < 0 ? 1000 - fret : fret;
  };
  return free.sort((a, b) => distance(a) - distance(b))[0];
}

const DRUM_PITCH = -12;

function withDrum(
  element: XmlElement,
  articulation: number,
  { kitLength, track, tuning }: WrittenStaff,
  taken: ReadonlySet<number>,
): XmlElement {
  const { id = articulation } = track.percussionArticulations?.[articulation] ?? {};
  const own = stringIn(element);
  const isFree = own >= 0 && !taken.has(own);
  const string = isFree ? own : ([...tuning.keys()].find((candidate) => !taken.has(candidate)) ?? 0);
  const placed = withString(
    withText(element, "InstrumentArticulation", articulation < kitLength ? articulation : id),
    string,
    id,
  );
  return withPitch(
    withPropertyText(withPitch(placed, "ConcertPitch", DRUM_PITCH, 0), "Midi", "Number", id),
    "TransposedPitch",
    DRUM_PITCH,
    0,
  );
}

/**
 * Sets a pitch property, unless it says so already: spelled as the accidental asks, where the pitch has it, or else by
 * the key.
 */
function withPitch(
  note: XmlElement,
  property: string,
  midi: number,
  key: number,
  asked?: Accidental,
): XmlElement {
  const spelling = resolveSpelling(key, midi, asked);
  const present = spelledPitchOf(propertyOf(note, property));
  if (present?.midi === midi && present.accidentalOffset === spelling.accidentalOffset) return note;
  return withProperty(note, property, (element) => withChild(element, "Pitch", pitchElement(spelling)));
}

function flag(property: string) {
  return (note: XmlElement, isOn: true | undefined): XmlElement =>
    withPropertyFlag(note, property, isOn === true);
}

const BEND_PROPERTIES = [
  "BendDestinationOffset",
  "BendDestinationValue",
  "BendMiddleOffset1",
  "BendMiddleOffset2",
  "BendMiddleValue",
  "BendOriginOffset",
  "BendOriginValue",
];

function writeBend(note: XmlElement, bend: Bend | undefined): XmlElement | null {
  const points = bend?.points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones }));
  const texts = points && curveTexts(plainCurve(points, ({ value }) => value));
  if (bend && !texts) return null;
  return BEND_PROPERTIES.reduce(
    (written, name) =>
      withPropertyText(
        written,
        name,
        "Float",
        texts?.[name.slice("Bend".length) as keyof typeof texts] ?? null,
      ),
    withPropertyFlag(note, "Bended", bend !== undefined),
  );
}

function writeSlide(note: XmlElement, slide: Slide | undefined): XmlElement {
  const flags = (slide?.out ? SLIDE_OUT_FLAGS[slide.out] : 0) + (slide?.in ? SLIDE_IN_FLAGS[slide.in] : 0);
  return withPropertyText(note, "Slide", "Flags", flags || null);
}

function writeAccent(note: XmlElement, _: unknown, { accent, isStaccato }: NoteModel): XmlElement {
  const flags = (accent ? ACCENT_FLAGS[accent] : 0) + (isStaccato ? STACCATO_FLAG : 0);
  return withText(note, "Accent", flags || null);
}

/** Where it is touched is always written: without it, other programs play the plain fret. */
function writeHarmonic(note: XmlElement, harmonic: Harmonic | undefined, record: NoteModel): XmlElement {
  const word = harmonic && HARMONIC_WORDS.write(harmonic.type);
  const type = word ? word.charAt(0).toUpperCase() + word.slice(1) : null;
  return withPropertyText(
    withPropertyText(
      withPropertyFlag(note, "Harmonic", harmonic !== undefined),
      "HarmonicFret",
      "HFret",
      harmonicPosition(record)?.toFixed(6) ?? null,
    ),
    "HarmonicType",
    "HType",
    type,
  );
}

/** The file has the pitch that a trill leads to, not its fret. */
function writeTrill(
  element: XmlElement,
  trill: Trill | undefined,
  note: NoteModel,
  staff: WrittenStaff,
): XmlElement {
  const number = noteValueNumber(trill?.speed);
  const pitch = trill && openPitch(staff, staff.tuning.length - (note.string ?? 0)) + trill.fret;
  return withXProperty(
    withText(element, "Trill", pitch ?? null),
    X_PROPERTIES.trillSpeed,
    number ? (4 * FILE_TICKS_PER_QUARTER) / number : null,
  );
}

function writeFingering(note: XmlElement, fingering: NoteModel["fingering"]): XmlElement {
  const text = (finger: NonNullable<typeof fingering>["left"]) =>
    finger && finger !== "noneOrDead" ? FINGER_WORDS.write(finger) : null;
  return withText(
    withText(note, "LeftFingering", text(fingering?.left)),
    "RightFingering",
    text(fingering?.right),
  );
}
