import type fc from "fast-check";
import {
  ACCENTS,
  ACCIDENTALS,
  BEND_TYPES,
  type Bend,
  type BendPoint,
  FINGERS,
  type Fingering,
  type GraceNoteModel,
  HARMONIC_TYPES,
  type Harmonic,
  type NoteModel,
  ORNAMENTS,
  type PercussionGraceNoteModel,
  type PercussionNoteModel,
  type PitchedGraceNoteModel,
  type PitchedNoteModel,
  SLIDE_INS,
  SLIDE_OUTS,
  type Slide,
  type StringGraceNoteModel,
  type StringNoteModel,
  type Trill,
  VIBRATOS,
} from "../../records/note.ts";
import type { TrackModel } from "../../records/track.ts";
import { NOTE_VALUES } from "../../time/ticks.ts";
import { trackKind } from "../../tracks.ts";
import { ascending, count, oneOf, record, yes } from "./record.ts";

const bend = record<Bend>(
  {
    type: oneOf(BEND_TYPES),
    points: ascending(record<BendPoint>({ offset: count(0, 60), quarterTones: count(0, 12) }, {}), "offset"),
  },
  {},
);

const isFilled = (held: object): boolean => Object.keys(held).length > 0;
const slide = record<Slide>({}, { out: oneOf(SLIDE_OUTS), in: oneOf(SLIDE_INS) }).filter(isFilled);
const fingering = record<Fingering>({}, { left: oneOf(FINGERS), right: oneOf(FINGERS) }).filter(isFilled);

const common = {
  tiedToPrevious: yes,
  isDead: yes,
  isGhost: yes,
  isPalmMute: yes,
  isLetRing: yes,
  isStaccato: yes,
  isTapping: yes,
  accent: oneOf(ACCENTS),
  ornament: oneOf(ORNAMENTS),
};

const pitchTechniques = { bend, vibrato: oneOf(VIBRATOS), fingering, accidental: oneOf(ACCIDENTALS) };

const fret = count(0, 24);
/** Those that a track may transpose by an octave: MIDI has no keys beyond. */
const pitch = { octave: count(1, 8), tone: count(0, 11) };

interface Notes {
  readonly note: fc.Arbitrary<NoteModel>;
  readonly graceNote: fc.Arbitrary<GraceNoteModel>;
}

/** The notes that a track can hold. */
export function notesFor(track: TrackModel): Notes {
  switch (trackKind(track)) {
    case "strings": {
      const place = { string: count(1, track.tuning!.length), fret };
      return {
        note: record<StringNoteModel>(place, {
          ...common,
          ...pitchTechniques,
          hammerPullToNext: yes,
          slide,
          harmonic: record<Harmonic>(
            { type: oneOf(HARMONIC_TYPES) },
            { artificialKey: oneOf([5, 7, 12, 19]) },
          ),
          trill: record<Trill>({ fret, speed: oneOf(NOTE_VALUES) }, {}),
          showStringNumber: yes,
        }),
        graceNote: record<StringGraceNoteModel>(place, { hammerPullToNext: yes, slide, isDead: yes, bend }),
      };
    }
    case "pitched":
      return {
        note: record<PitchedNoteModel>(pitch, { ...common, ...pitchTechniques }),
        graceNote: record<PitchedGraceNoteModel>(pitch, { bend }),
      };
    case "percussion": {
      const place = { articulation: count(0, track.percussionArticulations!.length - 1) };
      return {
        note: record<PercussionNoteModel>(place, common),
        graceNote: record<PercussionGraceNoteModel>(place, {}),
      };
    }
  }
}

/** What only one note of a beat may have. */
export const placeOf = ({ string, articulation, octave, tone }: NoteModel | GraceNoteModel): number =>
  string ?? articulation ?? octave! * 12 + tone!;
