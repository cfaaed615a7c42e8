/*
 * Builds the XML that new notes, beats, voices, bars, master bars and tracks start as. Most of it
 * is parsed once, when the module loads, so each use gets the same element; a bar and a track are
 * built at each call because they depend on their staves. For a track, `plainTrack` chooses the
 * instrument's words by its kind, the MIDI channels by what other tracks hold and a tuning for
 * each staff, and sets them into one template. The track's own name and colour aren't taken from
 * the song here: the template has an empty name and a fixed colour.
 */
import {
  instrumentKindOf,
  isBassTrack,
  type TrackKind,
  type TrackModel,
  trackKind,
  usualClef,
} from "@quavrelle/model";
import { childText, parseIntSafe } from "../gpif/values.ts";
import { CLEF_WORDS } from "../tables/words.ts";
import { childElement, elementOf } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import type { Staves } from "./matching.ts";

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

/**
 * Differs from `PLAIN_BEAT` only in `GraceNotes`, which stands first.
 */
export const PLAIN_GRACE_BEAT = elementOf(
  `<Beat><GraceNotes>BeforeBeat</GraceNotes><Dynamic>F</Dynamic><Rhythm/>${BEAT_REST}</Beat>`,
);

export const PLAIN_VOICE = elementOf("<Voice><Beats></Beats></Voice>");

/**
 * Takes the staff because the clef follows from it; the voices are still empty.
 */
export const plainBar = (staff: TrackModel): XmlElement =>
  elementOf(`<Bar><Clef>${CLEF_WORDS.write(usualClef(staff))}</Clef><Voices></Voices></Bar>`);

export const PLAIN_MASTER_BAR = elementOf(
  "<MasterBar><Key><AccidentalCount>0</AccidentalCount><Mode>Major</Mode><TransposeAs>Sharps</TransposeAs></Key><Time>4/4</Time><Bars></Bars></MasterBar>",
);

/** The sounds of recorded instruments aren't known, so the MIDI engine plays new tracks. */
export function plainTrack(staves: Staves, others: readonly XmlElement[]): XmlElement {
  // The first staff speaks for the whole instrument: kind, words and MIDI program come from it
  // alone. There must be at least one staff, which the cast claims but doesn't check at run time.
  const [head] = staves as [TrackModel];
  const kind = trackKind(head);
  const { icon, name, strings, type } = typeOf(head);
  // Drum tracks all get the same channels, whatever the others hold.
  const [primary, secondary] = kind === "percussion" ? DRUM_CHANNELS : freeChannels(others);
  // The automation at bar 0 repeats the sound's path, name and role, joined by semicolons, so a
  // change to one of them belongs in both places. The words set in come from `TYPES` and nothing
  // is escaped: text from a song would break the XML at a `<` or `&`.
  return elementOf(`<Track>
<Name><![CDATA[]]></Name>
<ShortName><![CDATA[]]></ShortName>
<Color>200 0 0</Color>
<SystemsDefautLayout>3</SystemsDefautLayout>
<SystemsLayout></SystemsLayout>
<PalmMute>0</PalmMute>
<PlayingStyle>Default</PlayingStyle>
<IconId>${icon}</IconId>
<InstrumentSet>
<Name>${name}</Name>
<Type>${type}</Type>
<LineCount>5</LineCount>
<Elements>
${kind === "percussion" ? "" : PITCHED_ELEMENTS}
</Elements>
</InstrumentSet>
<Transpose>
<Chromatic>0</Chromatic>
<Octave>0</Octave>
</Transpose>
<RSE>
<ChannelStrip version="E56">
<Parameters>0.5 0.5 0.5 0.5 0.5 0.5 0.5 0.5 0.5 0.5 0.5 0.5 0.8 0.5 0.5 0.5</Parameters>
</ChannelStrip>
</RSE>
<ForcedSound>-1</ForcedSound>
<Sounds>
<Sound>
<Name><![CDATA[${name}]]></Name>
<Label><![CDATA[${name}]]></Label>
<Path>Quavrelle/${name}</Path>
<Role>User</Role>
<MIDI>
<LSB>0</LSB>
<MSB>0</MSB>
<Program>${head.midiProgram}</Program>
</MIDI>
</Sound>
</Sounds>
<MidiConnection>
<Port>0</Port>
<PrimaryChannel>${primary}</PrimaryChannel>
<SecondaryChannel>${secondary}</SecondaryChannel>
<ForeOneChannelPerString>false</ForeOneChannelPerString>
</MidiConnection>
<PlaybackState>Default</PlaybackState>
<AudioEngineState>MIDI</AudioEngineState>
<Lyrics dispatched="true">
${Array.from({ length: 5 }, () => LYRICS_LINE).join("\n")}
</Lyrics>
<Staves>
${staves.map((staff, index) => staffText(tuningOf(staff, index), strings)).join("\n")}
</Staves>
<Automations>
<Automation>
<Type>Sound</Type>
<Linear>false</Linear>
<Bar>0</Bar>
<Position>0</Position>
<Visible>true</Visible>
<Value><![CDATA[Quavrelle/${name};${name};User]]></Value>
</Automation>
</Automations>
</Track>`);
}

/*
 * What a new track starts from: everything that the file wants to have of an instrument, with the values that a
 * song leaves out.
 */

