import {
  type GraceNoteModel,
  graceStepsOf,
  isPercussionNote,
  type NoteModel,
  noteIdentityKey,
  type TrackModel,
} from "@quavrelle/model";
import type { XmlElement } from "../xml/index.ts";
import { noteKey } from "./identity.ts";
import { beatPlaces } from "./score/beat-places.ts";
import { partAt, type Row, type ScoreDraft } from "./score/draft.ts";
import { withPropertyFlag } from "./score/fields.ts";
import { withTie } from "./writers/ties.ts";

/** A note in the file, by its way down from the master bar. */
interface Place {
  readonly barIndex: number;
  readonly path: readonly number[];
  readonly note: NoteModel | GraceNoteModel;
  readonly isGrace: boolean;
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
    const latestMain = new Map<string, Place>();
    for (const place of placesOf(draft.masterBars, staffIndex, track, voiceIndex)) {
      const { barIndex, isGrace, note } = place;
      const key = isPercussionNote(note) ? String(place.path.at(-1)) : noteIdentityKey(note);
      const previous = latest.get(key);
      // A grace note that sounds something else comes between two tied notes.
      const isParted = previous?.isGrace && isTied(note) && noteKey(previous.note) !== noteKey(note);
      const held = isParted ? latestMain.get(key) : previous;
      for (const from of new Set([previous, held])) {
        if (from && lastChange[barIndex]! >= from.barIndex) link(draft, from, place, from === held);
      }
      latest.set(key, place);
      if (!isGrace) latestMain.set(key, place);
    }
    for (const last of latest.values()) {
      if (lastChange[end]! >= last.barIndex) link(draft, last, null, false);
    }
  }
}

const isTied = (note: NoteModel | GraceNoteModel): boolean =>
  "tiedToPrevious" in note && note.tiedToPrevious === true;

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
    for (const [index, { grace, notes }] of beats.entries()) {
      const { graces, main } = places[index] ?? {};
      const steps = [
        ...graceStepsOf(grace).map((step, at) => [graces?.[at], step] as const),
        [main, notes] as const,
      ];
      for (const [at, step] of steps) {
        for (const [noteIndex, note] of step.entries()) {
          if (at === undefined || !voice!.parts[at]?.parts[noteIndex]) continue;
          yield { barIndex, note, path: [staffIndex, voiceIndex, at, noteIndex], isGrace: at !== main };
        }
      }
    }
  }
}

/** Either note may have led to another one before, or come from it. */
function link(draft: ScoreDraft, from: Place, to: Place | null, isHeld: boolean): void {
  const change = ({ barIndex, path }: Place, update: (note: XmlElement) => XmlElement): void => {
    const masterBar = draft.masterBars[barIndex]!;
    if (!draft.isShared(partAt(masterBar, [path[0]!]))) draft.change(masterBar, path, update);
  };
  const isTie = isHeld && to !== null && isTied(to.note);
  const isHammered = from.note.hammerPullToNext === true;
  change(from, (note) => withPropertyFlag(withTie(note, { origin: isTie }), "HopoOrigin", isHammered));
  if (!to) return;
  change(to, (note) => {
    const tied = withTie(note, { destination: isTie });
    return isHammered ? withPropertyFlag(tied, "HopoDestination", true) : tied;
  });
}
