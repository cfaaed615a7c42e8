/*
 * Turns the fields of a master bar into edits of its XML element, and prepares the song's bars for
 * that. Signatures and repeat counts depend on other bars, so asInFile settles them over the whole
 * list first, and the writers can then look at one bar at a time. Repeat signs share one element
 * and the beaming rule is spread over several properties, so their writers read the whole record
 * instead of the one value.
 */
import {
  DIRECTION_TARGETS,
  type Direction,
  type Fermata,
  type MasterBarModel,
  mapRecords,
  resolveKeySignatures,
  resolveTimeSignatures,
  TICKS_PER_QUARTER,
} from "@quavrelle/model";
import { innerText } from "../../gpif/values.ts";
import {
  BEAMING_GROUP_BASE,
  MAX_BEAMING_GROUPS,
  noteValueNumber,
  X_PROPERTIES,
} from "../../tables/properties.ts";
import { FERMATA_WORDS, JUMP_WORDS, TARGET_WORDS, TRIPLET_FEEL_WORDS } from "../../tables/words.ts";
import { listedElements, newElement, setAttribute, textNodes, withChildElements } from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { type FieldWriters, withChild, withChildAt, withFlag, withText, withXProperty } from "../fields.ts";

/** What all tracks share at a bar, but for tempo and key. */
export const MASTER_BAR_WRITERS: FieldWriters<MasterBarModel> = {
  // Relies on a bar that has its signature filled in, as asInFile gives it. The beaming rule is
  // written again along with it.
  timeSignature: (masterBar, time, record) =>
    writeBeamingRule(withText(masterBar, "Time", `${time!.numerator}/${time!.denominator}`), time, record),
  repeatStart: writeRepeat,
  repeatEnd: writeRepeat,
  // Endings 1 and 2 give "1 2"; an empty list gives an empty text and so counts as none.
  alternateEndings: (masterBar, endings) =>
    withText(masterBar, "AlternateEndings", endings?.join(" ") || null),
  section: (masterBar, section) =>
    section
      ? withChildAt(masterBar, "Section", (element) =>
          withText(
            withText(element, "Letter", section.marker ?? "", "forPeople"),
            "Text",
            section.text,
            "forPeople",
          ),
        )
      : withChild(masterBar, "Section", null),
  tripletFeel: (masterBar, feel) =>
    withText(masterBar, "TripletFeel", feel ? TRIPLET_FEEL_WORDS.write(feel) : null),
  isDoubleBar: (masterBar, isOn) => withFlag(masterBar, "DoubleBar", isOn === true),
  isFreeTime: (masterBar, isOn) => withFlag(masterBar, "FreeTime", isOn === true),
  directions: writeDirections,
  fermata: writeFermatas,
  beamingRule: writeBeamingRule,
};

/**
 * Master bars as the file has them: each says the signatures in force, changed or not, and repeat signs count every time
 * that they lead back.
 */
export function asInFile(masterBars: readonly MasterBarModel[]): readonly MasterBarModel[] {
  const times = resolveTimeSignatures(masterBars);
  const keys = resolveKeySignatures(masterBars);
  return withAllRepeats(masterBars).map((masterBar, index) => ({
    ...masterBar,
    timeSignature: times[index]!,
    keySignature: keys[index]!,
  }));
}

/**
 * The master bars with repeat signs that count as many times as the endings before them ask for: a song plays a third
 * ending behind "1. 2." whatever the sign says.
 */
export function withAllRepeats(masterBars: readonly MasterBarModel[]): readonly MasterBarModel[] {
  // The endings in force, carried from bar to bar, so the bars have to be visited in order.
  let endings: readonly number[] = [];
  return mapRecords(masterBars, (masterBar, index) => {
    const { alternateEndings, repeatEnd, repeatStart } = masterBar;
    // A repeat start, or the bar behind a repeat end, begins anew; a bar that names no endings
    // otherwise stays under those before it.
    if (repeatStart || masterBars[index - 1]?.repeatEnd) endings = [];
    endings = alternateEndings ?? endings;
    if (!repeatEnd || endings.length < 2) return masterBar;
    // Endings that belong to this repeat can still follow, up to the next repeat start or the end
    // of the song.
    const next = masterBars.findIndex((other, at) => at > index && other.repeatStart);
    const later = masterBars.slice(index + 1, next < 0 ? undefined : next);
    const last = Math.max(...endings, ...later.flatMap((other) => other.alternateEndings ?? []));
    // Each ending but the last leads back once, and one pass is added for the first time through.
    // Endings 1 and 2 with a 3 further on give 2 + 1 = 3; without the 3 they give 1 + 1 = 2. A
    // sign that asks for more keeps its count.
    const count = Math.max(repeatEnd.count, endings.filter((ending) => ending < last).length + 1);
    return count === repeatEnd.count ? masterBar : { ...masterBar, repeatEnd: { count } };
  });
}

