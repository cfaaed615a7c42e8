/*
 * Reads from a track element what holds for its instrument on every staff. readInstrument first
 * settles whether the track is percussion, since the sound depends on that, then hands the sound
 * to readFields, which adds names, colour, mixer levels and playback state. Missing entries fall
 * back to the defaults below, and line count and transposition are clamped to their limits.
 */
import { clamp, compact, derivedShortName, type TrackModel } from "@quavrelle/model";
import {
  childrenByName,
  childText,
  type ElementsByName,
  lastChildText,
  parseFloatSafe,
  parseIntSafe,
  splitSafe,
} from "../gpif/index.ts";
import { balanceOfFader, volumeOfFader } from "../tables/index.ts";
import { attributeValue, childElement, type XmlElement } from "../xml/index.ts";
import { flag, unless } from "./absent.ts";
import { parseTransposePitch } from "./keys.ts";
import { systemsLayoutOf } from "./metadata.ts";
import { initialSound, type Sound } from "./sounds.ts";

/** What a track says about its instrument, whichever staff it is written on. */
export interface Instrument {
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
const DEFAULT_VOLUME = 15;
const DEFAULT_BALANCE = 8;
export const DEFAULT_LINE_COUNT = 5;
const MAX_LINE_COUNT = 20;
const MAX_TRANSPOSITION = 60;

export function readInstrument(track: XmlElement): Instrument {
  const children = childrenByName(track);
  // Either sign is enough: the instrument set's type, or a "Percussion" table on one of the
  // connection elements. A drum track takes program 0 and bank 0 without asking initialSound.
  const isPercussion =
    children.childText("InstrumentSet", "Type") === "drumKit" || hasPercussionTable(children);
  const sound = isPercussion ? { program: 0, bank: 0 } : initialSound(track);
  // The notation patch goes before the instrument set. The count is held between 1 and 20, so 0
  // becomes 1 and 30 becomes 20.
  const lines =
    children.childText("NotationPatch", "LineCount") ?? children.childText("InstrumentSet", "LineCount");
  return {
    fields: readFields(children, sound),
    sound,
    isPercussion,
    type: children.childText("InstrumentSet", "Type") ?? "",
    lineCount: clamp(parseIntSafe(lines, DEFAULT_LINE_COUNT), 1, MAX_LINE_COUNT),
    transposition: clamp(transpositionOf(children), -MAX_TRANSPOSITION, MAX_TRANSPOSITION),
    isLetRing: children.has("LetRingThroughout"),
  };
}

const hasPercussionTable = (children: ElementsByName): boolean =>
  ["GeneralMidi", "MidiConnection", "MIDISettings"].some((name) => {
    const connection = children.get(name);
    return connection !== undefined && attributeValue(connection, "table") === "Percussion";
  });

/**
 * "Transpose" wins, and "PartSounding" is read only without it. An octave of -1 with a chromatic
 * step of -2 gives -14; the caller clamps the sum to five octaves either way.
 */
function transpositionOf(children: ElementsByName): number {
  const transpose = children.get("Transpose");
  if (transpose) return parseTransposePitch(transpose);
  const sounding = children.get("PartSounding");
  return parseIntSafe(sounding ? lastChildText(sounding, "TranspositionPitch") : null, 0);
}

/**
 * A short name is kept only when it differs from the one derived from the full name, so an empty
 * one and a derived one come out alike. Mute and solo come from one word and can't both be set.
 */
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
    volume: unless(DEFAULT_VOLUME, volume),
    balance: unless(DEFAULT_BALANCE, balance),
    isMute: flag(playback === "Mute"),
    isSolo: flag(playback === "Solo"),
  });
}

/** From "200 0 0"; undefined when that is no colour. */
function readColor(text: string | null): string | undefined {
  // Numbers past the third are ignored and each channel is clamped, so "300 0 16 9" gives
  // "#ff0010". The padding keeps two digits for a channel below 16; without it the colour would be
  // too short.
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
    // NaN marks a parameter that is missing or unreadable, which keeps it apart from a fader that
    // really stands at 0. Only the former gets the default level.
    const value = parseFloatSafe(parameters[index] ?? null, Number.NaN);
    return Number.isNaN(value) ? undefined : value;
  };
  const balance = fader(BALANCE_PARAMETER);
  const volume = fader(VOLUME_PARAMETER);
  return {
    balance: balance === undefined ? DEFAULT_BALANCE : balanceOfFader(balance),
    volume: volume === undefined ? DEFAULT_VOLUME : volumeOfFader(volume),
  };
}
