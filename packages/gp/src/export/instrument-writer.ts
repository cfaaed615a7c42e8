/*
 * Brings an instrument of the song into the draft, by comparing each staff with how it was read
 * and rewriting only where the two differ. `writeTrack` builds up a new track element step by
 * step; `writeMusic` goes through the bars of each staff, then the links between their notes, then
 * the chords of the track. Both replace `track.element`. `writeMusic` takes tuning, capo and kit
 * from that element as it finds it, so what `writeTrack` changes there has to be in place first.
 */
import { type KeySignature, resolveKeySignatures, type SongModel, type TrackModel } from "@quavrelle/model";
import { childText, parseIntSafe, propertiesOf, type ResolvedStaff } from "../gpif/index.ts";
import { readStaffSettings } from "../import/staff-settings.ts";
import {
  childElement,
  childElements,
  hasChildElement,
  withChildElements,
  type XmlElement,
} from "../xml/index.ts";
import { BarWriter } from "./bar-writer.ts";
import { type BarSources, NEW_BAR } from "./bars.ts";
import { isSameValue } from "./diff.ts";
import type { Instrument } from "./instruments.ts";
import { writeLinks } from "./links.ts";
import type { ScoreDraft } from "./score/draft.ts";
import { withChild } from "./score/fields.ts";
import { type BarMap, presentEvents, withEvents } from "./writers/automations.ts";
import { ChordLibrary } from "./writers/chords.ts";
import { kitLengthOf, withKit } from "./writers/kit.ts";
import { pitchOf } from "./writers/pitch.ts";
import { withSounds } from "./writers/sounds.ts";
import { STAFF_WRITERS, TRACK_WRITERS } from "./writers/tracks.ts";
import { writeFields } from "./writers/write-fields.ts";

const hasChanged = (
  fields: readonly (keyof TrackModel)[],
  track: TrackModel,
  before: TrackModel | undefined,
): boolean => fields.some((field) => !isSameValue(track[field], before?.[field]));

/** Writes what the file says of a track beside its music. Automations move with their bars. */
export function writeTrack(
  { before, staves, track }: Instrument,
  barMap: BarMap,
  hasMovedBars: boolean,
): void {
  // What belongs to the whole track is taken from the first staff alone; the other staves only
  // count in `withStaves`.
  const [head] = staves as [TrackModel];
  const [old] = before;
  let element = writeFields(TRACK_WRITERS, track.element, head, old ?? {}, undefined);
  element = withStaves(element, (staff, index) => {
    const model = staves[index];
    return model ? writeFields(STAFF_WRITERS, staff, model, before[index] ?? {}, undefined) : staff;
  });
  if (head.isPercussion && hasChanged(["percussionArticulations"], head, old))
    element = withKit(element, head);
  // Only the sound changes of the bars are compared, so an edited note doesn't cause the sounds to
  // be written again.
  const changesSound = (bars: TrackModel["bars"] = []) => bars.map(({ soundChanges }) => soundChanges);
  if (
    hasMovedBars ||
    hasChanged(["midiProgram", "midiBank"], head, old) ||
    !isSameValue(changesSound(head.bars), changesSound(old?.bars))
  ) {
    element = withSounds(element, head, barMap);
  }
  if (hasMovedBars) {
    element = withEvents(element, "SustainPedal", presentEvents(element, "SustainPedal", barMap), barMap);
  }
  track.element = element;
}

/** Changes the elements that describe the staves. Older files describe the only one with the track itself. */
function withStaves(track: XmlElement, change: (staff: XmlElement, index: number) => XmlElement): XmlElement {
  const list = childElement(track, "Staves");
  if (!list) return change(track, 0);
  return withChild(track, "Staves", withChildElements(list, childElements(list).map(change)));
}

