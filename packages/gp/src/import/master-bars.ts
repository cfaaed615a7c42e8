/*
 * Turns the file's master bars into the song's, one model for each element and in the same order.
 * Keys and tempo changes are worked out for the whole song beforehand and looked up by bar index;
 * the rest is read from the bar's own XML by small readers that return undefined for what is
 * absent or usual. The time signature is the one value carried from bar to bar, and it is also
 * what a bar's beaming is judged against. Values that can't be used fall back quietly, except for
 * an unknown beaming unit and an invalid width, which add a warning.
 */
import {
  type BeamingRule,
  type BeatAddress,
  COUNT_LIMIT,
  clamp,
  compact,
  DEFAULT_KEY_SIGNATURE,
  DEFAULT_TIME_SIGNATURE,
  DIRECTIONS,
  type Direction,
  type Fermata,
  isCount,
  type MasterBarModel,
  type RepeatEnd,
  type Section,
  type TempoChange,
  TICKS_PER_QUARTER,
  type TimeSignature,
  type WarningCollector,
} from "@quavrelle/model";
import type { GpifDocument } from "../gpif/document.ts";
import {
  childInnerText,
  childText,
  flag,
  innerText,
  parseFloatSafe,
  parseIntSafe,
  splitSafe,
  unlessEmpty,
  xPropertiesOf,
} from "../gpif/values.ts";
import {
  BEAMING_GROUP_BASE,
  MAX_BEAMING_GROUPS,
  NOTE_VALUE_NUMBERS,
  X_PROPERTIES,
} from "../tables/properties.ts";
import { FERMATA_WORDS, JUMP_WORDS, TARGET_WORDS, TRIPLET_FEEL_WORDS } from "../tables/words.ts";
import { addWarning } from "../warnings.ts";
import { attributeValue, childElement, hasChildElement, listedElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { keyChanges } from "./keys.ts";

/** What all tracks share, bar by bar. */
export function convertMasterBars(context: MasterBarsContext): readonly MasterBarModel[] {
  const { barCount, document, tempoChanges, transposeIndex, warnings } = context;
  const { masterBars, masterTrack } = document;
  const keys = keyChanges(document, transposeIndex, barCount, DEFAULT_KEY_SIGNATURE);
  // Starts at the default, so a first bar in that signature doesn't state it.
  let previous = DEFAULT_TIME_SIGNATURE;

  return masterBars.map((element, barIndex) => {
    // Master bars belong to no single track, so warnings name the first track and the first beat
    // of the bar.
    const location = { trackIndex: 0, barIndex, voiceIndex: 0, beatIndex: 0 };
    const time = timeSignatureOf(element);
    const isNewTime = time.numerator !== previous.numerator || time.denominator !== previous.denominator;
    // This has to run for each bar in order, as the next one compares itself with it. A bar
    // without a time counts as 4/4 and not as a continuation: after 3/4 it is a change back.
    previous = time;
    const isLast = barIndex === masterBars.length - 1;
    const hasDoubleBar = hasChildElement(element, "DoubleBar") && !isLast && barIndex < barCount;
    // The pickup is marked on the master track, not on a bar, so it is pinned to the first one
    // here.
    const isAnacrusis = barIndex === 0 && masterTrack !== null && hasChildElement(masterTrack, "Anacrusis");
    return compact<MasterBarModel>({
      timeSignature: isNewTime ? time : undefined,
      keySignature: keys[barIndex],
      ...repeatOf(element),
      alternateEndings: endingsOf(element),
      section: sectionOf(element),
      tempoChanges: unlessEmpty(tempoChanges.get(barIndex)),
      tripletFeel: TRIPLET_FEEL_WORDS.read(childText(element, "TripletFeel")),
      isDoubleBar: flag(hasDoubleBar),
      isFreeTime: flag(hasChildElement(element, "FreeTime")),
      isAnacrusis: flag(isAnacrusis),
      directions: directionsOf(element),
      fermata: fermatasOf(element),
      beamingRule: readBeamingRule(element, time, location, warnings),
      displayScale: readDisplayScale(element, X_PROPERTIES.masterBarScale, location, warnings),
    });
  });
}

interface MasterBarsContext {
  readonly document: GpifDocument;
  /** How many bars the first staff of the first track really has. Keys and double bars reach no further. */
  readonly barCount: number;
  /** The first track's, in which the song's keys are written. */
  readonly transposeIndex: number;
  /**
   * By bar index from 0. Entries past the last bar are simply not looked up.
   */
  readonly tempoChanges: ReadonlyMap<number, readonly TempoChange[]>;
  readonly warnings: WarningCollector;
}

/** A number that no bar can have is the one of 4/4. */
function timeSignatureOf(masterBar: XmlElement): TimeSignature {
  const [numerator, denominator] = splitSafe(childText(masterBar, "Time"), "/").map((part) =>
    parseIntSafe(part, 4),
  );
  // Each half falls back by itself: a denominator that the table lacks becomes 4 while the
  // numerator is kept.
  return {
    numerator: isCount(numerator, 1) ? numerator : 4,
    denominator: denominator && NOTE_VALUE_NUMBERS.has(denominator) ? denominator : 4,
  };
}

/**
 * Larger counts are cut to this, so 250 plays become 100.
 */
const MAX_PLAYS = 100;

function repeatOf(masterBar: XmlElement): {
  repeatStart: true | undefined;
  repeatEnd: RepeatEnd | undefined;
} {
  const repeat = childElement(masterBar, "Repeat");
  const attribute = (name: string): string => (repeat && attributeValue(repeat, name)) ?? "";
  // Without a count the repeat has no end, even if it is marked as one. A count that can't be read
  // is taken as 1 and does end it.
  const count = attribute("count") === "" ? 0 : parseIntSafe(attribute("count"), 1);
  const isEnd = attribute("end").toLowerCase() === "true" && count > 0;
  return {
    repeatStart: flag(attribute("start").toLowerCase() === "true"),
    repeatEnd: isEnd ? { count: Math.min(count, MAX_PLAYS) } : undefined,
  };
}

const MAX_ENDING = 8;

/**
 * Unreadable numbers become 0 and drop out with those past the limit. "3 1 3 9" gives 1 and 3, and
 * a list with nothing left gives undefined.
 */
function endingsOf(masterBar: XmlElement): readonly number[] | undefined {
  const numbers = splitSafe(childText(masterBar, "AlternateEndings")).map((text) => parseIntSafe(text, 0));
  const endings = numbers.filter((number) => number >= 1 && number <= MAX_ENDING);
  return unlessEmpty([...new Set(endings)].sort((a, b) => a - b));
}

function sectionOf(masterBar: XmlElement): Section | undefined {
  const section = childElement(masterBar, "Section");
  if (!section) return undefined;
  const text = childInnerText(section, "Text");
  const marker = childInnerText(section, "Letter");
  // Only an empty letter is left out. An empty text is kept, so a bare section element still
  // begins a section.
  return marker === "" ? { text } : { text, marker };
}

function directionsOf(masterBar: XmlElement): readonly Direction[] | undefined {
  // May hold undefined for a word that the tables don't know. That does no harm, since the result
  // is picked from DIRECTIONS, which also sets its order.
  const found = new Set<Direction | undefined>();
  for (const child of listedElements(masterBar, "Directions")) {
    if (child.name === "Target") found.add(TARGET_WORDS.read(innerText(child)));
    if (child.name === "Jump") found.add(JUMP_WORDS.read(innerText(child)));
  }
  return unlessEmpty(DIRECTIONS.filter((direction) => found.has(direction)));
}

function fermatasOf(masterBar: XmlElement): readonly Fermata[] | undefined {
  // Keyed by ticks and not by the fraction's text, so 1/2 and 2/4 are the same place and the later
  // fermata replaces the earlier.
  const byOffset = new Map<number, Fermata>();
  for (const fermata of listedElements(masterBar, "Fermatas", "Fermata")) {
    const offset = fermataOffset(childInnerText(fermata, "Offset"));
    const type = FERMATA_WORDS.read(childText(fermata, "Type")) ?? "short";
    // A missing or negative length ends up as 0, and 0 is left out of the result.
    const length = clamp(parseFloatSafe(childText(fermata, "Length"), 0), 0, Number.MAX_SAFE_INTEGER);
    byOffset.set(offset, length === 0 ? { offset, type } : { offset, type, length });
  }
  // A map keeps the order of insertion, which is the file's, so the offsets still need sorting.
  return unlessEmpty([...byOffset.values()].sort((a, b) => a.offset - b.offset));
}

/** The file has a fraction, such as 1/2 for half a quarter. Without a sensible one it is the bar's start. */
function fermataOffset(text: string): number {
  // With 960 ticks to a quarter, 1/2 is tick 480. A lone number gets the denominator 0 and so
  // lands on the bar's start, as does a fraction with a third part.
  const [numerator = 0, denominator = 0, ...more] = text.split("/").map((part) => parseIntSafe(part, 4));
  if (numerator < 0 || denominator <= 0 || more.length > 0) return 0;
  return Math.trunc((numerator / denominator) * TICKS_PER_QUARTER);
}

/**
 * How a bar is beamed, when that isn't how its time signature has it anyway: most files spell the usual rule
 * for every bar, and it would stay behind when the bar gets another signature.
 */
function readBeamingRule(
  masterBar: XmlElement,
  timeSignature: TimeSignature,
  location: BeatAddress,
  warnings: WarningCollector,
): BeamingRule | undefined {
  const properties = xPropertiesOf(masterBar);
  const groups = Array.from({ length: MAX_BEAMING_GROUPS }, (_, index) =>
    Math.max(0, properties.get(String(BEAMING_GROUP_BASE + index)) ?? 0),
  );
  // Only trailing zeros are cut: 3, 0, 5, 0 becomes 3, 0, 5. When no group has a size,
  // findLastIndex gives -1 and the rule is empty.
  const rule = groups.slice(0, groups.findLastIndex((size) => size !== 0) + 1);
  const unit = properties.get(X_PROPERTIES.beamingUnit);
  if (unit === undefined || rule.length === 0) return undefined;
  const duration = NOTE_VALUE_NUMBERS.get(unit);
  if (!duration) {
    addWarning(warnings, "beaming-unit-unknown", { denominator: unit }, location);
    return undefined;
  }
  // The usual rule is only recognised in eighths. Groups in another unit are kept, even where they
  // would beam the bar alike.
  return duration === "eighth" && isUsual(rule, timeSignature) ? undefined : { duration, groups: rule };
}

/** Whether groups of eighths are threes in compound time and pairs otherwise, as far as the bar goes. */
function isUsual(groups: readonly number[], { denominator, numerator }: TimeSignature): boolean {
  const size = denominator === 8 && numerator % 3 === 0 ? 3 : 2;
  // How many groups it takes to fill the bar: four pairs in 4/4, two threes in 6/8, and in 5/8
  // three pairs, the last reaching over the end.
  const count = Math.ceil((8 * numerator) / denominator / size);
  // Groups past the bar's end aren't looked at, and a rule that stops short passes if the groups
  // it has fit.
  return groups.slice(0, count).every((group) => group === size);
}

/** The relative width of a bar or master bar, from the extended property of that id; undefined when plain. */
export function readDisplayScale(
  bar: XmlElement,
  id: string,
  location: BeatAddress,
  warnings: WarningCollector,
): number | undefined {
  // When the id occurs more than once, the last entry counts.
  const property = listedElements(bar, "XProperties", "XProperty").findLast(
    (entry) => attributeValue(entry, "id") === id,
  );
  if (!property) return undefined;
  const scale = parseFloatSafe(childText(property, "Double") ?? childText(property, "Float"), 1);
  // A property without a number reads as 1 and is plain, so it gives no warning. Zero, negative
  // and oversized widths do.
  if (scale > 0 && scale <= COUNT_LIMIT) return scale === 1 ? undefined : scale;
  addWarning(warnings, "display-scale-invalid", { value: String(scale) }, location);
  return undefined;
}
