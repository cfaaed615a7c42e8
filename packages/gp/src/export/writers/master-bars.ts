import {
  DIRECTION_TARGETS,
  type Direction,
  type Fermata,
  type KeySignature,
  type MasterBarModel,
  resolveKeySignatures,
  resolveTimeSignatures,
  type SongModel,
  type TempoChange,
  TICKS_PER_QUARTER,
} from "@quavrelle/model";
import { childText, innerText, parseIntSafe, splitSafe } from "../../gpif/values.ts";
import { keyOf, transposeKey } from "../../import/master-bars.ts";
import { type Automation, automationsOf, parseTempoValue, tempoMultiplier } from "../../import/sounds.ts";
import {
  BEAMING_GROUP_BASE,
  MAX_BEAMING_GROUPS,
  noteValueNumber,
  X_PROPERTIES,
} from "../../tables/properties.ts";
import { FERMATA_WORDS, JUMP_WORDS, TARGET_WORDS, TRIPLET_FEEL_WORDS } from "../../tables/words.ts";
import {
  childElement,
  childElements,
  elementOf,
  listedElements,
  newElement,
  setAttribute,
  textNodes,
  withChildElements,
} from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { type FieldWriters, withChild, withChildAt, withFlag, withText, withXProperty } from "../fields.ts";

/** Master bars as the file has them: each says the signatures in force, changed or not. */
export function withSignatures(masterBars: readonly MasterBarModel[]): readonly MasterBarModel[] {
  const times = resolveTimeSignatures(masterBars);
  const keys = resolveKeySignatures(masterBars);
  return masterBars.map((masterBar, index) => ({
    ...masterBar,
    timeSignature: times[index]!,
    keySignature: keys[index]!,
  }));
}

/** Puts a list of elements into a child of their own; an empty list takes it away. */
const withList = (element: XmlElement, name: string, items: readonly XmlElement[]): XmlElement =>
  items.length === 0
    ? withChild(element, name, null)
    : withChildAt(element, name, (list) => withChildElements(list, items));

const isTarget = (direction: Direction): direction is (typeof DIRECTION_TARGETS)[number] =>
  (DIRECTION_TARGETS as readonly Direction[]).includes(direction);

function writeDirections(masterBar: XmlElement, directions: readonly Direction[] = []): XmlElement {
  const present = listedElements(masterBar, "Directions");
  const elements = directions.map((direction) => {
    const [name, text] = isTarget(direction)
      ? ["Target", TARGET_WORDS.write(direction)]
      : ["Jump", JUMP_WORDS.write(direction)];
    const same = present.find((element) => element.name === name && innerText(element) === text);
    return same ?? newElement(name!, textNodes(text!, false));
  });
  return withList(masterBar, "Directions", elements);
}

const FERMATA_DENOMINATORS = [
  1, 2, 3, 4, 5, 6, 8, 9, 12, 16, 24, 32, 48, 64, 96, 120, 128, 160, 192, 240, 320, 480, 960,
];

/** A fraction of a quarter that is read as so many ticks; undefined when there is none. */
function fermataOffsetText(ticks: number): string | undefined {
  for (const denominator of FERMATA_DENOMINATORS) {
    const numerator = Math.round((ticks * denominator) / TICKS_PER_QUARTER);
    if (Math.trunc((numerator / denominator) * TICKS_PER_QUARTER) === ticks)
      return `${numerator}/${denominator}`;
  }
  return undefined;
}

