import {
  COUNT_LIMIT,
  clamp,
  compact,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  defaultArticulationIndexForId,
  type PercussionArticulation,
} from "@quavrelle/model";
import { childInnerText, childText, parseIntSafe, splitSafe } from "../gpif/values.ts";
import {
  defaultPercussionOutput,
  NOTE_HEADS,
  TECHNIQUE_PLACEMENTS,
  TECHNIQUE_SYMBOLS,
} from "../tables/drums.ts";
import type { WarnAt } from "../warnings.ts";
import { listedElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";

/** The drum kit of a track, with the staff lines that its notation patch moves drums to. */
export function readDrumKit(
  instrumentSet: XmlElement | undefined,
  notationPatch: XmlElement | undefined,
): readonly PercussionArticulation[] {
  const lines = new Map(
    kitEntries(notationPatch).map((entry) => [nameOf(entry), staffLineOf(entry.articulation)]),
  );
  return kitEntries(instrumentSet).map((entry) => {
    const { articulation, drum } = entry;
    const staffLine = lines.get(nameOf(entry)) ?? staffLineOf(articulation);
    return parseArticulation(articulation, childInnerText(drum, "Name"), staffLine);
  });
}

/** One way to hit a drum, in a file's drum kit. */
interface KitEntry {
  readonly drum: XmlElement;
  readonly articulation: XmlElement;
}

/** The entries of an instrument set or a notation patch, in the order by which notes name them. */
export const kitEntries = (instrument: XmlElement | null | undefined): readonly KitEntry[] =>
  (instrument ? listedElements(instrument, "Elements", "Element") : []).flatMap((drum) =>
    listedElements(drum, "Articulations", "Articulation").map((articulation) => ({ drum, articulation })),
  );

const nameOf = ({ articulation, drum }: KitEntry): string =>
  `${childInnerText(drum, "Name")}.${childInnerText(articulation, "Name")}`;

/** The first of the numbers by which an articulation is played; others may follow. */
export const articulationIdOf = (articulation: XmlElement): number =>
  parseIntSafe(splitSafe(childText(articulation, "InputMidiNumbers"))[0] ?? null, 0);

const staffLineOf = (articulation: XmlElement): number =>
  clamp(parseIntSafe(childText(articulation, "StaffLine"), 0), -COUNT_LIMIT, COUNT_LIMIT);

function parseArticulation(
  element: XmlElement,
  elementType: string,
  staffLine: number,
): PercussionArticulation {
  const id = articulationIdOf(element);
  const output = parseIntSafe(childText(element, "OutputMidiNumber"), defaultPercussionOutput(id));
  const [head, half = head, whole = head] = splitSafe(childText(element, "Noteheads")).map(NOTE_HEADS.read);
  const placement = childText(element, "TechniquePlacement") ?? "inside";
  return compact<PercussionArticulation>({
    id,
    elementType: elementType || undefined,
    staffLine,
    noteHeadDefault: head,
    noteHeadHalf: half,
    noteHeadWhole: whole,
    techniqueSymbol: TECHNIQUE_SYMBOLS.read(childInnerText(element, "TechniqueSymbol")),
    techniqueSymbolPlacement: placementOf(placement),
    outputMidiNumber: clamp(output, 0, 127),
  });
}

/** The song leaves out "inside". */
function placementOf(text: string): string | undefined {
  if (text === "inside") return undefined;
  return TECHNIQUE_PLACEMENTS.has(text) ? text : "outside";
}

/**
 * Finds the drums that notes name. They name them by their place in the kit or, in older files without one,
 * by id: a drum that the kit lacks is added to it.
 */
export class ArticulationResolver {
  readonly #kitLength: number;
  readonly #list: PercussionArticulation[];
  /** The places of the drums that were added, by their ids. */
  readonly #added = new Map<number, number>();

  constructor(kit: readonly PercussionArticulation[]) {
    this.#kitLength = kit.length;
    this.#list = [...kit];
  }

  /** The kit with all drums added so far. */
  get list(): readonly PercussionArticulation[] {
    return [...this.#list];
  }

  /** The index into the list. */
  resolve(articulation: number, warn: WarnAt): number {
    if (articulation < this.#kitLength) return articulation;
    let index = this.#added.get(articulation);
    if (index === undefined) {
      index = this.#list.push(this.#drumOf(articulation, warn)) - 1;
      this.#added.set(articulation, index);
    }
    return index;
  }

  /** As the editor's own kit has it, or drawn like the drum that plays for it; a black head at worst. */
  #drumOf(id: number, warn: WarnAt): PercussionArticulation {
    const outputMidiNumber = clamp(defaultPercussionOutput(id), 0, 127);
    const own = DEFAULT_PERCUSSION_ARTICULATIONS[defaultArticulationIndexForId(id)];
    if (own) return own;
    warn("articulation-unknown", { id });
    const like = DEFAULT_PERCUSSION_ARTICULATIONS[defaultArticulationIndexForId(outputMidiNumber)];
    return {
      staffLine: 0,
      noteHeadDefault: "NoteheadBlack",
      noteHeadHalf: "NoteheadHalf",
      noteHeadWhole: "NoteheadWhole",
      ...like,
      id,
      outputMidiNumber,
    };
  }
}
