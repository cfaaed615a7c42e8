/*
 * Joins the kinds from `kinds.ts` into one tree of checks that reaches from the song down to
 * single notes, and walks it in three ways: to list faults, to mend them, or to drop unknown
 * fields. Each walk starts at `song` and hands down a path and a callback, through which the
 * tables report what they meet. The tables are constants made from top to bottom, so one has to
 * stand above those that use it; the functions may come first, since they read `song` only when
 * called. Numbers that depend on the rest of the music mostly pass here as `plain` and are judged
 * by the other checks.
 */
import type { BarModel, SoundChange, SustainPedal, VoiceModel } from "../records/bar.ts";
import { CLEFS, SIMILE_MARKS } from "../records/bar.ts";
import {
  type Barre,
  BEAMING_MODES,
  type BeatModel,
  type Chord,
  CRESCENDOS,
  DYNAMICS,
  FADES,
  GOLPES,
  GRACE_TYPES,
  type GraceModel,
  type GraceStepModel,
  OTTAVAS,
  PICK_STROKES,
  RASGUEADOS,
  STEM_DIRECTIONS,
  STRUM_DIRECTIONS,
  STRUM_SPEEDS,
  type Strum,
  type Tuplet,
  WAHS,
  WHAMMY_TYPES,
  type Whammy,
  type WhammyPoint,
} from "../records/beat.ts";
import {
  BAR_LINE_STYLES,
  BAR_NUMBER_DISPLAYS,
  type BeamingRule,
  DIRECTIONS,
  FERMATA_TYPES,
  type Fermata,
  KEY_MODES,
  type KeySignature,
  type MasterBarModel,
  type RepeatEnd,
  type Section,
  type TempoChange,
  TRIPLET_FEELS,
} from "../records/master-bar.ts";
import {
  ACCENTS,
  ACCIDENTALS,
  BEND_TYPES,
  type Bend,
  type BendPoint,
  FINGERS,
  type Fingering,
  HARMONIC_TYPES,
  type Harmonic,
  MAX_FRET,
  ORNAMENTS,
  SLIDE_INS,
  SLIDE_OUTS,
  type Slide,
  type StringGraceNoteModel,
  type StringNoteModel,
  type Trill,
  VIBRATOS,
} from "../records/note.ts";
import {
  BRACKET_EXTEND_MODES,
  PAGE_TEXT_ALIGNS,
  PAGE_TEXT_ELEMENTS,
  PAGE_TEXT_SLOTS,
  type PageText,
  type SongModel,
  TRACK_NAME_MODES,
  TRACK_NAME_ORIENTATIONS,
  TRACK_NAME_POLICIES,
} from "../records/song.ts";
import type { PercussionArticulation, TrackModel } from "../records/track.ts";
import { MOST_ACCIDENTALS } from "../time/signatures.ts";
import { NOTE_VALUES } from "../time/ticks.ts";
import {
  BAR_LIMIT,
  BEAT_LIMIT,
  COUNT_LIMIT,
  clamp,
  isCount,
  isIntegerInRange,
  isNumberInRange,
  isRecord,
} from "../values.ts";
import {
  anything,
  each,
  flag,
  index,
  integer,
  isPlain,
  type Kind,
  kind,
  listOf,
  name,
  need,
  note,
  number,
  plain,
  record,
  remembered,
  sequenceOf,
  text,
  vital,
  vitalRecord,
  whole,
  word,
} from "./kinds.ts";

/*
 * What belongs in each field of a song: one table for each record, the song's at the end. A song from outside may hold
 * anything anywhere, and all that reads a song trusts these tables. A field that is missing in one doesn't compile.
 */

/**
 * The paths of the fields that hold what no song can have there, such as
 * `tracks[0].bars[2].voices[0].beats[1].duration`. Takes any value.
 */
