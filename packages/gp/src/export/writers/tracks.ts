import {
  CENTRE_BALANCE,
  derivedShortName,
  graceStepsOf,
  isSameValue,
  type PercussionArticulation,
  type TrackModel,
  UNITY_VOLUME,
} from "@quavrelle/model";
import {
  childInnerText,
  childText,
  innerText,
  parseFloatSafe,
  parseIntSafe,
  splitSafe,
} from "../../gpif/values.ts";
import { articulationIdOf, kitEntries } from "../../import/drum-kit.ts";
import { parseTrackLyrics } from "../../import/lyrics.ts";
import { DEFAULT_SYSTEMS_LAYOUT } from "../../import/settings.ts";
import { BALANCE_PARAMETER, VOLUME_PARAMETER } from "../../import/tracks.ts";
import { defaultPercussionOutput, NOTE_HEADS, TECHNIQUE_SYMBOLS } from "../../tables/drums.ts";
import { balanceOfFader, faderOfVolume, volumeOfFader } from "../../tables/properties.ts";
import {
  childElement,
  childElements,
  elementOf,
  hasChildElement,
  newElement,
  withChildElements,
} from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import {
  type FieldWriters,
  propertyOf,
  withChild,
  withChildAt,
  withFlag,
  withPropertyText,
  withText,
} from "../fields.ts";
import { presentEvents, withEvents } from "./automations.ts";

/** What a track says of its instrument, whichever staff it is written on. Its sounds and drums are written apart. */
export const TRACK_WRITERS: FieldWriters<TrackModel> = {
  name: writeNames,
  shortName: writeNames,
  color: writeColor,
  volume: faderWriter({
    parameter: VOLUME_PARAMETER,
    usual: UNITY_VOLUME,
    read: volumeOfFader,
    write: faderOfVolume,
  }),
  balance: faderWriter({
    parameter: BALANCE_PARAMETER,
    usual: CENTRE_BALANCE,
    read: balanceOfFader,
    write: (balance) => balance / 16,
  }),
  autoLetRing: (track, isOn) => withFlag(track, "LetRingThroughout", isOn === true),
  defaultSystemsLayout: (track, bars = DEFAULT_SYSTEMS_LAYOUT) =>
    withText(track, "SystemsDefautLayout", bars),
  systemsLayout: (track, layout) => withText(track, "SystemsLayout", layout?.join(" ") || null),
};

/** What stands with each staff of a track. */
export const STAFF_WRITERS: FieldWriters<TrackModel> = {
  tuning: writeTuning,
  tuningName: writeTuning,
  capo: (staff, capo = 0) => withPropertyText(staff, "CapoFret", "Fret", capo),
};

function writeNames(track: XmlElement, _: unknown, { name, shortName }: TrackModel): XmlElement {
  const named = withText(track, "Name", name, "forPeople");
  if (!shortName && !hasChildElement(track, "ShortName")) return named;
  return withText(named, "ShortName", shortName ?? derivedShortName(name), "forPeople");
}

/** Three numbers; the file may have more of them. */
function writeColor(track: XmlElement, color = "#c80000"): XmlElement | null {
  const channels = /^#(..)(..)(..)$/
    .exec(color)
    ?.slice(1)
    .map((channel) => Number.parseInt(channel, 16));
  if (!channels || channels.some(Number.isNaN)) return null;
  const others = splitSafe(childText(track, "Color")).slice(3);
  return withText(track, "Color", [...channels, ...others].join(" "));
}

/** A setting of the mixer, in the song's steps and as the file's fader. */
interface Fader {
  readonly parameter: number;
  readonly usual: number;
  readonly read: (fader: number) => number;
  readonly write: (value: number) => number;
}

/**
 * Sets one of the numbers of the channel strip, and the automation that sets it at the start of the song. Null
 * when the track has no strip.
 */
function faderWriter({ parameter, read, usual, write }: Fader) {
  return (track: XmlElement, value = usual): XmlElement | null => {
    const strip = childElement(childElement(track, "RSE") ?? track, "ChannelStrip");
    const parameters = splitSafe(strip && childText(strip, "Parameters"));
    const present = parameters[parameter];
    if (!strip || present === undefined) return null;
    if (read(parseFloatSafe(present, Number.NaN)) === value) return track;
    const fader = Number(write(value).toFixed(6));
    const changed = withText(strip, "Parameters", parameters.with(parameter, String(fader)).join(" "));
    const type = `DSPParam_${String(parameter).padStart(2, "0")}`;
    const events = presentEvents(strip, type, (barIndex) => barIndex).map((event) =>
      event.barIndex === 0 && event.position === 0
        ? { ...event, write: (automation: XmlElement) => withText(automation, "Value", fader) }
        : event,
    );
    const automated = withEvents(changed, type, events, (barIndex) => barIndex);
    return withChildAt(track, "RSE", (engine) => withChild(engine, "ChannelStrip", automated));
  };
}

function writeTuning(staff: XmlElement, _: unknown, { tuning, tuningName }: TrackModel): XmlElement {
  if (!tuning) return staff;
  const tuned = withPropertyText(staff, "Tuning", "Pitches", tuning.join(" "));
  const capoStrings = propertyOf(tuned, "PartialCapoStringFlags");
  const complete =
    capoStrings && hasChildElement(capoStrings, "Bitset")
      ? withPropertyText(tuned, "PartialCapoStringFlags", "Bitset", "0".repeat(tuning.length))
      : tuned;
  return withChildAt(complete, "Properties", (properties) => {
    const hasName = childInnerText(properties, "Name") !== "";
    return withText(properties, "Name", tuningName ?? (hasName ? "Custom" : ""), "forPeople");
  });
}

