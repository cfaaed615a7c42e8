import { elementOf } from "../../xml/index.ts";

/*
 * What new rows start from: everything that the file wants to have and the song doesn't know, and otherwise
 * the values that a song leaves out.
 */

const BEAT_REST = `<TransposedPitchStemOrientation>Undefined</TransposedPitchStemOrientation><ConcertPitchStemOrientation>Undefined</ConcertPitchStemOrientation><Properties><Property name="PrimaryPickupVolume"><Float>0.500000</Float></Property><Property name="PrimaryPickupTone"><Float>0.500000</Float></Property></Properties>`;

/** Its place and pitches are always written. */
export const PLAIN_NOTE = elementOf(
  `<Note><InstrumentArticulation>0</InstrumentArticulation><Properties><Property name="ConcertPitch"/><Property name="Fret"/><Property name="Midi"/><Property name="String"/><Property name="TransposedPitch"/></Properties></Note>`,
);
export const PLAIN_BEAT = elementOf(`<Beat><Dynamic>F</Dynamic><Rhythm/>${BEAT_REST}</Beat>`);
export const PLAIN_GRACE_BEAT = elementOf(
  `<Beat><GraceNotes>BeforeBeat</GraceNotes><Dynamic>F</Dynamic><Rhythm/>${BEAT_REST}</Beat>`,
);
export const PLAIN_VOICE = elementOf("<Voice><Beats></Beats></Voice>");
export const PLAIN_BAR = elementOf("<Bar><Clef>G2</Clef><Voices></Voices></Bar>");
export const PLAIN_MASTER_BAR = elementOf(
  "<MasterBar><Key><AccidentalCount>0</AccidentalCount><Mode>Major</Mode><TransposeAs>Sharps</TransposeAs></Key><Time>4/4</Time><Bars></Bars></MasterBar>",
);
