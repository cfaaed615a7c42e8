import {
  clamp,
  compact,
  type SoundChange,
  type SustainPedal,
  type TempoChange,
  type WarningCollector,
} from "@quavrelle/model";
import { type GpifDocument, GpifFormatError } from "../gpif/document.ts";
import {
  childInnerText,
  childText,
  flag,
  hasCdataChild,
  innerText,
  lastChildText,
  parseFloatSafe,
  parseIntSafe,
  splitSafe,
  unless,
} from "../gpif/values.ts";
import { TEMPO_UNITS } from "../tables/properties.ts";
import { addWarning } from "../warnings.ts";
import { childElement, childElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";

/** Something that changes at a place in the song. */
export interface Automation {
  readonly barIndex: number;
  /** 0 to 1 of the bar. */
  readonly position: number;
  readonly element: XmlElement;
}

/** The automations of one type on a track or the master track, in the order of the file. */
export function automationsOf(owner: XmlElement, type: string): readonly Automation[] {
  return childElements(owner, "Automations")
    .flatMap((list) => childElements(list, "Automation"))
    .filter((element) => childInnerText(element, "Type") === type)
    .map((element) => {
      const bar = childText(element, "Bar");
      return {
        barIndex: bar === null ? -1 : parseIntSafe(bar, 0),
        position: clamp(parseFloatSafe(childText(element, "Position"), 0), 0, 1),
        element,
      };
    });
}

interface SongTempo {
  readonly tempoBpm: number;
  readonly tempoLabel: string | undefined;
  readonly changesByBar: ReadonlyMap<number, readonly TempoChange[]>;
}

const DEFAULT_BPM = 120;
const MAX_BPM = 1000;

/**
 * The song's tempo is the one at its very start. When the file has none there, it is that of the next change
 * in the first bar.
 */
export function readTempo({ masterBars, masterTrack }: GpifDocument): SongTempo {
  const automations = masterTrack ? automationsOf(masterTrack, "Tempo") : [];
  const changesByBar = groupByBar(automations.flatMap(toChange), masterBars.length);
  const [first, ...rest] = changesByBar.get(0) ?? [];
  if (first?.position === 0) changesByBar.set(0, rest);
  return { tempoBpm: first?.bpm ?? DEFAULT_BPM, tempoLabel: first?.label, changesByBar };
}

/** Nothing for a tempo of nothing, which would stop the song. */
function toChange({ barIndex, element, position }: Automation): [number, TempoChange][] {
  const bpm = parseTempoValue(childElement(element, "Value"));
  if (!(bpm > 0)) return [];
  const change = compact<TempoChange>({
    position,
    bpm: Math.min(bpm, MAX_BPM),
    isLinear: flag(childInnerText(element, "Linear").toLowerCase() === "true"),
    label: childText(element, "Text") || undefined,
  });
  return [[barIndex, change]];
}

/** Quarter notes per minute. The file has a number and the unit that it counts; a lone number counts eighths. */
export function parseTempoValue(value: XmlElement | null): number {
  if (!value || hasCdataChild(value)) return 0;
  const [number = null, unit] = splitSafe(innerText(value));
  return parseFloatSafe(number, 0) * tempoMultiplier(unit === undefined ? 1 : parseIntSafe(unit, 0));
}

/** The quarter notes in a unit; an unknown one counts as a quarter. */
export const tempoMultiplier = (unit: number): number => TEMPO_UNITS.get(unit) ?? 1;

/** A General MIDI sound. */
export interface Sound {
  readonly program: number;
  readonly bank: number;
}

/**
 * Where the track changes its sound. Files name even the first sound that way; the song has no change where
 * nothing changes, or a new instrument would be heard nowhere.
 */
export function readSoundChanges(
  track: XmlElement,
  initial: Sound,
  place: { readonly trackIndex: number; readonly barCount: number },
  warnings: WarningCollector,
): ReadonlyMap<number, readonly SoundChange[]> {
  const sounds = soundsOf(track);
  const { barCount, trackIndex } = place;
  const changes = automationsOf(track, "Sound").flatMap(({ barIndex, element, position }) => {
    if (barIndex < 0) return [];
    const id = childInnerText(element, "Value");
    const sound = sounds.get(id);
    if (!sound) {
      const location = { trackIndex, barIndex, voiceIndex: 0, beatIndex: 0 };
      addWarning(warnings, "sound-automation-unresolved", { id }, location);
      return [];
    }
    const label = lastChildText(element, "Text") || undefined;
    const isStart = barIndex === 0 && position === 0 && !label;
    if (isStart && sound.program === initial.program && sound.bank === initial.bank) return [];
    const change = compact<SoundChange>({
      position,
      midiProgram: sound.program,
      midiBank: unless(0, sound.bank),
      label,
    });
    return [[barIndex, change] as const];
  });
  return groupByBar(changes, barCount);
}

/** The elements that may name the track's program instead of its sounds. */
const PROGRAM_ELEMENTS: ReadonlySet<string> = new Set(["GeneralMidi", "MidiConnection", "MIDISettings"]);

/** The sound that the track starts with: its first one, unless a later element names a program. */
export function initialSound(track: XmlElement): Sound {
  let sound: Sound | undefined;
  let program = 0;
  for (const child of childElements(track)) {
    const [first] = child.name === "Sounds" && !sound ? parseSounds(child).values() : [];
    sound ??= first;
    const named = PROGRAM_ELEMENTS.has(child.name) ? childText(child, "Program") : null;
    program = first?.program ?? (named === null ? program : clamp(parseIntSafe(named, 0), 0, 127));
  }
  return { program, bank: sound?.bank ?? 0 };
}

/** All sounds of a track by id, in their order. */
export const soundsOf = (track: XmlElement): ReadonlyMap<string, Sound> =>
  new Map(childElements(track, "Sounds").flatMap((list) => [...parseSounds(list)]));

/** What automations call a sound. */
export const soundId = (sound: XmlElement): string =>
  ["Path", "Name", "Role"].map((name) => childInnerText(sound, name)).join(";");

/** The sounds of a "Sounds" element by id, in their order. */
const parseSounds = (sounds: XmlElement): ReadonlyMap<string, Sound> =>
  new Map(childElements(sounds, "Sound").map((sound) => [soundId(sound), parseSound(sound)]));

function parseSound(sound: XmlElement): Sound {
  const midi = childElement(sound, "MIDI");
  const number = (name: string): number => parseIntSafe(midi && childText(midi, name), 0);
  return {
    program: clamp(number("Program"), 0, 127),
    bank: ((number("MSB") & 127) << 7) | (number("LSB") & 127),
  };
}

/** The sustain pedal's marks by bar: each presses a pedal that is up or lifts one that is down. */
export function readSustainPedals(
  track: XmlElement,
  barCount: number,
): ReadonlyMap<number, readonly SustainPedal[]> {
  const marks = groupByBar(
    automationsOf(track, "SustainPedal").map(({ barIndex, element, position }) => {
      const type = isRelease(childElement(element, "Value")) ? "up" : "down";
      return [barIndex, { position, type }] as const;
    }),
    barCount,
  );
  let isDown = false;
  return new Map(
    [...marks]
      .sort(([a], [b]) => a - b)
      .map(([barIndex, bar]) => [
        barIndex,
        bar.filter(({ type }) => {
          const changes = (type === "down") !== isDown;
          if (changes) isDown = !isDown;
          return changes;
        }),
      ]),
  );
}

const RELEASE = 3;

/** The second number of the value says what the pedal does. */
function isRelease(value: XmlElement | null): boolean {
  if (!value || hasCdataChild(value)) return false;
  return parseIntSafe(splitSafe(innerText(value))[1] ?? null, 0) === RELEASE;
}

/** Far more than a bar has. Each may be drawn in the way of all others. */
const MAX_CHANGES = 1000;

/**
 * The values by bar, sorted by their place in it. Bars that the song lacks are left out. Fails with a `GpifFormatError`
 * when a bar has too many.
 */
function groupByBar<Value extends { readonly position: number }>(
  values: readonly (readonly [barIndex: number, value: Value])[],
  barCount: number,
): Map<number, readonly Value[]> {
  const byBar = new Map<number, Value[]>();
  for (const [barIndex, value] of values) {
    if (barIndex < 0 || barIndex >= barCount) continue;
    const group = byBar.get(barIndex);
    if (group) group.push(value);
    else byBar.set(barIndex, [value]);
  }
  for (const group of byBar.values()) {
    if (group.length > MAX_CHANGES)
      throw new GpifFormatError(`a bar has more than ${MAX_CHANGES} automations`);
    group.sort((a, b) => a.position - b.position);
  }
  return byBar;
}
