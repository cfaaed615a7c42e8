import { isPercussionNote, type NoteModel, noteIdentityKey, type TrackModel } from "@quavrelle/model";
import type { XmlElement } from "../xml/index.ts";
import { beatPlaces } from "./score/beat-places.ts";
import { partAt, type Row, type ScoreDraft } from "./score/draft.ts";
import { withPropertyFlag } from "./score/fields.ts";
import { withTie } from "./writers/ties.ts";

/** A note in the file, by its way down from the master bar. */
interface Place {
  readonly barIndex: number;
  readonly path: readonly number[];
  readonly note: NoteModel;
}

/**
 * Ties and hammer-ons stand at both of their notes. This writes what the notes say of each other, on the staff at
 * the index among the bars of each master bar, and only where something changed between the two.
 */
export function writeLinks(
  draft: ScoreDraft,
  staffIndex: number,
  track: TrackModel,
  changedBars: ReadonlySet<number>,
): void {
  const lastChange: number[] = [];
  for (const barIndex of track.bars.keys()) {
    lastChange.push(changedBars.has(barIndex) ? barIndex : (lastChange[barIndex - 1] ?? -1));
  }
  const end = track.bars.length - 1;
  const voiceCount = Math.max(...track.bars.map(({ voices }) => voices.length));
  for (let voiceIndex = 0; voiceIndex < voiceCount; voiceIndex += 1) {
    const latest = new Map<string, Place>();
    for (const place of placesOf(draft.masterBars, staffIndex, track, voiceIndex)) {
      const key = isPercussionNote(place.note) ? String(place.path.at(-1)) : noteIdentityKey(place.note);
      const previous = latest.get(key);
      latest.set(key, place);
      if (previous && lastChange[place.barIndex]! >= previous.barIndex) link(draft, previous, place);
    }
    for (const last of latest.values()) {
      if (lastChange[end]! >= last.barIndex) link(draft, last, null);
    }
  }
}

function* placesOf(
  masterBars: readonly Row[],
  staffIndex: number,
  track: TrackModel,
  voiceIndex: number,
): Generator<Place> {
  for (const [barIndex, bar] of track.bars.entries()) {
    const beats = bar.voices[voiceIndex]?.beats ?? [];
    const voice = beats.length > 0 ? partAt(masterBars[barIndex]!, [staffIndex, voiceIndex]) : null;
    const places = beatPlaces(voice);
    for (const [index, { notes }] of beats.entries()) {
      for (const [noteIndex, note] of notes.entries()) {
        const main = places[index]?.main;
        if (main === undefined || !voice!.parts[main]?.parts[noteIndex]) continue;
        yield { barIndex, note, path: [staffIndex, voiceIndex, main, noteIndex] };
      }
    }
  }
}

/** Either note may have led to another one before, or come from it. */
function link(draft: ScoreDraft, from: Place, to: Place | null): void {
  const change = ({ barIndex, path }: Place, update: (note: XmlElement) => XmlElement): void => {
    const masterBar = draft.masterBars[barIndex]!;
    if (!draft.isShared(partAt(masterBar, [path[0]!]))) draft.change(masterBar, path, update);
  };
  const isTied = to?.note.tiedToPrevious === true;
  const isHammered = from.note.hammerPullToNext === true;
  change(from, (note) => withPropertyFlag(withTie(note, { origin: isTied }), "HopoOrigin", isHammered));
  if (!to) return;
  change(to, (note) => {
    const tied = withTie(note, { destination: isTied });
    return isHammered ? withPropertyFlag(tied, "HopoDestination", true) : tied;
  });
}
