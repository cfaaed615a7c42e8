import { type Chord, clamp, MAX_FRET, type TrackKind } from "@quavrelle/model";
import {
  childInnerText,
  childText,
  parseIntSafe,
  propertiesOf,
  type ResolvedStaff,
  splitSafe,
} from "../gpif/index.ts";
import { attributeValue, childElements, type XmlElement } from "../xml/index.ts";
import { CHORD_LISTS, parseDiagramCollection } from "./chords.ts";
import type { Instrument } from "./instrument.ts";

/** What a track says about one of its staves. */
export interface StaffSettings {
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

/** The highest fret of real guitars, which files keep to. */
const TOP_FRET = 24;

/**
 * What kind of notes the staff holds. One with notes off the neck has no neck, whatever it is called. Older files don't
 * call it anything: a keyboard's sound then asks for a shorter neck.
 */
export function staffKindOf(
  { tuning }: StaffSettings,
  instrument: Pick<Instrument, "isPercussion" | "sound" | "type">,
  staff: ResolvedStaff,
): TrackKind {
  if (instrument.isPercussion) return "percussion";
  if (tuning.length === 0 || KEYBOARDS.has(instrument.type)) return "pitched";
  const isMaybeKeyboard = instrument.type === "" && isKeyboardProgram(instrument.sound.program);
  const topFret = isMaybeKeyboard ? TOP_FRET : MAX_FRET;
  return fretsOf(staff).some((fret) => fret < 0 || fret > topFret) ? "pitched" : "strings";
}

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