export function unsoundFields(value: unknown): readonly string[] {
  // Filled by the callback while the tree is walked, so the paths come in the order of the walk.
  const paths: string[] = [];
  // What is no record has no fields to name, so the whole is reported as "song". Otherwise
  // `mended` is run for its reports alone and its result is dropped. Paths start empty and each
  // field adds a dot and its name, so `slice(1)` turns ".tracks[0].name" into "tracks[0].name".
  if (!isRecord(value)) paths.push("song");
  else if (!song.isSound(value)) song.mended(value, "", (path) => paths.push(path.slice(1)));
  return paths;
}

/**
 * The song with the nearest sound value, or none, in the place of each that no song can have; what the music can't do
 * without stays as it is, for the errors to name. The very same song when all is sound.
 */
export function withSoundFields(value: SongModel): { readonly song: SongModel; readonly mended: number } {
  // Mending copies the record it works on, so a sound song has to leave before that to stay the
  // same object.
  if (song.isSound(value)) return { song: value, mended: 0 };
  let mended = 0;
  // Counts reports, not changes: a beat with an unknown duration is reported and counted, yet
  // keeps that duration.
  const sound = song.mended(value, "", () => {
    mended += 1;
  });
  // The song's table is vital, so `mended` gives back a record here and not undefined.
  return { song: sound as SongModel, mended };
}

/**
 * The song without the fields that mean nothing to this version, and their paths. In a file they are kept, since a later
 * version may have written them; elsewhere who wrote them believes that they do something.
 */
export function withKnownFields(value: SongModel): {
  readonly song: SongModel;
  readonly unknown: readonly string[];
} {
  const unknown: string[] = [];
  // Only records and lists are searched. A pedalboard is held by `anything`, which has no
  // `pruned`, so unknown names inside it are neither reported nor dropped.
  const known = song.pruned?.(value, "", (path) => unknown.push(path.slice(1)));
  // Pruning builds new records even when it drops nothing, so the result is used only if a path
  // was reported; otherwise the caller gets its own song back.
  return unknown.length > 0 ? { song: known as SongModel, unknown } : { song: value, unknown };
}

/**
 * There is no fallback word, so a bad value is removed. Where the field is needed, as in a beaming
 * rule, the record around it goes too.
 */
const noteValue = word(NOTE_VALUES);
const ottava = word(OTTAVAS);
/**
 * Zero and negative scales fail, and a bad scale is dropped instead of being moved to the nearest
 * bound.
 */
const displayScale = kind((value) => isNumberInRange(value, 0.001, COUNT_LIMIT));
const barNumberDisplay = word(BAR_NUMBER_DISPLAYS);

/** So slow or fast that no time could be told from it is not what anybody meant. Others are judged with the music. */
const tempo = (isTempo: Kind["isSound"], high: number) => {
  // Zero, negative numbers and NaN are not extreme, so `isTempo` alone decides on them. With a
  // `high` of 10,000, a bpm of 20,000 becomes 10,000 and 0.5 becomes 1, while 0 passes here and is
  // an error in `validateTempoChanges`.
  const isExtreme = (value: unknown) => typeof value === "number" && value > 0 && (value < 1 || value > high);
  // A value that is wrong without being extreme is handed back unchanged, so it stays in the song
  // and its path is reported. Tempo changes set `isNeeded` back to false, so one without a bpm is
  // kept for the later check.
  return need(
    kind(
      (value) => isTempo(value) && !isExtreme(value),
      (value) => (isExtreme(value) ? clamp(Number(value), 1, high) : value),
    ),
  );
};

/**
 * Too many accidentals are cut to the nearest allowed number and a missing or unknown mode becomes
 * major, but without a number for the accidentals the whole signature goes.
 */
const keySignature = record<KeySignature>({
  accidentals: need(integer(-MOST_ACCIDENTALS, MOST_ACCIDENTALS)),
  mode: need(word(KEY_MODES, "major")),
});

/**
 * A missing name is reported as a fault of the chord, as `tracks[0].chords[1]`, and takes the
 * chord with it. Barre frets are not moved to a near one: [-1, 3] becomes [3].
 */
