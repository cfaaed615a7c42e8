import {
  CENTRE_BALANCE,
  type Chord,
  clamp,
  compact,
  derivedShortName,
  type KeySignature,
  MAX_FRET,
  type TrackKind,
  type TrackModel,
  UNITY_VOLUME,
  type WarningCollector,
} from "@quavrelle/model";
import { TRACK_FLAG_BITS, type TrackFlags } from "../archive/configurations.ts";
import type { ResolvedStaff, ResolvedTrack } from "../gpif/structure.ts";
import {
  childInnerText,
  childrenByName,
  childText,
  type ElementsByName,
  flag,
  lastChildText,
  parseFloatSafe,
  parseIntSafe,
  propertiesOf,
  splitSafe,
  unless,
  unlessEmpty,
} from "../gpif/values.ts";
import { balanceOfFader, volumeOfFader } from "../tables/properties.ts";
import { addWarning } from "../warnings.ts";
import { attributeValue, childElement, childElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { initialSound, readSoundChanges, readSustainPedals, type Sound } from "./automations.ts";
import { type BarExtras, convertStaffBars, withoutCommonLetRing } from "./bars.ts";
import { CHORD_LISTS, parseDiagramCollection } from "./chords.ts";
import { ArticulationResolver, readDrumKit } from "./drum-kit.ts";
import { parseTransposePitch } from "./keys.ts";
import { parseTrackLyrics } from "./lyrics.ts";
import { systemsLayoutOf } from "./settings.ts";

/** What the song around a track says about it. */
interface TrackContext {
  /** Of the track's first staff in the song. */
  readonly trackIndex: number;
  /** What the view of all tracks shows of this one; undefined when the file doesn't say. */
  readonly flags: TrackFlags | undefined;
  readonly isVisible: boolean;
  readonly jumps: BarExtras["jumps"];
  /** The track's own keys by bar; none when it is written in the song's. */
  readonly keySignatures: readonly (KeySignature | undefined)[];
  /** Whether the track's lyrics are to be spread over its beats: they may have their own. */
  readonly spreadsLyrics: boolean;
  readonly warnings: WarningCollector;
}

/** The tracks that a track of the file becomes: one for each staff. */
export const convertTrack = (track: ResolvedTrack, context: TrackContext): readonly TrackModel[] =>
  track.staves.map((staff, staffIndex) => convertStaff(track, staff, staffIndex, context));

function convertStaff(
  track: ResolvedTrack,
  staff: ResolvedStaff,
  staffIndex: number,
  context: TrackContext,
): TrackModel {
  const { warnings } = context;
  // Read anew for each staff: no record may stand in two tracks.
  const instrument = readInstrument(track.element);
  const trackIndex = context.trackIndex + staffIndex;
  const settings = readStaffSettings(track.element, staff.element);
  const { capo, chords, tuning, tuningName } = settings;
  const kind = staffKindOf(settings, instrument, staff);
  // Nobody misses the strings of a keyboard.
  const isKeyboard = KEYBOARDS.has(instrument.type) || isUnnamedKeyboard(instrument);
  if (kind === "pitched" && tuning.length > 0 && !isKeyboard) {
    const location = { trackIndex, barIndex: 0, voiceIndex: 0, beatIndex: 0 };
    addWarning(warnings, "keyboard-tuning-dropped", undefined, location);
  }
  const children = childrenByName(track.element);
  const kit =
    kind === "percussion" ? readDrumKit(children.get("InstrumentSet"), children.get("NotationPatch")) : [];
  const articulations = new ArticulationResolver(kit);
  const transposition = kind === "percussion" ? 0 : instrument.transposition;
  const converted = convertStaffBars(
    staff,
    { kind, tuning, capo, displayTransposition: transposition, articulations, chords, trackIndex, warnings },
    {
      jumps: context.jumps,
      keySignatures: context.keySignatures,
      ...(staffIndex === 0 ? extrasOf(track, context) : NO_EXTRAS),
    },
  );
  const ringing = kind === "strings" ? withoutCommonLetRing(converted) : undefined;
  const isStrings = kind === "strings";

  return compact<TrackModel>({
    ...instrument.fields,
    ...(isStrings && {
      tuning,
      tuningName: unless("", tuningName),
      capo: unless(0, capo),
      autoLetRing: flag(ringing !== undefined || instrument.isLetRing),
    }),
    ...(kind === "percussion" && { isPercussion: true, percussionArticulations: articulations.list }),
    // Drums have one staff: a further one stands for itself.
    staffOfPrevious: flag(staffIndex > 0 && kind !== "percussion"),
    displayTransposition: unless(0, transposition),
    ...shownNotations(context.flags, isStrings),
    standardNotationLineCount: unless(DEFAULT_LINE_COUNT, instrument.lineCount),
    isVisibleOnMultiTrack: context.isVisible ? undefined : false,
    chords: staffIndex === 0 ? unusedChords(track, settings) : undefined,
    bars: ringing ?? converted,
  });
}

const NO_EXTRAS: Omit<BarExtras, "jumps" | "keySignatures"> = {
  sustainPedals: new Map(),
  soundChanges: new Map(),
  lyrics: [],
};

/** What the file says once for the whole track. The first staff gets it. */
function extrasOf(
  { element, staves }: ResolvedTrack,
  { spreadsLyrics, trackIndex, warnings }: TrackContext,
): Omit<BarExtras, "jumps" | "keySignatures"> {
  const barCount = staves[0]?.bars.filter(({ synthesized }) => !synthesized).length ?? 0;
  const lyrics = spreadsLyrics ? childrenByName(element).get("Lyrics") : undefined;
  return {
    sustainPedals: readSustainPedals(element, barCount),
    soundChanges: readSoundChanges(element, initialSound(element), { trackIndex, barCount }, warnings),
    lyrics: lyrics ? parseTrackLyrics(lyrics) : [],
  };
}

/** Only strings have tablature to hide. A track for which nothing is chosen shows standard notation. */
function shownNotations(flags: TrackFlags | undefined, isStrings: boolean): Partial<TrackModel> {
  if (!flags) return {};
  const bits = flags.raw || TRACK_FLAG_BITS.showStandardNotation;
  const isShown = (name: keyof typeof TRACK_FLAG_BITS): boolean => (bits & TRACK_FLAG_BITS[name]) !== 0;
  return {
    ...(isStrings && !isShown("showTablature") && { showTablature: false }),
    ...(!isShown("showStandardNotation") && { showStandardNotation: false }),
    ...(isShown("showSlash") && { showSlash: true }),
    ...(isShown("showNumbered") && { showNumbered: true }),
  };
}

/** The chords of the track's first staff that no beat of any of its staves names. */
function unusedChords({ staves }: ResolvedTrack, { chords }: StaffSettings): readonly Chord[] | undefined {
  if (chords.size === 0) return undefined;
  const used = new Set<string | null>();
  for (const { bars } of staves) {
    for (const { voices } of bars) {
      for (const { beats } of voices) for (const { element } of beats) used.add(childText(element, "Chord"));
    }
  }
  const unused = [...chords].filter(([id]) => !used.has(id)).map(([, chord]) => chord);
  return unlessEmpty(unused);
}

/** Instruments that the file gives made-up strings, since all its notes lie on some. */
const KEYBOARDS: ReadonlySet<string> = new Set([
  "acousticPiano",
  "electricPiano",
  "harpsichord",
  "celesta",
  "organ",
  "electricOrgan",
  "accordion",
]);

/** Instruments with frets, whatever is written for them. */
const FRETTED = /(guitar|bass|banjo|ukulele|mandolin|sitar)$/i;

/** In older files the General MIDI guitars and basses are. */
const isFretted = ({ sound: { program }, type }: Instrument): boolean =>
  type === "" ? program >= 24 && program <= 39 : FRETTED.test(type);

/** The highest fret of real guitars, which files keep to. */
const TOP_FRET = 24;

/**
 * What kind of notes the staff holds. Without frets, an instrument with notes off the neck has none, whatever strings
 * the file gives it. Older files don't call it anything: a keyboard's sound then asks for a shorter neck.
 */
function staffKindOf({ tuning }: StaffSettings, instrument: Instrument, staff: ResolvedStaff): TrackKind {
  if (instrument.isPercussion) return "percussion";
  if (tuning.length === 0 || KEYBOARDS.has(instrument.type)) return "pitched";
  if (isFretted(instrument)) return "strings";
  const topFret = isUnnamedKeyboard(instrument) ? TOP_FRET : MAX_FRET;
  return fretsOf(staff).some((fret) => fret < 0 || fret > topFret) ? "pitched" : "strings";
}

const isUnnamedKeyboard = ({ sound, type }: Instrument): boolean =>
  type === "" && isKeyboardProgram(sound.program);

/** The General MIDI pianos, chromatic percussion and organs. */
const isKeyboardProgram = (program: number): boolean => program <= 14 || (program >= 16 && program <= 23);

function fretsOf({ bars }: ResolvedStaff): readonly number[] {
  return bars
    .flatMap(({ voices }) => voices)
    .flatMap(({ beats }) => beats)
    .flatMap(({ notes }) => notes)
    .map((note) => propertiesOf(note))
    .filter((properties) => properties.has("String"))
    .map((properties) => parseIntSafe(properties.childText("Fret", "Fret"), 0));
}

/** What a track says about one of its staves. */
interface StaffSettings {
  /** Open strings as MIDI numbers, lowest first. */
  readonly tuning: readonly number[];
  readonly tuningName: string;
  readonly capo: number;
  /** By the id that beats name. */
  readonly chords: ReadonlyMap<string, Chord>;
}

const MAX_CAPO = 12;
const MAX_STRINGS = 32;

/** Older files describe the only staff with the track's own properties. */
export function readStaffSettings(track: XmlElement, staff: XmlElement | null): StaffSettings {
  const lists = [...childElements(track, "Properties"), ...(staff ? childElements(staff, "Properties") : [])];
  const properties = lists.flatMap((list) => childElements(list, "Property"));
  const property = (name: string): XmlElement | undefined =>
    properties.findLast((entry) => attributeValue(entry, "name") === name);
  const tuning = property("Tuning");
  const capo = property("CapoFret");
  const names = lists.map((list) => childInnerText(list, "Name")).filter((name) => name !== "");
  return {
    tuning: splitSafe(tuning ? childText(tuning, "Pitches") : null)
      .slice(0, MAX_STRINGS)
      .map((pitch) => clamp(parseIntSafe(pitch, 0), 0, 127)),
    tuningName: names.at(-1) ?? (tuning ? childInnerText(tuning, "Label") : ""),
    capo: clamp(parseIntSafe(capo ? childText(capo, "Fret") : null, 0), 0, MAX_CAPO),
    chords: new Map(
      properties
        .filter((entry) => CHORD_LISTS.has(attributeValue(entry, "name")))
        .flatMap((entry) => [...parseDiagramCollection(entry)]),
    ),
  };
}

/** What a track says about its instrument, whichever staff it is written on. */
interface Instrument {
  /** The fields that all its staves have alike. */
  readonly fields: Omit<TrackModel, "bars">;
  readonly sound: Sound;
  readonly isPercussion: boolean;
  /** A word such as "acousticPiano"; empty in older files. */
  readonly type: string;
  readonly lineCount: number;
  /** Semitones from the written to the sounding notes. */
  readonly transposition: number;
  readonly isLetRing: boolean;
}

const DEFAULT_COLOR = "#c80000";
const DEFAULT_LINE_COUNT = 5;
const MAX_LINE_COUNT = 20;
const MAX_TRANSPOSITION = 60;

function readInstrument(track: XmlElement): Instrument {
  const children = childrenByName(track);
  const isPercussion =
    children.childText("InstrumentSet", "Type") === "drumKit" || hasPercussionTable(children);
  const sound = isPercussion ? { program: 0, bank: 0 } : initialSound(track);
  const lines =
    children.childText("NotationPatch", "LineCount") ?? children.childText("InstrumentSet", "LineCount");
  return {
    fields: readFields(children, sound),
    sound,
    isPercussion,
    type: children.childText("InstrumentSet", "Type") ?? "",
    lineCount: clamp(parseIntSafe(lines, DEFAULT_LINE_COUNT), 1, MAX_LINE_COUNT),
    transposition: readTransposition(children),
    isLetRing: children.has("LetRingThroughout"),
  };
}

const hasPercussionTable = (children: ElementsByName): boolean =>
  ["GeneralMidi", "MidiConnection", "MIDISettings"].some((name) => {
    const connection = children.get(name);
    return connection !== undefined && attributeValue(connection, "table") === "Percussion";
  });

/** The semitones from the written to the sounding notes, as the children of a track say. */
export function readTransposition(children: ElementsByName): number {
  const transpose = children.get("Transpose");
  const sounding = children.get("PartSounding");
  const semitones = transpose
    ? parseTransposePitch(transpose)
    : parseIntSafe(sounding ? lastChildText(sounding, "TranspositionPitch") : null, 0);
  return clamp(semitones, -MAX_TRANSPOSITION, MAX_TRANSPOSITION);
}

function readFields(children: ElementsByName, { bank, program }: Sound): Instrument["fields"] {
  const name = children.text("Name") ?? "";
  const shortName = children.text("ShortName") ?? "";
  const color = readColor(children.text("Color"));
  const { balance, volume } = readMixer(children.get("RSE"));
  const playback = children.text("PlaybackState");
  return compact<Instrument["fields"]>({
    name,
    shortName: shortName === "" || shortName === derivedShortName(name) ? undefined : shortName,
    midiProgram: program,
    midiBank: unless(0, bank),
    color: unless(DEFAULT_COLOR, color),
    ...systemsLayoutOf(children.text("SystemsDefautLayout"), children.text("SystemsLayout")),
    volume: unless(UNITY_VOLUME, volume),
    balance: unless(CENTRE_BALANCE, balance),
    isMute: flag(playback === "Mute"),
    isSolo: flag(playback === "Solo"),
  });
}

/** From "200 0 0"; undefined when that is no colour. */
function readColor(text: string | null): string | undefined {
  const channels = splitSafe(text)
    .slice(0, 3)
    .map((part) => clamp(parseIntSafe(part, 0), 0, 255));
  if (channels.length < 3) return undefined;
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`;
}

/** Where the mixer's settings stand among the channel strip's numbers. */
export const BALANCE_PARAMETER = 11;
export const VOLUME_PARAMETER = 12;

function readMixer(engine: XmlElement | undefined): { readonly balance: number; readonly volume: number } {
  const strip = engine && childElement(engine, "ChannelStrip");
  const parameters = splitSafe(strip ? childText(strip, "Parameters") : null);
  const fader = (index: number): number | undefined => {
    const value = parseFloatSafe(parameters[index] ?? null, Number.NaN);
    return Number.isNaN(value) ? undefined : value;
  };
  const balance = fader(BALANCE_PARAMETER);
  const volume = fader(VOLUME_PARAMETER);
  return {
    balance: balance === undefined ? CENTRE_BALANCE : balanceOfFader(balance),
    volume: volume === undefined ? UNITY_VOLUME : volumeOfFader(volume),
  };
}