function writeRepeat(
  masterBar: XmlElement,
  _: unknown,
  { repeatEnd, repeatStart }: MasterBarModel,
): XmlElement {
  if (!repeatStart && !repeatEnd) return withChild(masterBar, "Repeat", null);
  // All three are set each time, so a bar that loses its end but keeps its start goes back to
  // end="false" and count="0".
  const attributes = {
    start: String(repeatStart === true),
    end: String(repeatEnd !== undefined),
    count: String(repeatEnd?.count ?? 0),
  };
  return withChildAt(masterBar, "Repeat", (repeat) =>
    Object.entries(attributes).reduce((written, [name, value]) => setAttribute(written, name, value), repeat),
  );
}

/** A bar without a rule of its own has none in the file either: it then follows its time signature. */
function writeBeamingRule(
  masterBar: XmlElement,
  _: unknown,
  { beamingRule: rule }: MasterBarModel,
): XmlElement {
  // Goes through every possible group and not just those of the rule, so that a shorter rule
  // leaves no groups of a longer one behind.
  return Array.from({ length: MAX_BEAMING_GROUPS }).reduce<XmlElement>(
    (written, _group, index) =>
      withXProperty(written, String(BEAMING_GROUP_BASE + index), rule?.groups[index] ?? null),
    withXProperty(masterBar, X_PROPERTIES.beamingUnit, noteValueNumber(rule?.duration) ?? null),
  );
}

/**
 * The cast is needed because the list is typed more narrowly than the direction that is looked up.
 */
const isTarget = (direction: Direction): direction is (typeof DIRECTION_TARGETS)[number] =>
  (DIRECTION_TARGETS as readonly Direction[]).includes(direction);

function writeDirections(masterBar: XmlElement, directions: readonly Direction[] = []): XmlElement {
  const present = listedElements(masterBar, "Directions");
  const elements = directions.map((direction) => {
    const [name, text] = isTarget(direction)
      ? ["Target", TARGET_WORDS.write(direction)]
      : ["Jump", JUMP_WORDS.write(direction)];
    // An element that already says the same is used again as it stands.
    const same = present.find((element) => element.name === name && innerText(element) === text);
    return same ?? newElement(name!, textNodes(text!, false));
  });
  return withList(masterBar, "Directions", elements);
}

/**
 * Tried from the smallest on, so the simplest fraction that fits is taken.
 */
const FERMATA_DENOMINATORS = [
  1, 2, 3, 4, 5, 6, 8, 9, 12, 16, 24, 32, 48, 64, 96, 120, 128, 160, 192, 240, 320, 480, 960,
];

/** A fraction of a quarter that is read as so many ticks; undefined when there is none. */
function fermataOffsetText(ticks: number): string | undefined {
  for (const denominator of FERMATA_DENOMINATORS) {
    const numerator = Math.round((ticks * denominator) / TICKS_PER_QUARTER);
    // The rounded fraction is read back with its remainder cut off, and counts only if that gives
    // the very same tick. Half a quarter fails with 1 and becomes "1/2"; an offset of 0 becomes
    // "0/1".
    if (Math.trunc((numerator / denominator) * TICKS_PER_QUARTER) === ticks)
      return `${numerator}/${denominator}`;
  }
  return undefined;
}

function writeFermatas(masterBar: XmlElement, fermatas: readonly Fermata[] = []): XmlElement | null {
  const present = listedElements(masterBar, "Fermatas");
  const offsets = fermatas.map(({ offset }) => fermataOffsetText(offset));
  // One offset that can't be said as a fraction gives up the whole list, before any element is
  // changed.
  if (offsets.includes(undefined)) return null;
  // Fermatas are paired with the present elements by position, and those beyond them start from an
  // empty element. A missing length is written as 0.
  const elements = fermatas.map(({ length = 0, type }, index) =>
    withText(
      withText(
        withText(present[index] ?? newElement("Fermata"), "Type", FERMATA_WORDS.write(type)),
        "Length",
        length,
      ),
      "Offset",
      offsets[index]!,
    ),
  );
  return withList(masterBar, "Fermatas", elements);
}

/** Puts a list of elements into a child of their own; an empty list takes it away. */
const withList = (element: XmlElement, name: string, items: readonly XmlElement[]): XmlElement =>
  items.length === 0
    ? withChild(element, name, null)
    : withChildAt(element, name, (list) => withChildElements(list, items));