const chord = record<Chord>(
  {
    name: need(text),
    firstFret: plain,
    strings: listOf(plain),
    barreFrets: listOf(index(0)),
    ...each(flag, "showName", "showDiagram", "showFingering"),
  },
  { by: "name" },
);

/**
 * Neither side is needed, so one bad side leaves the other standing; if nothing is left, the slide
 * goes as well.
 */
const slide = record<Slide>({ out: word(SLIDE_OUTS), in: word(SLIDE_INS) });
/**
 * An unknown type becomes custom, since the points still tell the shape. Offsets and heights pass
 * as any plain value, because `validateBend` judges the curve as a whole.
 */
const bend = record<Bend>({
  type: need(word(BEND_TYPES, "custom")),
  points: need(listOf(record<BendPoint>(each(plain, "offset", "quarterTones")))),
});
/**
 * Nothing is mended in these, not even a null or a text: which of the keys are there decides the
 * form of a note, and `validateForm` and `validateRange` report the rest.
 */
const place = each(plain, "string", "fret", "octave", "tone", "articulation");

/**
 * A bad effect is mended or dropped while the note stays, since the table that `note` makes is
 * vital. A trill to fret 130 becomes 127, and one without a speed gets sixteenths. A fingering
 * with neither hand is sound here and is reported by `validateNote`.
 */
const beatNote = note<StringNoteModel>({
  ...place,
  ...each(flag, "tiedToPrevious", "hammerPullToNext", "isTapping", "showStringNumber"),
  ...each(flag, "isDead", "isGhost", "isPalmMute", "isLetRing", "isStaccato"),
  vibrato: word(VIBRATOS),
  accidental: word(ACCIDENTALS),
  accent: word(ACCENTS),
  ornament: word(ORNAMENTS),
  slide,
  harmonic: record<Harmonic>({
    type: need(word(HARMONIC_TYPES, "natural")),
    artificialKey: number(-COUNT_LIMIT, COUNT_LIMIT),
  }),
  // Older files have pitches in the place of frets, and imported ones frets below the open string.
  trill: record<Trill>({ fret: need(integer(-127, 127)), speed: need(word(NOTE_VALUES, "sixteenth")) }),
  bend,
  fingering: record<Fingering>({ left: word(FINGERS), right: word(FINGERS) }),
});

/**
 * Serves both the grace notes themselves and each step of a run. It is needed, so a step without
 * notes is dropped, and a grace without them goes as a whole.
 */
const graceNotes = need(
  sequenceOf(
    note<StringGraceNoteModel>({ ...place, ...each(flag, "hammerPullToNext", "isDead"), slide, bend }),
  ),
);
const stem = word(STEM_DIRECTIONS);

/**
 * Duration, dots and tuplet set how long the beat lasts, so wrong values there are kept and not
 * replaced by a guess. Around them less is at stake: a strum with an unknown speed becomes fast,
 * but one without a direction goes. Bad lines of lyrics give one report for `lyrics` as a whole.
 */
