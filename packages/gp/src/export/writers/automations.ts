import { isSameValue, type SongModel, type TempoChange, type TrackModel } from "@quavrelle/model";
import { childInnerText, childText, parseIntSafe, splitSafe } from "../../gpif/values.ts";
import {
  type Automation,
  automationsOf,
  initialSound,
  parseTempoValue,
  readSustainPedals,
  type Sound,
  soundId,
  soundsOf,
  tempoMultiplier,
} from "../../import/automations.ts";
import { childElement, childElements, elementOf, replaceChild, withChildElements } from "../../xml/edit.ts";
import type { XmlElement } from "../../xml/parse.ts";
import { withChildAt, withText } from "../fields.ts";

/** Something that changes at a place in the song. */
interface SongEvent {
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
  const free = automationsOf(owner, type).map((entry, order) => ({
    ...entry,
    order,
    barIndex: barMap(entry.barIndex),
  }));
  const written = new Map<XmlElement, XmlElement | null>(free.map(({ element }) => [element, null]));
  const added: XmlElement[] = [];
  /** Of events at the same place the last one counts, so they have to stand in their order. */
  let taken = -1;
  events.forEach((event, index) => {
    const before = events[index - 1];
    if (before?.barIndex !== event.barIndex || before.position !== event.position) taken = -1;
    const here = free.filter(({ barIndex, order }) => barIndex === event.barIndex && order > taken);
    const present = here.find(({ position }) => position === event.position) ?? here[0];
    taken = present?.order ?? Number.POSITIVE_INFINITY;
    const automation = event.write(placed(event, type, present));
    if (present) {
      free.splice(free.indexOf(present), 1);
      written.set(present.element, automation);
    } else {
      added.push(automation);
    }
  });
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

const writeChange = (automation: XmlElement, { bpm, isLinear, label }: Omit<TempoChange, "position">) =>
  writeBpm(
    withText(withText(automation, "Linear", String(isLinear === true)), "Text", label ?? null, "forPeople"),
    bpm,
  );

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

const QUARTER = 2;

/** The track with the pedal marks of its first staff. When the file says the same already, it stays as it is. */
export function withSustainPedals(track: XmlElement, { bars }: TrackModel): XmlElement {
  const present = readSustainPedals(track, bars.length);
  const isWritten = bars.every(({ sustainPedals = [] }, barIndex) =>
    isSameValue(sustainPedals, present.get(barIndex) ?? []),
  );
  if (isWritten) return track;
  const events = bars.flatMap(({ sustainPedals = [] }, barIndex) =>
    sustainPedals.map(({ position, type }) => ({
      barIndex,
      position,
      write: (automation: XmlElement) => withText(automation, "Value", type === "down" ? "0 1" : "0 3"),
    })),
  );
  return withEvents(track, "SustainPedal", events, (barIndex) => barIndex);
}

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

  const events = bars.flatMap(({ soundChanges = [] }, barIndex) =>
    soundChanges.map(({ label, midiBank = 0, midiProgram, position }) => {
      const sound = { program: midiProgram, bank: midiBank };
      const known = [...soundsOf(written)].find(([, other]) => isSame(other, sound));
      if (!known) written = withSound(written, sound, "last");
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
  if (isSame(initialSound(track), sound)) return track;
  const list = childElement(track, "Sounds");
  const first = list && childElement(list, "Sound");
  const users = first
    ? automationsOf(track, "Sound").filter(
        ({ element }) => childInnerText(element, "Value") === soundId(first),
      )
    : [];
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

/** Adds a sound, made like the first one there is. */
function withSound(track: XmlElement, sound: Sound, place: "first" | "last"): XmlElement {
  return withChildAt(track, "Sounds", (list) => {
    const sounds = childElements(list);
    const [template = NEW_SOUND] = sounds;
    const name = `${childInnerText(template, "Name")} ${sound.program}/${sound.bank}`;
    const named = (suffix: string) => withText(template, "Name", name + suffix, "forPeople");
    const ids = new Set(sounds.map(soundId));
    let added = named("");
    for (let count = 2; ids.has(soundId(added)); count += 1) added = named(` (${count})`);
    added = withMidi(added, sound);
    return withChildElements(list, place === "first" ? [added, ...sounds] : [...sounds, added]);
  });
}

const NEW_SOUND = elementOf("<Sound><Name>Sound</Name><Path>Quavrelle</Path><Role>User</Role></Sound>");

const withMidi = (element: XmlElement, { bank, program }: Sound): XmlElement =>
  withChildAt(element, "MIDI", (midi) =>
    withText(withText(withText(midi, "LSB", bank & 127), "MSB", bank >> 7), "Program", program),
  );

const isSame = (a: Sound, b: Sound): boolean => a.program === b.program && a.bank === b.bank;
