import {
  type GraceNoteModel,
  graceStepsOf,
  isPercussionNote,
  type NoteModel,
  noteIdentityKey,
  type TrackModel,
} from "@quavrelle/model";
import type { XmlElement } from "../xml/index.ts";
import { HeldStrings, type Place } from "./held-strings.ts";
import { noteKey } from "./identity.ts";
import { beatPlaces } from "./score/beat-places.ts";
import { partAt, type Row, type ScoreDraft } from "./score/draft.ts";
import { withPropertyFlag } from "./score/fields.ts";
import type { StaffContext } from "./writers/notes.ts";
import { withTie } from "./writers/ties.ts";

/**
 * Ties and hammer-ons stand at both of their notes. This writes what the notes say of each other, on the staff at
 * the index among the bars of each master bar, and only where something changed between the two.
 */
export function writeLinks(
  draft: ScoreDraft,
  staffIndex: number,
  { track, ...tuning }: Pick<StaffContext, "track" | "tuning" | "capo">,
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
    const strings = new HeldStrings(draft, tuning);
    for (const places of chordsOf(draft.masterBars, staffIndex, track, voiceIndex)) {
      const linked = places.map((place) => {
        const { note } = place;
        const key = keyOf(place);
        const previous = latest.get(key);
        // A grace note that sounds something else comes between two tied notes.
        const isParted = previous?.isGrace && isTied(note) && noteKey(previous.note) !== noteKey(note);
        return { place, previous, held: isParted ? latestMain.get(key) : previous };
      });
      for (const { place, previous, held } of linked) {
        const isChanged = (from: Place): boolean =>
          Math.max(lastChange[place.barIndex]!, strings.lastMove) >= from.barIndex;
        const needsString = held !== undefined && isTied(place.note) && isChanged(held);
        const canTie = !needsString || strings.hold(place, held, places);
        // The file would tie it to another note that it finds on the string.
        if (!held && isTied(place.note))
          change(draft, place, (note) => withTie(note, { destination: false }));
        for (const from of new Set([previous, held])) {
          if (from && isChanged(from)) link(draft, from, place, canTie && from === held);
        }
      }
      for (const place of places) {
        latest.set(keyOf(place), place);
        if (!place.isGrace) latestMain.set(keyOf(place), place);
      }
      strings.play(places);
    }
    for (const last of latest.values()) {
      if (lastChange[end]! >= last.barIndex) link(draft, last, null, false);
    }
  }
}

const keyOf = ({ note, path }: Place): string =>
  isPercussionNote(note) ? String(path.at(-1)) : noteIdentityKey(note);

const isTied = (note: NoteModel | GraceNoteModel): boolean =>
  "tiedToPrevious" in note && note.tiedToPrevious === true;

/** The notes that are struck together, one chord after the other. */
function* chordsOf(
  masterBars: readonly Row[],
  staffIndex: number,
  track: TrackModel,
  voiceIndex: number,
): Generator<readonly Place[]> {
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
        const rows = (at !== undefined && voice!.parts[at]?.parts) || [];
        yield step.flatMap((note: NoteModel | GraceNoteModel, noteIndex): readonly Place[] =>
          rows[noteIndex]
            ? [{ barIndex, note, path: [staffIndex, voiceIndex, at!, noteIndex], isGrace: at !== main }]
            : [],
        );
      }
    }
  }
}

/** Changes a note, unless it stands in a bar that is also played elsewhere. */
function change(
  draft: ScoreDraft,
  { barIndex, path }: Place,
  update: (note: XmlElement) => XmlElement,
): void {
  const masterBar = draft.masterBars[barIndex]!;
  if (!draft.isShared(partAt(masterBar, [path[0]!]))) draft.change(masterBar, path, update);
}

/** Either note may have led to another one before, or come from it. */
function link(draft: ScoreDraft, from: Place, to: Place | null, isHeld: boolean): void {
  const isTie = isHeld && to !== null && isTied(to.note);
  const isHammered = from.note.hammerPullToNext === true;
  change(draft, from, (note) => withPropertyFlag(withTie(note, { origin: isTie }), "HopoOrigin", isHammered));
  if (!to) return;
  change(draft, to, (note) => {
    const tied = withTie(note, { destination: isTie });
    return isHammered ? withPropertyFlag(tied, "HopoDestination", true) : tied;
  });
}
