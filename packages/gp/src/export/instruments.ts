import {
  isBassTrack,
  isSameList,
  type SongModel,
  staffGroups,
  type TrackKind,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import type { ResolvedStaff, ResolvedStructure } from "../gpif/structure.ts";
import { childText, parseIntSafe } from "../gpif/values.ts";
import { childElement, childElements, elementOf, withChildElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import type { Row, ScoreDraft } from "./draft.ts";
import { withChild } from "./fields.ts";
import { matchTracks, type Staves } from "./matching.ts";

/*
 * What a new track starts from: everything that the file wants to have of an instrument, with the values that a
 * song leaves out.
 */

/** How the file calls an instrument. */
interface InstrumentType {
  readonly name: string;
  readonly type: string;
  readonly icon: number;
  /** What has such strings. */
  readonly strings: string;
}

const TYPES: Readonly<Record<TrackKind | "bass", InstrumentType>> = {
  strings: { name: "Steel Guitar", type: "steelGuitar", icon: 1, strings: "Guitar" },
  bass: { name: "Electric Bass", type: "electricBass", icon: 5, strings: "Bass" },
  pitched: { name: "Acoustic Piano", type: "acousticPiano", icon: 10, strings: "Guitar" },
  percussion: { name: "Drums", type: "drumKit", icon: 18, strings: "Undefined" },
};

/** Notes of every instrument lie on strings: those of keyboards and drums are made up. */
const KEYBOARD_TUNINGS = [
  [40, 45, 50, 55, 59, 64],
  [23, 28, 33, 38, 43],
];
const DRUM_TUNING = [0, 0, 0, 0, 0, 0];

function tuningOf(staff: TrackModel, index: number): readonly number[] {
  if (staff.isPercussion) return DRUM_TUNING;
  return staff.tuning ?? KEYBOARD_TUNINGS[index] ?? KEYBOARD_TUNINGS[0]!;
}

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
const LAST_CHANNELS = [15, 15] as const;
const DRUM_CHANNELS = [9, 9] as const;

function freeChannels(others: readonly XmlElement[]): readonly [number, number] {
  const taken = new Set(
    others.map((track) => {
      const connection = childElement(track, "MidiConnection");
      return parseIntSafe(connection && childText(connection, "PrimaryChannel"), -1);
    }),
  );
  return CHANNELS.find(([primary]) => !taken.has(primary)) ?? LAST_CHANNELS;
}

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

/** The sounds of recorded instruments aren't known, so the MIDI engine plays new tracks. */
export function plainTrack(staves: Staves, others: readonly XmlElement[]): XmlElement {
  const [head] = staves as [TrackModel];
  const kind = trackKind(head);
  const { icon, name, strings, type } = TYPES[isBassTrack(head) ? "bass" : kind];
  const [primary, secondary] = kind === "percussion" ? DRUM_CHANNELS : freeChannels(others);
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

/** An instrument of the song, and its track in the file. */
export interface Instrument {
  readonly staves: Staves;
  /** Where its first staff is among the tracks of the song, and among the bars of each master bar. */
  readonly firstIndex: number;
  readonly track: Row;
  /** Which track of the file it was; undefined for a new one. */
  readonly source: number | undefined;
  /** How the staves were read, and what they were read from. Nothing for a new instrument. */
  readonly before: Staves;
  readonly resolved: readonly ResolvedStaff[];
}

/** Gives each instrument of the song the track that it was in the file, or a new one. */
export function placeInstruments(
  draft: ScoreDraft,
  structure: ResolvedStructure,
  song: SongModel,
  before: SongModel,
): readonly Instrument[] {
  let next = 0;
  const known = structure.tracks.map(({ staves }): Staves => {
    next += staves.length;
    return before.tracks.slice(next - staves.length, next);
  });
  const indexes = staffGroups(song);
  const groups = indexes.map((group): Staves => group.map((index) => song.tracks[index]!));
  const sources = matchTracks(groups, known);

  const elements = structure.tracks.map(({ element }) => element);
  const instruments = groups.map((staves, index): Instrument => {
    const source = sources[index];
    const present = structure.tracks[source ?? -1];
    const track = present ? draft.rowOf(present.element) : draft.add("Tracks", plainTrack(staves, elements));
    if (!present) elements.push(track.element);
    return {
      staves,
      firstIndex: indexes[index]![0]!,
      track,
      source,
      before: known[source ?? -1] ?? [],
      resolved: present?.staves ?? [],
    };
  });
  const tracks = instruments.map(({ track }) => track);
  if (!isSameList(tracks, draft.masterTrack.parts)) draft.setParts(draft.masterTrack, tracks);
  return instruments;
}

/** Changes the elements that describe the staves. Older files describe the only one with the track itself. */
export function withStaves(
  track: XmlElement,
  change: (staff: XmlElement, index: number) => XmlElement,
): XmlElement {
  const list = childElement(track, "Staves");
  if (!list) return change(track, 0);
  return withChild(track, "Staves", withChildElements(list, childElements(list).map(change)));
}
