/*
 * Writes the sounds of a track and the automations that switch between them. The starting sound is
 * settled first, then each sound change in the bars is matched by program and bank against the
 * sounds that the track has so far, and a new one is added where none matches. Automations name a
 * sound by its id, so a sound must be in the track before an event can refer to it. The collected
 * events are handed to withEvents in one go at the end.
 */
import type { TrackModel } from "@quavrelle/model";
import { childInnerText } from "../../gpif/index.ts";
import { automationsOf } from "../../import/automations.ts";
import { initialSound, type Sound, soundId, soundsOf } from "../../import/sounds.ts";
import {
  childElement,
  childElements,
  elementOf,
  replaceChild,
  withChildElements,
  type XmlElement,
} from "../../xml/index.ts";
import { withChildAt, withText } from "../score/fields.ts";
import { type BarMap, type SongEvent, withEvents } from "./automations.ts";

const isSame = (a: Sound, b: Sound): boolean => a.program === b.program && a.bank === b.bank;

/** The track with its first sound and all changes of it. */
export function withSounds(track: XmlElement, model: TrackModel, barMap: BarMap): XmlElement {
  const { bars, isPercussion, midiBank: bank = 0, midiProgram: program } = model;
  let written = isPercussion ? track : withFirstSound(track, { program, bank });
  const eventFor = (barIndex: number, position: number, id: string, label?: string): SongEvent => ({
    barIndex,
    position,
    write: (automation) =>
      withText(withText(automation, "Text", label ?? null, "forPeople"), "Value", id, "forPeople"),
  });

  // The callback also updates `written`: a sound added for one change is found again by later
  // changes with the same program and bank.
  const events = bars.flatMap(({ soundChanges = [] }, barIndex) =>
    soundChanges.map(({ label, midiBank = 0, midiProgram, position }) => {
      const sound = { program: midiProgram, bank: midiBank };
      const known = [...soundsOf(written)].find(([, other]) => isSame(other, sound));
      if (!known) written = withSound(written, sound, "last");
      // A sound that was just added stands last in the list, so the last key is its id.
      return eventFor(barIndex, position, known?.[0] ?? [...soundsOf(written).keys()].at(-1)!, label);
    }),
  );
  const [first] = soundsOf(written).keys();
  const startsElsewhere = events.some(({ barIndex, position }) => barIndex === 0 && position === 0);
  // Even the first sound is named by an automation.
  if (first !== undefined && !startsElsewhere) events.unshift(eventFor(0, 0, first));
  return withEvents(written, "Sound", events, barMap);
}

/**
 * Sets the sound that the track starts with. The file's own instruments are recorded, and would go on sounding
 * as they did: only the MIDI engine plays what the program says.
 */
function withFirstSound(track: XmlElement, sound: Sound): XmlElement {
  // An early return here leaves the programs and the engine state untouched too.
  if (isSame(initialSound(track), sound)) return track;
  const list = childElement(track, "Sounds");
  const first = list && childElement(list, "Sound");
  const users = first
    ? automationsOf(track, "Sound").filter(
        ({ element }) => childInnerText(element, "Value") === soundId(first),
      )
    : [];
  // When an automation after the start names the first sound as well, changing that sound in place
  // would alter the later passage, so a new sound is put in front of it instead.
  const isUsedLater = users.some(({ barIndex, position }) => barIndex > 0 || position > 0);
  const changed =
    first && !isUsedLater
      ? replaceChild(track, list, replaceChild(list, first, withMidi(first, sound)))
      : withSound(track, sound, "first");
  const named = withChildElements(
    changed,
    childElements(changed).map((child) =>
      childElement(child, "Program") ? withText(child, "Program", sound.program) : child,
    ),
  );
  return withText(named, "AudioEngineState", "MIDI");
}

const NEW_SOUND = elementOf("<Sound><Name>Sound</Name><Path>Quavrelle</Path><Role>User</Role></Sound>");

/** Adds a sound, made like the first one there is. */
function withSound(track: XmlElement, sound: Sound, place: "first" | "last"): XmlElement {
  return withChildAt(track, "Sounds", (list) => {
    const sounds = childElements(list);
    const [template = NEW_SOUND] = sounds;
    const name = `${childInnerText(template, "Name")} ${sound.program}/${sound.bank}`;
    const named = (suffix: string) => withText(template, "Name", name + suffix, "forPeople");
    const ids = new Set(sounds.map(soundId));
    // The name gets " (2)", " (3)" and so on until its id is free, as in "Sound 24/0 (2)". This
    // relies on the id changing with the name.
    let added = named("");
    for (let count = 2; ids.has(soundId(added)); count += 1) added = named(` (${count})`);
    added = withMidi(added, sound);
    return withChildElements(list, place === "first" ? [added, ...sounds] : [...sounds, added]);
  });
}

/**
 * The bank is split into its low seven bits and the rest: bank 300 gives LSB 44 and MSB 2, as 2 *
 * 128 + 44 = 300.
 */
const withMidi = (element: XmlElement, { bank, program }: Sound): XmlElement =>
  withChildAt(element, "MIDI", (midi) =>
    withText(withText(withText(midi, "LSB", bank & 127), "MSB", bank >> 7), "Program", program),
  );