function writeFermatas(masterBar: XmlElement, fermatas: readonly Fermata[] = []): XmlElement | null {
  const present = listedElements(masterBar, "Fermatas");
  const offsets = fermatas.map(({ offset }) => fermataOffsetText(offset));
  if (offsets.includes(undefined)) return null;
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

function writeRepeat(
  masterBar: XmlElement,
  _: unknown,
  { repeatEnd, repeatStart }: MasterBarModel,
): XmlElement {
  if (!repeatStart && !repeatEnd) return withChild(masterBar, "Repeat", null);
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
  return Array.from({ length: MAX_BEAMING_GROUPS }).reduce<XmlElement>(
    (written, _group, index) =>
      withXProperty(written, String(BEAMING_GROUP_BASE + index), rule?.groups[index] ?? null),
    withXProperty(masterBar, X_PROPERTIES.beamingUnit, noteValueNumber(rule?.duration) ?? null),
  );
}

/** What all tracks share at a bar, but for tempo and key. */
export const MASTER_BAR_WRITERS: FieldWriters<MasterBarModel> = {
  timeSignature: (masterBar, time, record) =>
    writeBeamingRule(withText(masterBar, "Time", `${time!.numerator}/${time!.denominator}`), time, record),
  repeatStart: writeRepeat,
  repeatEnd: writeRepeat,
  alternateEndings: (masterBar, endings) =>
    withText(masterBar, "AlternateEndings", endings?.join(" ") || null),
  section: (masterBar, section) =>
    section
      ? withChildAt(masterBar, "Section", (element) =>
          withText(
            withText(element, "Letter", section.marker ?? null, "forPeople"),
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

/** Sets the key that a track of that transposition is to write, changing what is there as little as possible. */
export function withKey(
  masterBar: XmlElement,
  { accidentals, mode }: KeySignature,
  transposeIndex: number,
): XmlElement {
  const present = keyOf(masterBar);
  if (transposeKey(present.accidentals, transposeIndex) === accidentals && present.mode === mode)
    return masterBar;
  const [key] = Array.from({ length: 15 }, (_, index) => index - 7)
    .filter((candidate) => transposeKey(candidate, transposeIndex) === accidentals)
    .sort((a, b) => Math.abs(a - present.accidentals) - Math.abs(b - present.accidentals));
  if (key === undefined) return masterBar;
  return withChildAt(masterBar, "Key", (element) => {
    const written = withText(
      withText(element, "AccidentalCount", key),
      "Mode",
      mode === "minor" ? "Minor" : "Major",
    );
    return key === 0 ? written : withText(written, "TransposeAs", key < 0 ? "Flats" : "Sharps");
  });
}

/** Something that changes at a place in the song. */
export interface SongEvent {
  readonly barIndex: number;
  /** 0 to 1 of the bar. */
  readonly position: number;
  /** Writes what changes into the automation that stands for it. */
  readonly write: (automation: XmlElement) => XmlElement;
}

/** Where the bars that the file had are now; undefined for one that is gone. */
export type BarMap = (barIndex: number) => number | undefined;

/**
 * Makes the automations of one type on a track, or on the master track, say these events and nothing else.
 * Those that are there already move with their bars and keep whatever else they say.
 */
export function withEvents(
  owner: XmlElement,
  type: string,
  events: readonly SongEvent[],
  barMap: BarMap,
): XmlElement {
  const free = automationsOf(owner, type).map((entry) => ({ ...entry, barIndex: barMap(entry.barIndex) }));
  const written = new Map<XmlElement, XmlElement | null>(free.map(({ element }) => [element, null]));
  const added: XmlElement[] = [];
  for (const event of events) {
    const here = free.filter(({ barIndex }) => barIndex === event.barIndex);
    const present = here.find(({ position }) => position === event.position) ?? here[0];
    const automation = event.write(placed(event, type, present));
    if (present) {
      free.splice(free.indexOf(present), 1);
      written.set(present.element, automation);
    } else {
      added.push(automation);
    }
  }
  const update = (list: XmlElement): XmlElement =>
    withChildElements(
      list,
      childElements(list)
        .map((automation) => (written.has(automation) ? written.get(automation)! : automation))
        .filter((automation) => automation !== null),
    );
  const updated = withChildElements(
    owner,
    childElements(owner).map((child) => (child.name === "Automations" ? update(child) : child)),
  );
  if (added.length === 0) return updated;
  return withChildAt(updated, "Automations", (list) =>
    withChildElements(list, [...childElements(list), ...added]),
  );
}

function placed(
  { barIndex, position }: SongEvent,
  type: string,
  present: Pick<Automation, "element" | "position"> | undefined,
): XmlElement {
  const automation = present?.element ?? newAutomation(type);
  const moved = withText(automation, "Bar", barIndex);
  return present?.position === position ? moved : withText(moved, "Position", position);
}

const newAutomation = (type: string): XmlElement =>
  elementOf(
    `<Automation><Type>${type}</Type><Linear>false</Linear><Bar>0</Bar><Position>0</Position><Visible>true</Visible></Automation>`,
  );

/** The events that the automations say already, in bars that are still there. */
export const presentEvents = (owner: XmlElement, type: string, barMap: BarMap): readonly SongEvent[] =>
  automationsOf(owner, type).flatMap(({ barIndex, position }) => {
    const moved = barMap(barIndex);
    return moved === undefined ? [] : { barIndex: moved, position, write: (automation) => automation };
  });

const QUARTER = 2;

/** The tempo in the unit that the automation counts, or in quarters when the number isn't exact in it. */
function writeBpm(automation: XmlElement, bpm: number): XmlElement {
  const value = childElement(automation, "Value");
  if (parseTempoValue(value) === bpm) return automation;
  const present = parseIntSafe(splitSafe(childText(automation, "Value"))[1] ?? null, QUARTER);
  const multiplier = tempoMultiplier(present);
  const [number, unit] =
    (bpm / multiplier) * multiplier === bpm ? [bpm / multiplier, present] : [bpm, QUARTER];
  return withText(automation, "Value", `${number} ${unit}`);
}

const writeChange = (automation: XmlElement, { bpm, isLinear, label }: Omit<TempoChange, "position">) =>
  writeBpm(
    withText(withText(automation, "Linear", String(isLinear === true)), "Text", label ?? null, "forPeople"),
    bpm,
  );

/** The master track with the song's tempo and all its changes. */
export function withTempo(masterTrack: XmlElement, song: SongModel, barMap: BarMap): XmlElement {
  const { masterBars, tempoBpm: bpm, tempoLabel: label } = song;
  const initial = { position: 0, bpm, ...(label && { label }) };
  const events = masterBars.flatMap(({ tempoChanges = [] }, barIndex) =>
    (barIndex === 0 ? [initial, ...tempoChanges] : tempoChanges).map((change) => ({
      barIndex,
      position: change.position,
      write: (automation: XmlElement) => writeChange(automation, change),
    })),
  );
  return withEvents(masterTrack, "Tempo", events, barMap);
}
