/*
 * Turns the song's starting tempo and the tempo changes of its bars into automations on the master
 * track. Each event carries its place and a writer that fills in the automation element, keeping
 * the beat unit found there where it can.
 */
import type { SongModel, TempoChange } from "@quavrelle/model";
import { childText, parseIntSafe, splitSafe } from "../../gpif/index.ts";
import { parseTempoValue, tempoMultiplier } from "../../import/tempo.ts";
import { childElement, type XmlElement } from "../../xml/index.ts";
import { withText } from "../score/fields.ts";
import { type BarMap, withEvents } from "./automations.ts";

const QUARTER = 2;

/** The tempo in the unit that the automation counts, or in quarters when the number isn't exact in it. */
function writeBpm(automation: XmlElement, bpm: number): XmlElement {
  const value = childElement(automation, "Value");
  // An automation that already says this tempo keeps its text as it is.
  if (parseTempoValue(value) === bpm) return automation;
  const present = parseIntSafe(splitSafe(childText(automation, "Value"))[1] ?? null, QUARTER);
  const multiplier = tempoMultiplier(present);
  // With a multiplier of 1.5, 120 becomes 80, and 80 * 1.5 gives 120 again, so the unit stays.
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
  // The starting tempo is treated as a change at the head of bar 0, ahead of that bar's own;
  // without bars it yields no event.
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
