import {
  ACCENTS,
  BEND_TYPES,
  type BeatModel,
  type Bend,
  type BendPoint,
  COUNT_LIMIT,
  DYNAMICS,
  isBendCurve,
  isRecord,
  MAX_FRET,
  midiNumberOf,
  NOTE_VALUES,
  type NoteModel,
  noteIdentityKey,
  SLIDE_INS,
  SLIDE_OUTS,
  type Slide,
  type StringNoteModel,
  type TimeSignature,
  type Tuplet,
  VIBRATOS,
} from "@quavrelle/model";
import type { BeatClipboardPayload, SourceArticulation } from "./payload.ts";
import { flag, integer, listOf, number, oneOf, optional, type Reader, record, refuse } from "./readers.ts";

const KIND = "quavrelle-beats";

/**
 * Reads text from the clipboard: the copied beats with the fields that pasting keeps, or null when any part
 * of it is not what copying writes. Never throws.
 */
export function parsePayload(text: string): BeatClipboardPayload | null {
  // Spares the page from parsing megabytes that were copied elsewhere.
  if (!text.includes(KIND)) return null;
  try {
    return sanitizePayload(JSON.parse(text));
  } catch {
    return null;
  }
}

const sanitizeSlide = (value: unknown): Slide | undefined => {
  const slide = record<Slide>({ out: optional(oneOf(SLIDE_OUTS)), in: optional(oneOf(SLIDE_INS)) })(value);
  return slide.out || slide.in ? slide : undefined;
};

const sanitizeBend: Reader<Bend> = (value) => {
  const bend = record<Bend>({
    type: oneOf(BEND_TYPES),
    points: listOf(record<BendPoint>({ offset: number, quarterTones: number })),
  })(value);
  return isBendCurve(bend) ? bend : refuse();
};

type Techniques = Pick<
  StringNoteModel,
  | "tiedToPrevious"
  | "hammerPullToNext"
  | "isDead"
  | "isGhost"
  | "isPalmMute"
  | "isLetRing"
  | "isStaccato"
  | "vibrato"
  | "accent"
  | "slide"
  | "bend"
>;

const sanitizeTechniques = record<Techniques>({
  tiedToPrevious: flag,
  hammerPullToNext: flag,
  isDead: flag,
  isGhost: flag,
  isPalmMute: flag,
  isLetRing: flag,
  isStaccato: flag,
  vibrato: optional(oneOf(VIBRATOS)),
  accent: optional(oneOf(ACCENTS)),
  slide: optional(sanitizeSlide),
  bend: optional(sanitizeBend),
});

interface NoteForm {
  /** Any of them makes a note one of this form. */
  readonly keys: readonly string[];
  readonly place: Reader<object>;
  readonly banned: readonly (keyof Techniques)[];
}

const FORMS: readonly NoteForm[] = [
  {
    keys: ["string", "fret"],
    place: record({ string: integer(1, 10), fret: integer(0, MAX_FRET) }),
    banned: [],
  },
  {
    keys: ["octave", "tone"],
    place: record({ octave: integer(0, 10), tone: integer(0, 11) }),
    banned: ["hammerPullToNext", "slide"],
  },
  {
    keys: ["articulation"],
    place: record({ articulation: integer(0) }),
    banned: ["hammerPullToNext", "slide", "bend", "vibrato"],
  },
];

const sanitizeNote: Reader<NoteModel> = (value) => {
  if (!isRecord(value)) return refuse();
  const [form, another] = FORMS.filter(({ keys }) => keys.some((key) => key in value));
  if (!form || another) return refuse();
  const techniques = sanitizeTechniques(value);
  if (form.banned.some((name) => techniques[name] !== undefined)) return refuse();
  const note = { ...form.place(value), ...techniques } as NoteModel;
  return midiNumberOf(note) > 127 ? refuse() : note;
};

const sanitizeDots = (value: unknown): 1 | 2 | undefined => oneOf([0, 1, 2] as const)(value) || undefined;

type PastedBeat = Pick<BeatModel, "duration" | "dots" | "tuplet" | "isRest" | "dynamics" | "notes">;

const sanitizeBeatFields = record<PastedBeat>({
  duration: oneOf(NOTE_VALUES),
  dots: optional(sanitizeDots),
  tuplet: optional(
    record<Tuplet>({ numerator: integer(2, COUNT_LIMIT), denominator: integer(2, COUNT_LIMIT) }),
  ),
  isRest: flag,
  dynamics: optional(oneOf(DYNAMICS)),
  notes: listOf(sanitizeNote),
});

const sanitizeBeat: Reader<BeatModel> = (value) => {
  const beat = sanitizeBeatFields(value);
  const places = new Set(beat.notes.map(noteIdentityKey));
  const isSound = places.size === beat.notes.length && (beat.isRest === true) === (places.size === 0);
  return isSound ? beat : refuse();
};

const sanitizePayload = record<BeatClipboardPayload>({
  kind: oneOf([KIND]),
  formatVersion: oneOf([1]),
  sourceTimeSignature: record<TimeSignature>({ numerator: integer(1), denominator: integer(1) }),
  sourceArticulations: optional(
    listOf(
      record<SourceArticulation>({
        id: integer(Number.NEGATIVE_INFINITY),
        outputMidiNumber: integer(0, 127),
      }),
    ),
  ),
  beats: listOf(sanitizeBeat),
});
