/*
 * Writes the percussion articulations of a song into the instrument set of a track. Each
 * articulation is paired with an entry of the kit that is there, its element is rewritten from
 * that entry or from an empty one, and neighbours of the same drum are gathered under one element.
 * Only neighbours are joined, so the articulations keep the order of the song's list.
 */
import type { PercussionArticulation, TrackModel } from "@quavrelle/model";
import { childInnerText, childText, innerText, parseIntSafe, splitSafe } from "../../gpif/index.ts";
import { articulationIdOf, kitEntries } from "../../import/drum-kit.ts";
import { defaultPercussionOutput } from "../../tables/index.ts";
import { childElement, elementOf, newElement, withChildElements, type XmlElement } from "../../xml/index.ts";
import { withChild, withChildAt, withText } from "../score/fields.ts";

const entriesOf = (track: XmlElement) => kitEntries(childElement(track, "InstrumentSet"));

export const kitLengthOf = (track: XmlElement): number => entriesOf(track).length;

/**
 * All drums without an entry share this one element, so neighbours among them compare as the same
 * drum.
 */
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
  // Kits of equal length are paired by position, which lets an articulation change its id and
  // still keep its entry. Otherwise the first entry with the same id is taken, if there is one.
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
    // The name alone doesn't decide, since two drums of the file may share one; the element they
    // come from must be the same too.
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

const toSymbolName = (name: string): string => name.charAt(0).toLowerCase() + name.slice(1);

function writeArticulation(element: XmlElement, drum: PercussionArticulation): XmlElement {
  const { id, noteHeadDefault, outputMidiNumber, staffLine, techniqueSymbol } = drum;
  // The id takes the place of the first input number and the others stay: 38 and 40 with id 37
  // become "37 40".
  const [, ...inputs] = splitSafe(childText(element, "InputMidiNumbers"));
  // Half and whole notes without a head of their own take the default one.
  const heads = [
    noteHeadDefault,
    drum.noteHeadHalf ?? noteHeadDefault,
    drum.noteHeadWhole ?? noteHeadDefault,
  ];
  const texts: readonly (readonly [name: string, text: string | number])[] = [
    ["Name", childInnerText(element, "Name")],
    ["StaffLine", staffLine],
    ["Noteheads", heads.map((head) => (head ? toSymbolName(head) : "None")).join(" ")],
    ["TechniquePlacement", drum.techniqueSymbolPlacement ?? "inside"],
    ["TechniqueSymbol", techniqueSymbol ? toSymbolName(techniqueSymbol) : ""],
    ["InputMidiNumbers", [id, ...inputs].join(" ")],
    ["OutputRSESound", childInnerText(element, "OutputRSESound")],
  ];
  const written = texts.reduce((result, [name, text]) => withText(result, name, text), element);
  const output = childElement(written, "OutputMidiNumber");
  // An element without an output number is read as having the default one for its id.
  const present = parseIntSafe(output && innerText(output), defaultPercussionOutput(id));
  // A number that already reads right is left alone, even when it is only implied. A new element
  // has no children and always gets it written; this has to be asked of the element as it came in,
  // because the written one has children by now.
  return present === outputMidiNumber && (output || element.children.length > 0)
    ? written
    : withText(written, "OutputMidiNumber", outputMidiNumber);
}