/** How the file calls an instrument. */
interface InstrumentType {
  /**
   * Serves the instrument set as well as the sound's name, label and path, so it is no place for
   * what the user calls the track.
   */
  readonly name: string;
  readonly type: string;
  readonly icon: number;
  /** What has such strings. */
  readonly strings: string;
}

function typeOf(track: TrackModel): InstrumentType {
  const kind = trackKind(track);
  if (kind !== "strings") return TYPES[kind];
  // Bass is asked for first, so it wins over whatever `instrumentKindOf` says. Any other string
  // instrument that isn't an electric guitar gets the `strings` entry.
  return TYPES[
    isBassTrack(track) ? "bass" : instrumentKindOf(track) === "electricGuitar" ? "electric" : kind
  ];
}

/**
 * The `Record` type demands an entry for every `TrackKind`, so a new kind doesn't compile until it
 * has one here.
 */
const TYPES: Readonly<Record<TrackKind | "electric" | "bass", InstrumentType>> = {
  strings: { name: "Steel Guitar", type: "steelGuitar", icon: 1, strings: "Guitar" },
  electric: { name: "Electric Guitar", type: "electricGuitar", icon: 4, strings: "Guitar" },
  bass: { name: "Electric Bass", type: "electricBass", icon: 5, strings: "Bass" },
  pitched: { name: "Acoustic Piano", type: "acousticPiano", icon: 10, strings: "Guitar" },
  percussion: { name: "Drums", type: "drumKit", icon: 18, strings: "Undefined" },
};

/** Each instrument has two MIDI channels to itself as long as there are any; the tenth is that of the drums. */
const CHANNELS = [
  [0, 1],
  [2, 3],
  [4, 5],
  [6, 7],
  [8, 10],
  [11, 12],
  [13, 14],
] as const;

/**
 * Once all seven pairs are taken, further tracks share channel 15, as primary and secondary alike.
 */
const LAST_CHANNELS = [15, 15] as const;

/**
 * Channels count from zero, so 9 is the tenth, which the pair `[8, 10]` above steps over.
 */
const DRUM_CHANNELS = [9, 9] as const;

function freeChannels(others: readonly XmlElement[]): readonly [number, number] {
  // A track without a connection or a readable number counts as -1, which is no pair's primary
  // channel and so blocks nothing. With 0 and 4 taken, the result is `[2, 3]`.
  const taken = new Set(
    others.map((track) => {
      const connection = childElement(track, "MidiConnection");
      return parseIntSafe(connection && childText(connection, "PrimaryChannel"), -1);
    }),
  );
  return CHANNELS.find(([primary]) => !taken.has(primary)) ?? LAST_CHANNELS;
}

/**
 * For every kind but percussion, where `plainTrack` leaves the `Elements` list empty.
 */
const PITCHED_ELEMENTS = `<Element>
<Name>Pitched</Name>
<Type>pitched</Type>
<SoundbankName></SoundbankName>
<Articulations>
<Articulation>
<Name></Name>
<StaffLine>0</StaffLine>
<Noteheads>noteheadBlack noteheadHalf noteheadWhole</Noteheads>
<TechniquePlacement>outside</TechniquePlacement>
<TechniqueSymbol></TechniqueSymbol>
<InputMidiNumbers></InputMidiNumbers>
<OutputRSESound></OutputRSESound>
<OutputMidiNumber>0</OutputMidiNumber>
</Articulation>
</Articulations>
</Element>`;

const LYRICS_LINE = `<Line>
<Text><![CDATA[]]></Text>
<Offset>0</Offset>
</Line>`;

/**
 * The partial capo's flags have one digit for each string, taken from the same list as the
 * pitches: a tuning of five strings gives five zeros and five pitches.
 */
const staffText = (tuning: readonly number[], strings: string): string => `<Staff>
<Properties>
<Property name="CapoFret">
<Fret>0</Fret>
</Property>
<Property name="FretCount">
<Number>24</Number>
</Property>
<Property name="PartialCapoFret">
<Fret>0</Fret>
</Property>
<Property name="PartialCapoStringFlags">
<Bitset>${"0".repeat(tuning.length)}</Bitset>
</Property>
<Property name="Tuning">
<Pitches>${tuning.join(" ")}</Pitches>
<Instrument>${strings}</Instrument>
<Label><![CDATA[]]></Label>
<LabelVisible>true</LabelVisible>
</Property>
<Property name="ChordCollection">
<Items></Items>
</Property>
<Property name="ChordWorkingSet">
<Items></Items>
</Property>
<Property name="DiagramCollection">
<Items></Items>
</Property>
<Property name="DiagramWorkingSet">
<Items></Items>
</Property>
<Name><![CDATA[]]></Name>
</Properties>
</Staff>`;

/** Notes of every instrument lie on strings: those of keyboards and drums are made up. */
const KEYBOARD_TUNINGS = [
  [40, 45, 50, 55, 59, 64],
  [23, 28, 33, 38, 43],
];

const DRUM_TUNING = [0, 0, 0, 0, 0, 0];

/**
 * Percussion is asked for first, so a tuning on a drum staff is passed over. Any other staff keeps
 * its own tuning; without one its position decides: staff 0 gets the strings from 40 to 64, staff
 * 1 those from 23 to 43, and a third staff falls back to the first set.
 */
function tuningOf(staff: TrackModel, index: number): readonly number[] {
  if (staff.isPercussion) return DRUM_TUNING;
  return staff.tuning ?? KEYBOARD_TUNINGS[index] ?? KEYBOARD_TUNINGS[0]!;
}