const beat = vitalRecord<BeatModel>({
  duration: need(vital((value) => (NOTE_VALUES as readonly unknown[]).includes(value))),
  notes: need(sequenceOf(beatNote)),
  text,
  lyrics: whole(listOf(text)),
  chord,
  dots: plain,
  tuplet: vitalRecord<Tuplet>(each(plain, "numerator", "denominator")),
  ...each(word(DYNAMICS), "dynamics", "chosenDynamics"),
  strum: record<Strum>({
    direction: need(word(STRUM_DIRECTIONS)),
    speed: need(word(STRUM_SPEEDS, "fast")),
  }),
  pickStroke: word(PICK_STROKES),
  tremoloPicking: noteValue,
  ...each(flag, "isRest", "slap", "pop", "tap", "slashed", "deadSlapped", "showTimer", "invertBeamDirection"),
  fade: word(FADES),
  crescendo: word(CRESCENDOS),
  wah: word(WAHS),
  golpe: word(GOLPES),
  rasgueado: word(RASGUEADOS),
  barre: record<Barre>({ fret: need(integer(0, MAX_FRET)), shape: word(["half"]) }),
  whammy: record<Whammy>({
    type: need(word(WHAMMY_TYPES, "custom")),
    points: need(listOf(record<WhammyPoint>(each(plain, "offset", "value")))),
  }),
  ottava,
  timer: number(0, 1e9),
  beamDirection: stem,
  computedBeamDirection: stem,
  beamingMode: word(BEAMING_MODES),
  grace: record<GraceModel>({
    type: need(word(GRACE_TYPES, "beforeBeat")),
    duration: plain,
    notes: graceNotes,
    run: listOf(record<GraceStepModel>({ notes: graceNotes, computedBeamDirection: stem })),
    computedBeamDirection: stem,
  }),
});

/**
 * A bar that has passed is remembered by identity, so an edit must put a new bar in its place: a
 * change made inside the old object would not be looked at. Missing voices or beats are reported
 * at the bar or voice itself. In a sound change a bank of 20,000 becomes 16,383, while one without
 * a program is dropped.
 */
const bar = remembered(
  vitalRecord<BarModel>(
    {
      voices: need(
        sequenceOf(vitalRecord<VoiceModel>({ beats: need(sequenceOf(beat, BEAT_LIMIT)) }, "beats")),
      ),
      simileMark: word(SIMILE_MARKS),
      displayScale,
      clef: word(CLEFS),
      clefOttava: ottava,
      sustainPedals: listOf(record<SustainPedal>(each(plain, "position", "type"))),
      keySignature,
      soundChanges: listOf(
        record<SoundChange>({
          position: need(number(0, 1)),
          midiProgram: need(integer(0, 127)),
          midiBank: integer(0, 128 * 128 - 1),
          label: text,
        }),
      ),
      barNumberDisplay,
    },
    "voices",
  ),
);

/**
 * For `staffLine` only whole numbers beyond the limit are moved to it; a fraction or a text passes
 * as plain. Setting `isNeeded` to false lets the field be missing without a report.
 */
const articulation = vitalRecord<PercussionArticulation>({
  ...each(plain, "id", "outputMidiNumber"),
  staffLine: {
    ...kind(
      (value) => isPlain(value) && (!Number.isInteger(value) || isCount(value, -COUNT_LIMIT)),
      (value) => (typeof value === "number" ? clamp(value, -COUNT_LIMIT, COUNT_LIMIT) : value),
    ),
    isNeeded: false,
  },
  ...each(text, "elementType", "noteHeadDefault", "noteHeadHalf", "noteHeadWhole"),
  ...each(text, "techniqueSymbol", "techniqueSymbolPlacement"),
});

/**
 * Also used for a track's `midiProgram`, which has the same range of 0 to 127.
 */
const isPitch = (value: unknown): boolean => isIntegerInRange(value, 0, 127);

/**
 * One bad pitch makes the whole tuning a fault, and it is kept as it is, since leaving a string
 * out would renumber the others. Percussion articulations keep their places because notes refer to
 * them by number, while a chord beyond mending is taken out of its list. A volume of 20 becomes
 * 16.
 */
const track = vitalRecord<TrackModel>({
  name,
  shortName: text,
  midiProgram: need(vital(isPitch)),
  ...each(number(0, 16), "volume", "balance"),
  tuning: vital((value) => Array.isArray(value) && value.length <= COUNT_LIMIT && value.every(isPitch)),
  bars: need(sequenceOf(bar, BAR_LIMIT)),
  midiBank: integer(0, 128 * 128 - 1),
  ...each(text, "tuningName", "color"),
  ...each(plain, "capo", "standardNotationLineCount", "defaultSystemsLayout"),
  ...each(flag, "isPercussion", "staffOfPrevious", "autoLetRing", "isMute", "isSolo"),
  ...each(flag, "showTablature", "showStandardNotation", "showSlash", "showNumbered"),
  isVisibleOnMultiTrack: flag,
  ...each(integer(-127, 127), "displayTransposition", "transposition"),
  ...each(listOf(plain, BAR_LIMIT), "systemsLayout", "systemBreaks"),
  percussionArticulations: sequenceOf(articulation),
  chords: listOf(chord),
  pedalboard: anything,
});

