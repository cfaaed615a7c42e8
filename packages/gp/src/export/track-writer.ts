/*
 * Brings one track element up to date with its staves, leaving notes and transposition aside. The
 * element passes through the track fields, staff fields, kit, sounds and pedal marks in turn, each
 * step working on the last one's result, and is stored back on the track at the end. The first
 * staff stands for the track.
 */
import { isSameValue, type TrackModel } from "@quavrelle/model";
import type { BarPlaces } from "./bars.ts";
import type { Instrument } from "./instruments.ts";
import { withStaves } from "./score/staves.ts";
import { presentEvents, withEvents } from "./writers/automations.ts";
import { withKit } from "./writers/kit.ts";
import { withSounds } from "./writers/sounds.ts";
import { STAFF_WRITERS, TRACK_WRITERS } from "./writers/tracks.ts";
import { writeFields } from "./writers/write-fields.ts";

/** Writes what the file says of a track beside its music. Automations move with their bars. */
export function writeTrack(
  { before, staves, track }: Instrument,
  { hasMoved, placeOf }: Pick<BarPlaces, "hasMoved" | "placeOf">,
): void {
  const [head] = staves as [TrackModel];
  const [old] = before;
  let element = writeFields(TRACK_WRITERS, track.element, head, old ?? {}, undefined);
  element = withStaves(element, (staff, index) => {
    const model = staves[index];
    return model ? writeFields(STAFF_WRITERS, staff, model, before[index] ?? {}, undefined) : staff;
  });
  if (head.isPercussion && !isSameValue(head.percussionArticulations, old?.percussionArticulations)) {
    element = withKit(element, head);
  }
  // Without an old track the comparison fails, so a new track gets its sounds.
  if (hasMoved || !isSameValue(soundsOf(head), old && soundsOf(old))) {
    element = withSounds(element, head, placeOf);
  }
  // Marks keep their content and only change bars; those whose bar is gone disappear.
  if (hasMoved) {
    element = withEvents(element, "SustainPedal", presentEvents(element, "SustainPedal", placeOf), placeOf);
  }
  track.element = element;
}

const soundsOf = ({ bars, midiBank, midiProgram }: TrackModel) => [
  midiProgram,
  midiBank,
  bars.map(({ soundChanges }) => soundChanges),
];
