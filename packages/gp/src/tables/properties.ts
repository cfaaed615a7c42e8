import {
  type Accent,
  clamp,
  type NoteModel,
  type NoteValue,
  type SlideIn,
  type SlideOut,
  UNITY_VOLUME,
} from "@quavrelle/model";

/** The extended properties of master bars, bars and beats, by number. */
export const X_PROPERTIES = {
  /** How many of the beaming rule's steps make a whole note. */
  beamingUnit: "1124139010",
  masterBarScale: "1124073984",
  barScale: "1124139520",
  /** How long a strum takes, in the file's ticks. Arpeggios have a property of their own. */
  brushDuration: "687935489",
  arpeggioDuration: "687931393",
  invertBeam: "1124204545",
  /** How long each note of a trill lasts, in the file's ticks. */
  trillSpeed: "688062467",
} as const;

/** The extended property of a beaming rule's group, of which a rule has at most 32. */
export const BEAMING_GROUP_BASE = 1124139264;
export const MAX_BEAMING_GROUPS = 32;

/** Strums that take longer are slow. */
export const SLOW_BRUSH = 60;

/** Note values by how many of them make a whole note. */
export const NOTE_VALUE_NUMBERS: ReadonlyMap<number, NoteValue> = new Map([
  [1, "whole"],
  [2, "half"],
  [4, "quarter"],
  [8, "eighth"],
  [16, "sixteenth"],
  [32, "thirtySecond"],
  [64, "sixtyFourth"],
]);

const numbersByValue = new Map([...NOTE_VALUE_NUMBERS].map(([number, value]) => [value, number]));

/** How many of a note value make a whole note; undefined without one. */
export const noteValueNumber = (value: NoteValue | undefined): number | undefined =>
  value && numbersByValue.get(value);

/** The quarter notes in each unit that a tempo may count. */
export const TEMPO_UNITS: ReadonlyMap<number, number> = new Map([
  [1, 0.5],
  [2, 1],
  [3, 1.5],
  [4, 2],
  [5, 3],
]);

/** The bits of a slide's flags. */
export const SLIDE_OUT_FLAGS = {
  shift: 1,
  legato: 2,
  outDown: 4,
  outUp: 8,
  pickSlideDown: 64,
  pickSlideUp: 128,
} as const satisfies Record<SlideOut, number>;
export const SLIDE_IN_FLAGS = { fromBelow: 16, fromAbove: 32 } as const satisfies Record<SlideIn, number>;

/** The bits of a note's accent. */
export const STACCATO_FLAG = 1;
export const ACCENT_FLAGS = { heavy: 4, normal: 8, tenuto: 16 } as const satisfies Record<Accent, number>;

/** The nodes of a string that lie beside a fret. */
const HARMONIC_NODES: ReadonlyMap<number | undefined, number> = new Map([
  [3, 3.2],
  [6, 5.8],
  [8, 8.2],
  [10, 9.6],
  [15, 14.7],
  [22, 21.7],
]);

/** Where a file says that a natural harmonic is touched, when that isn't at its fret itself. */
export const harmonicNode = ({ fret, harmonic }: NoteModel): number | undefined =>
  harmonic?.type === "natural" ? HARMONIC_NODES.get(fret) : undefined;

/** Bends and whammies count hundredths of a whole tone and of the beat; the song quarter tones and sixtieths. */
export const CURVE_VALUE_UNIT = 25;
export const CURVE_OFFSET_UNIT = 0.6;

/** So many ticks make a quarter note in the file's durations of trills and strums. */
export const FILE_TICKS_PER_QUARTER = 480;

/*
 * What elements hold, in the order in which Guitar Pro writes it. Nothing says that it reads any other. Properties go
 * by their names.
 */
const ORDERS = {
  Score:
    "Title SubTitle Artist Album Words Music WordsAndMusic Copyright Tabber Instructions Notices FirstPageHeader FirstPageFooter PageHeader PageFooter ScoreSystemsDefaultLayout ScoreSystemsLayout ScoreZoomPolicy ScoreZoom MultiVoice",
  MasterTrack: "Anacrusis Tracks Automations RSE",
  Automation: "Type Linear Bar Position Visible Text Value",
  Track:
    "Name ShortName Color SystemsDefautLayout SystemsLayout AutoBrush LetRingThroughout PalmMute AutoAccentuation PlayingStyle UseOneChannelPerString IconId InstrumentSet NotationPatch Transpose RSE ForcedSound Sounds MidiConnection PlaybackState AudioEngineState Lyrics Staves Automations",
  Sound: "Name Label Path Role MIDI RSE",
  MasterBar:
    "Key Time FreeTime DoubleBar Repeat AlternateEndings Directions Section TripletFeel Fermatas Bars XProperties",
  Key: "AccidentalCount Mode TransposeAs",
  Section: "Letter Text",
  Fermata: "Type Offset Length",
  Bar: "Clef Ottavia SimileMark Voices XProperties",
  Beat: "GraceNotes Dynamic Rhythm TransposedPitchStemOrientation TransposedPitchStemOrientationUserDefined UserTransposedPitchStemOrientation ConcertPitchStemOrientation Legato Chord DeadSlapped Ottavia Golpe Whammy FreeText Tremolo Fadding Arpeggio Hairpin Slashed Wah Timer Lyrics Notes Properties XProperties",
  Note: "LetRing Vibrato Tie Accent AntiAccent LeftFingering RightFingering Trill Ornament InstrumentArticulation Properties XProperties",
  Rhythm: "NoteValue AugmentationDot PrimaryTuplet",
  Properties:
    "Bended BendDestinationOffset BendDestinationValue BendMiddleOffset1 BendMiddleOffset2 BendMiddleValue BendOriginOffset BendOriginValue ConcertPitch Fret Harmonic HarmonicFret HarmonicType HopoDestination HopoOrigin LeftHandTapped Midi Muted PalmMuted ShowStringNumber Slide String Tapped TransposedPitch " +
    "Brush PickStroke Slapped Popped Rasgueado BarreFret BarreString PrimaryPickupVolume PrimaryPickupTone VibratoWTremBar " +
    "CapoFret FretCount PartialCapoFret PartialCapoStringFlags Tuning ChordCollection ChordWorkingSet DiagramCollection DiagramWorkingSet TuningFlat Name",
};

/** The names of an element's children in their order; none for an element that gets no new children. */
export const CHILD_ORDERS: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries(ORDERS).map(([name, order]) => [name, order.split(" ")]),
);

/*
 * Both mixers have faders that go beyond a sound as recorded: the song's stand at 15 of 16 for it, the file's
 * at 0.8 of 1. In between they keep their places, so a mix looks the same in both.
 */
const UNITY_FADER = 0.8;

/** The nearest whole volume. */
export const volumeOfFader = (fader: number): number =>
  clamp(Math.round((fader * UNITY_VOLUME) / UNITY_FADER), 0, 16);

export const faderOfVolume = (volume: number): number => (volume * UNITY_FADER) / UNITY_VOLUME;

/** From 0 (left) to 16 (right), as the song counts. */
export const balanceOfFader = (fader: number): number => clamp(Math.floor(fader * 16), 0, 16);
