import { clamp, compact, type SoundChange, type WarningCollector } from "@quavrelle/model";
import { childInnerText, childText, lastChildText, parseIntSafe } from "../gpif/index.ts";
import { addWarning } from "../warnings.ts";
import { childElement, childElements, type XmlElement } from "../xml/index.ts";
import { unless } from "./absent.ts";
import { automationsOf, groupByBar } from "./automations.ts";

/** A General MIDI sound. */
export interface Sound {
  readonly program: number;
  readonly bank: number;
}

/** What automations call a sound. */
export const soundId = (sound: XmlElement): string =>
  ["Path", "Name", "Role"].map((name) => childInnerText(sound, name)).join(";");

/** The sounds of a "Sounds" element by id, in their order. */
const parseSounds = (sounds: XmlElement): ReadonlyMap<string, Sound> =>
  new Map(childElements(sounds, "Sound").map((sound) => [soundId(sound), parseSound(sound)]));

/** All sounds of a track by id, in their order. */
export const soundsOf = (track: XmlElement): ReadonlyMap<string, Sound> =>
  new Map(childElements(track, "Sounds").flatMap((list) => [...parseSounds(list)]));

function parseSound(sound: XmlElement): Sound {
  const midi = childElement(sound, "MIDI");
  const number = (name: string): number => parseIntSafe(midi && childText(midi, name), 0);
  return {
    program: clamp(number("Program"), 0, 127),
    bank: ((number("MSB") & 127) << 7) | (number("LSB") & 127),
  };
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
