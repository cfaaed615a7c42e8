import { COUNT_LIMIT, clamp, compact, type PercussionArticulation } from "@quavrelle/model";
import { childInnerText, childText, parseIntSafe, splitSafe } from "../gpif/index.ts";
import {
  defaultPercussionOutput,
  NOTE_HEADS,
  TECHNIQUE_PLACEMENTS,
  TECHNIQUE_SYMBOLS,
} from "../tables/index.ts";
import { childElement, childElements, type XmlElement } from "../xml/index.ts";

interface Entry {
  /** The drum's name and that of the way to hit it. */
  readonly key: string;
  readonly elementType: string;
  readonly articulation: XmlElement;
}

/** The drum kit of a track, with the staff lines that its notation patch moves drums to. */
export function readDrumKit(
  instrumentSet: XmlElement | undefined,
  notationPatch: XmlElement | undefined,
): readonly PercussionArticulation[] {
  const lines = new Map(
    entriesOf(notationPatch).map(({ articulation, key }) => [key, staffLineOf(articulation)]),
  );
  return entriesOf(instrumentSet).map(({ articulation, elementType, key }) =>
    parseArticulation(articulation, elementType, lines.get(key) ?? staffLineOf(articulation)),
  );
}

function entriesOf(instrument: XmlElement | undefined): readonly Entry[] {
  const elements = instrument && childElement(instrument, "Elements");
  return (elements ? childElements(elements, "Element") : []).flatMap((drum) => {
    const elementType = childInnerText(drum, "Name");
    const list = childElement(drum, "Articulations");
    return (list ? childElements(list, "Articulation") : []).map((articulation) => ({
      key: `${elementType}.${childInnerText(articulation, "Name")}`,
      elementType,
      articulation,
    }));
  });
}

const staffLineOf = (articulation: XmlElement): number =>
  clamp(parseIntSafe(childText(articulation, "StaffLine"), 0), -COUNT_LIMIT, COUNT_LIMIT);

function parseArticulation(
  element: XmlElement,
  elementType: string,
  staffLine: number,
): PercussionArticulation {
  const id = parseIntSafe(splitSafe(childText(element, "InputMidiNumbers"))[0] ?? null, 0);
  const output = parseIntSafe(childText(element, "OutputMidiNumber"), defaultPercussionOutput(id));
  const [head, half = head, whole = head] = splitSafe(childText(element, "Noteheads")).map((name) =>
    NOTE_HEADS.has(name) ? toSymbolName(name) : undefined,
  );
  const symbol = childInnerText(element, "TechniqueSymbol");
  const placement = childText(element, "TechniquePlacement") ?? "inside";
  return compact<PercussionArticulation>({
    id,
    elementType: elementType || undefined,
    staffLine,
    noteHeadDefault: head,
    noteHeadHalf: half,
    noteHeadWhole: whole,
    techniqueSymbol: TECHNIQUE_SYMBOLS.has(symbol) ? toSymbolName(symbol) : undefined,
    techniqueSymbolPlacement: placementOf(placement),
    outputMidiNumber: clamp(output, 0, 127),
  });
}

/** The song leaves out "inside". */
function placementOf(text: string): string | undefined {
  if (text === "inside") return undefined;
  return TECHNIQUE_PLACEMENTS.has(text) ? text : "outside";
}

const toSymbolName = (name: string): string => name.charAt(0).toUpperCase() + name.slice(1);