/**
 * A repeat count outside 1 to 100 and a bad time signature stay to be reported, as another value
 * would change the course of the music. Alternate endings start at 1, so [0, 2] becomes [2].
 * Repeated directions pass here and are found in `validateMasterBars`.
 */
const masterBar = vitalRecord<MasterBarModel>({
  section: record<Section>({ text: need(text), marker: text }, { by: "text" }),
  repeatEnd: vitalRecord<RepeatEnd>({ count: need(vital((value) => isIntegerInRange(value, 1, 100))) }),
  timeSignature: vital(
    (value) => isRecord(value) && isCount(value.numerator, 1) && isCount(value.denominator, 1),
  ),
  keySignature,
  ...each(flag, "timeSignatureCommon", "repeatStart", "isDoubleBar", "isFreeTime", "isAnacrusis"),
  alternateEndings: listOf(index(1)),
  tempoChanges: listOf(
    record<TempoChange>({
      position: plain,
      bpm: { ...tempo(isPlain, 10_000), isNeeded: false },
      isLinear: flag,
      label: text,
    }),
  ),
  tripletFeel: word(TRIPLET_FEELS),
  directions: listOf(word(DIRECTIONS)),
  ...each(word(BAR_LINE_STYLES), "barLineLeft", "barLineRight"),
  fermata: listOf(
    record<Fermata>({ ...each(plain, "offset", "length"), type: need(word(FERMATA_TYPES, "medium")) }),
  ),
  beamingRule: record<BeamingRule>({ duration: need(noteValue), groups: need(listOf(index(0))) }),
  displayScale,
});

/** The whole of what a song can have. */
export const song = vitalRecord<SongModel>({
  title: name,
  ...each(text, "subtitle", "artist", "album", "words", "music", "copyright", "notices"),
  ...each(text, "instructions", "tab", "tempoLabel"),
  tempoBpm: tempo(Number.isFinite, Number.POSITIVE_INFINITY),
  masterBars: need(sequenceOf(masterBar, BAR_LIMIT)),
  tracks: need(sequenceOf(track)),
  defaultSystemsLayout: plain,
  ...each(listOf(plain, BAR_LIMIT), "systemsLayout", "systemBreaks"),
  ...each(flag, "chordDiagramsOnTop", "chordDiagramsInScore", "displayTuning", "hideDynamics"),
  ...each(flag, "useSystemSignSeparator", "extendBarLines", "hideUselessRests", "hideTupletBracket"),
  multiTrackMultiBarRest: flag,
  perTrackMultiBarRest: listOf(index(0)),
  barNumberDisplay,
  bracketExtendMode: word(BRACKET_EXTEND_MODES),
  ...each(word(TRACK_NAME_POLICIES), "singleTrackTrackNamePolicy", "multiTrackTrackNamePolicy"),
  ...each(word(TRACK_NAME_MODES), "firstSystemTrackNameMode", "otherSystemsTrackNameMode"),
  ...each(
    word(TRACK_NAME_ORIENTATIONS),
    "firstSystemTrackNameOrientation",
    "otherSystemsTrackNameOrientation",
  ),
  pageTexts: listOf(
    record<PageText>({
      slot: need(word(PAGE_TEXT_SLOTS)),
      element: need(word(PAGE_TEXT_ELEMENTS)),
      template: need(text),
      align: word(PAGE_TEXT_ALIGNS),
      hidden: flag,
    }),
  ),
  pedalboards: anything,
});