const entriesOf = (track: XmlElement) => kitEntries(childElement(track, "InstrumentSet"));

export const kitLengthOf = (track: XmlElement): number => entriesOf(track).length;

const EMPTY_DRUM = elementOf("<Element><Name></Name><Type></Type><SoundbankName></SoundbankName></Element>");

/**
 * The track with the song's drums. Those that it had keep the sounds that the song doesn't know. A notation patch
 * goes: it moves drums to other lines, and each drum now says its own.
 */
export function withKit(
  track: XmlElement,
  { percussionArticulations: kit = [], standardNotationLineCount }: TrackModel,
): XmlElement {
  const present = entriesOf(track);
  const entryOf = ({ id }: PercussionArticulation, index: number) =>
    present.length === kit.length
      ? present[index]
      : present.find(({ articulation }) => articulationIdOf(articulation) === id);

  const drums: { readonly name: string; readonly drum: XmlElement; readonly articulations: XmlElement[] }[] =
    [];
  kit.forEach((articulation, index) => {
    const entry = entryOf(articulation, index);
    const name = articulation.elementType ?? "";
    const drum = entry?.drum ?? EMPTY_DRUM;
    const last = drums.at(-1);
    const element = writeArticulation(entry?.articulation ?? newElement("Articulation"), articulation);
    if (last?.name === name && last.drum === drum) last.articulations.push(element);
    else drums.push({ name, drum, articulations: [element] });
  });
  const elements = drums.map(({ articulations, drum, name }) =>
    withChildAt(withText(drum, "Name", name), "Articulations", (list) =>
      withChildElements(list, articulations),
    ),
  );
  return withChildAt(withChild(track, "NotationPatch", null), "InstrumentSet", (set) =>
    withChildAt(withText(set, "LineCount", standardNotationLineCount ?? 5), "Elements", (list) =>
      withChildElements(list, elements),
    ),
  );
}

function writeArticulation(element: XmlElement, drum: PercussionArticulation): XmlElement {
  const { id, noteHeadDefault, outputMidiNumber, staffLine, techniqueSymbol } = drum;
  const [, ...inputs] = splitSafe(childText(element, "InputMidiNumbers"));
  const heads = [
    noteHeadDefault,
    drum.noteHeadHalf ?? noteHeadDefault,
    drum.noteHeadWhole ?? noteHeadDefault,
  ];
  const texts: readonly (readonly [name: string, text: string | number])[] = [
    ["Name", childInnerText(element, "Name")],
    ["StaffLine", staffLine],
    ["Noteheads", heads.map((head) => (head ? NOTE_HEADS.write(head) : "None")).join(" ")],
    ["TechniquePlacement", drum.techniqueSymbolPlacement ?? "inside"],
    ["TechniqueSymbol", techniqueSymbol ? TECHNIQUE_SYMBOLS.write(techniqueSymbol) : ""],
    ["InputMidiNumbers", [id, ...inputs].join(" ")],
    ["OutputRSESound", childInnerText(element, "OutputRSESound")],
  ];
  const written = texts.reduce((result, [name, text]) => withText(result, name, text), element);
  const output = childElement(written, "OutputMidiNumber");
  const present = parseIntSafe(output && innerText(output), defaultPercussionOutput(id));
  return present === outputMidiNumber && (output || element.children.length > 0)
    ? written
    : withText(written, "OutputMidiNumber", outputMidiNumber);
}

/** Whether the lyrics stand with the track, as a text for each line that is spread over its beats. */
export const hasLyricsText = (track: XmlElement): boolean => {
  const lyrics = childElement(track, "Lyrics");
  return lyrics !== null && parseTrackLyrics(lyrics).some(({ text }) => text.trim() !== "");
};

interface SungBeat {
  readonly barIndex: number;
  readonly lyrics: readonly string[];
}

/** The beats that take a syllable: those that sound, and grace notes too, which sing nothing. */
const sungBeats = ({ bars }: TrackModel): readonly SungBeat[] =>
  bars.flatMap(({ voices }, barIndex) =>
    (voices[0]?.beats ?? []).flatMap(({ deadSlapped, grace, lyrics = [], notes }) => [
      ...graceStepsOf(grace).map(() => ({ barIndex, lyrics: [] })),
      ...(notes.length > 0 || deadSlapped ? [{ barIndex, lyrics }] : []),
    ]),
  );

/** The track with the texts that give its beats their lyrics, when these aren't what they were. */
export function withLyricsText(
  track: XmlElement,
  model: TrackModel,
  before: TrackModel | undefined,
): XmlElement {
  const list = childElement(track, "Lyrics");
  const beats = sungBeats(model);
  if (!list || (before && isSameValue(beats, sungBeats(before)))) return track;
  const lines = childElements(list);
  const lineCount = Math.max(lines.length, ...beats.map(({ lyrics }) => lyrics.length));
  const written = Array.from({ length: lineCount }, (_, row) => {
    const syllables = beats.map(({ lyrics }) => lyrics[row] ?? "");
    const first = syllables.findIndex((syllable) => syllable !== "");
    const sung =
      first < 0 ? [] : syllables.slice(first, syllables.findLastIndex((syllable) => syllable !== "") + 1);
    const line = withText(lines[row] ?? newElement("Line"), "Text", textOf(sung), "forPeople");
    return withText(line, "Offset", beats[first]?.barIndex ?? 0);
  });
  return withChild(track, "Lyrics", withChildElements(list, written));
}

/** "+" stands for a blank in a syllable, and "_" for none at all. Nothing parts a hyphen from the next syllable. */
const textOf = (syllables: readonly string[]): string =>
  syllables
    .map((syllable) => syllable.replaceAll(/\s/g, "+") || "_")
    .join(" ")
    .replaceAll("- ", "-");
