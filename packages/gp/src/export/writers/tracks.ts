import { derivedShortName, type TrackModel } from "@quavrelle/model";
import { childInnerText, childText, parseFloatSafe, splitSafe } from "../../gpif/index.ts";
import { BALANCE_PARAMETER, VOLUME_PARAMETER } from "../../import/instrument.ts";
import { DEFAULT_SYSTEMS_LAYOUT } from "../../import/metadata.ts";
import { balanceOfFader, faderOfVolume, volumeOfFader } from "../../tables/index.ts";
import { childElement, hasChildElement, type XmlElement } from "../../xml/index.ts";
import { propertyOf, withChild, withChildAt, withFlag, withPropertyText, withText } from "../score/fields.ts";
import { presentEvents, withEvents } from "./automations.ts";
import type { FieldWriters } from "./write-fields.ts";

function writeNames(track: XmlElement, _: unknown, { name, shortName }: TrackModel): XmlElement {
  const named = withText(track, "Name", name, "forPeople");
  if (!shortName && !hasChildElement(track, "ShortName")) return named;
  return withText(named, "ShortName", shortName ?? derivedShortName(name), "forPeople");
}

/** Three numbers; the file may have more of them. */
function writeColor(track: XmlElement, color = "#c80000"): XmlElement | null {
  const channels = /^#(..)(..)(..)$/
    .exec(color)
    ?.slice(1)
    .map((channel) => Number.parseInt(channel, 16));
  if (!channels || channels.some(Number.isNaN)) return null;
  const others = splitSafe(childText(track, "Color")).slice(3);
  return withText(track, "Color", [...channels, ...others].join(" "));
}

/** A setting of the mixer, in the song's steps and as the file's fader. */
interface Fader {
  readonly parameter: number;
  readonly usual: number;
  readonly read: (fader: number) => number;
  readonly write: (value: number) => number;
}

/**
 * Sets one of the numbers of the channel strip, and the automation that sets it at the start of the song. Null
 * when the track has no strip.
 */
const faderWriter =
  ({ parameter, read, usual, write }: Fader) =>
  (track: XmlElement, value = usual): XmlElement | null => {
    const strip = childElement(childElement(track, "RSE") ?? track, "ChannelStrip");
    const parameters = splitSafe(strip && childText(strip, "Parameters"));
    const present = parameters[parameter];
    if (!strip || present === undefined) return null;
    if (read(parseFloatSafe(present, Number.NaN)) === value) return track;
    const fader = Number(write(value).toFixed(6));
    const changed = withText(strip, "Parameters", parameters.with(parameter, String(fader)).join(" "));
    const type = `DSPParam_${String(parameter).padStart(2, "0")}`;
    const events = presentEvents(strip, type, (barIndex) => barIndex).map((event) =>
      event.barIndex === 0 && event.position === 0
        ? { ...event, write: (automation: XmlElement) => withText(automation, "Value", fader) }
        : event,
    );
    const automated = withEvents(changed, type, events, (barIndex) => barIndex);
    return withChildAt(track, "RSE", (engine) => withChild(engine, "ChannelStrip", automated));
  };

/** What a track says of its instrument, whichever staff it is written on. Its sounds and drums are written apart. */
export const TRACK_WRITERS: FieldWriters<TrackModel> = {
  name: writeNames,
  shortName: writeNames,
  color: writeColor,
  volume: faderWriter({ parameter: VOLUME_PARAMETER, usual: 15, read: volumeOfFader, write: faderOfVolume }),
  balance: faderWriter({
    parameter: BALANCE_PARAMETER,
    usual: 8,
    read: balanceOfFader,
    write: (balance) => balance / 16,
  }),
  autoLetRing: (track, isOn) => withFlag(track, "LetRingThroughout", isOn === true),
  defaultSystemsLayout: (track, bars = DEFAULT_SYSTEMS_LAYOUT) =>
    withText(track, "SystemsDefautLayout", bars),
  systemsLayout: (track, layout) => withText(track, "SystemsLayout", layout?.join(" ") || null),
};

/** The semitones from the written to the sounding notes. */
export function withTransposition(track: XmlElement, semitones = 0): XmlElement {
  if (hasChildElement(track, "PartSounding") && !hasChildElement(track, "Transpose")) {
    return withChildAt(track, "PartSounding", (part) => withText(part, "TranspositionPitch", semitones));
  }
  const octave = Math.trunc(semitones / 12);
  return withChildAt(track, "Transpose", (transpose) =>
    withText(withText(transpose, "Chromatic", semitones - 12 * octave), "Octave", octave),
  );
}

function writeTuning(staff: XmlElement, _: unknown, { tuning, tuningName }: TrackModel): XmlElement {
  if (!tuning) return staff;
  const tuned = withPropertyText(staff, "Tuning", "Pitches", tuning.join(" "));
  const capoStrings = propertyOf(tuned, "PartialCapoStringFlags");
  const complete =
    capoStrings && hasChildElement(capoStrings, "Bitset")
      ? withPropertyText(tuned, "PartialCapoStringFlags", "Bitset", "0".repeat(tuning.length))
      : tuned;
  return withChildAt(complete, "Properties", (properties) => {
    const hasName = childInnerText(properties, "Name") !== "";
    return withText(properties, "Name", tuningName ?? (hasName ? "Custom" : ""), "forPeople");
  });
}

/** What stands with each staff of a track. */
export const STAFF_WRITERS: FieldWriters<TrackModel> = {
  tuning: writeTuning,
  tuningName: writeTuning,
  capo: (staff, capo = 0) => withPropertyText(staff, "CapoFret", "Fret", capo),
};
