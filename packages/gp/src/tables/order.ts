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