/** Writes the music of an instrument. Its first staff stands at `firstIndex` among the bars of a master bar. */
export function writeMusic(
  draft: ScoreDraft,
  { before, resolved, staves, track }: Instrument,
  firstIndex: number,
  sources: BarSources,
  song: SongModel,
  canHaveLyrics: boolean,
): void {
  // One library serves all staves, because chords are kept with the track and not with a staff.
  const chords = new ChordLibrary(track.element);
  // Hides the function of the same name in here; `staffContext` still calls the function.
  let hasChanged = false;
  staves.forEach((staff, index) => {
    const old = before[index];
    const context = {
      ...staffContext(track.element, index, staff, old, resolved[index]),
      canHaveLyrics,
      chords,
    };
    const keys = keysOf(song, staff);
    const changedBars = new Set<number>();
    staff.bars.forEach((bar, barIndex) => {
      // A bar without a source looks up index -1, finds nothing and is compared with `NEW_BAR`.
      const oldBar = old?.bars[sources[barIndex] ?? -1] ?? NEW_BAR;
      // A new tuning or capo can ask for other frets though the bar's model is the same, so equal
      // bars are then written too.
      if (isSameValue(bar, oldBar) && !context.rewritesNotes) return;
      changedBars.add(barIndex);
      const writer = new BarWriter(draft, draft.masterBars[barIndex]!, { ...context, key: keys[barIndex]! });
      writer.write(firstIndex + index, bar, oldBar);
    });
    if (changedBars.size === 0) return;
    hasChanged = true;
    // Has to wait until all bars of the staff are written: a tie can cross a barline, and links
    // are set on notes that are already in the draft.
    writeLinks(draft, firstIndex + index, staff, changedBars);
  });
  if (!hasChanged) return;

  const read = resolved.flatMap(({ bars }) =>
    bars.flatMap(({ voices }) => voices.flatMap(({ beats }) => beats)),
  );
  // Starts from the chords that beats named when the file was read, and strikes out those still
  // named in the draft, unchanged bars included. If beats named 0 and 1 and now only 1 is left, 0
  // remains. A chord that no beat ever named doesn't get in here.
  const unused = new Set(read.map(({ element }) => childText(element, "Chord")));
  const last = firstIndex + staves.length;
  for (const { parts } of draft.masterBars) {
    for (const bar of parts.slice(firstIndex, last)) {
      for (const voice of bar!.parts) {
        for (const beat of voice?.parts ?? []) unused.delete(childText(beat!.element, "Chord"));
      }
    }
  }
  track.element = chords.finish(track.element, unused);
}

/**
 * Gathers what the bars of one staff share. The offset found in the file's notes comes first;
 * without one, a `displayTransposition` of -12 gives 12. A new staff never sets `rewritesNotes`,
 * as it has nothing to differ from.
 */
function staffContext(
  track: XmlElement,
  index: number,
  staff: TrackModel,
  before: TrackModel | undefined,
  resolved: ResolvedStaff | undefined,
) {
  const list = childElement(track, "Staves");
  const element = list && (childElements(list)[index] ?? null);
  const { capo, tuning } = readStaffSettings(track, element);
  return {
    track: staff,
    tuning,
    capo,
    kitLength: kitLengthOf(track),
    writtenOffset: writtenOffset(resolved) ?? -(staff.displayTransposition ?? 0),
    ringsByNote: staff.autoLetRing === true && !hasChildElement(track, "LetRingThroughout"),
    rewritesNotes: before !== undefined && hasChanged(["tuning", "capo", "autoLetRing"], staff, before),
  };
}

/** How far the file writes the staff's notes from their sound: detuned instruments may go on as if in tune. */
function writtenOffset(staff: ResolvedStaff | undefined): number | undefined {
  // The first note with both pitches decides for the whole staff: written 64 and sounding 62 give
  // 2. An offset of 0 is an answer too, and only undefined lets the caller fall back.
  for (const { voices } of staff?.bars ?? []) {
    for (const { beats } of voices) {
      for (const note of beats.flatMap(({ notes }) => notes)) {
        const written = pitchOf(note, "TransposedPitch");
        const midi = parseIntSafe(propertiesOf(note).childText("Midi", "Number"), Number.NaN);
        if (written && !Number.isNaN(midi)) return written.midi - midi;
      }
    }
  }
  return undefined;
}

/** The accidentals of the keys in which a track is written, bar by bar: the song's until it has its own. */
function keysOf(song: SongModel, { bars }: TrackModel): readonly number[] {
  let own: KeySignature | undefined;
  return resolveKeySignatures(song.masterBars).map((key, barIndex) => {
    // Once a staff has a key of its own, later changes in the song's keys no longer reach it. With
    // song keys 0, 0, 2 and an own key of -3 in the second bar, the result is 0, -3, -3.
    own = bars[barIndex]?.keySignature ?? own;
    return (own ?? key).accidentals;
  });
}
