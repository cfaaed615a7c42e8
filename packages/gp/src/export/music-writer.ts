/*
 * Rewrites the bars of an instrument that differ from the ones they came from, then brings links
 * and chords up to date. Staff by staff, changed bars go through a `BarWriter` into the draft, and
 * `writeLinks` then gets the set of bars that were touched. All staves share one `ChordLibrary`,
 * which is finished last, because only the fully written draft shows which chords are still named.
 * If no bar was rewritten or moved, the track element stays as it is.
 */
import { isSameValue, type SongModel, type TrackModel } from "@quavrelle/model";
import { childText, parseIntSafe, propertiesOf, type ResolvedStaff } from "../gpif/index.ts";
import { readStaffSettings } from "../import/staff-settings.ts";
import { hasChildElement, listedElements, type XmlElement } from "../xml/index.ts";
import { type BarContext, BarWriter } from "./bar-writer.ts";
import { type BarPlaces, NEW_BAR } from "./bars.ts";
import type { Instrument } from "./instruments.ts";
import { writeLinks } from "./links.ts";
import type { ScoreDraft } from "./score/draft.ts";
import { trackKeys } from "./track-keys.ts";
import { ChordLibrary } from "./writers/chords.ts";
import { kitLengthOf } from "./writers/kit.ts";
import { pitchOf } from "./writers/pitch.ts";

interface MusicContext extends Pick<BarContext, "canHaveLyrics"> {
  readonly song: SongModel;
  /**
   * `sources` gives for each bar of the song the index of the old bar that it is compared with.
   */
  readonly places: Pick<BarPlaces, "hasMoved" | "sources">;
}

/** Writes the bars of an instrument that differ from what they were, and the chords that its beats name. */
export function writeMusic(draft: ScoreDraft, instrument: Instrument, context: MusicContext): void {
  const { canHaveLyrics, places, song } = context;
  const { before, firstIndex, resolved, staves, track } = instrument;
  const chords = new ChordLibrary(track.element);
  // Starts as true when bars have moved, so that the chords are finished even if each bar equals
  // its source.
  let hasChanged = places.hasMoved;
  staves.forEach((staff, index) => {
    const old = before[index];
    const staffContext = staffContextOf(track.element, index, staff, resolved[index]);
    // Tuning, capo and ringing bear on every note, so a change in one of them rewrites all bars of
    // the staff, equal ones included.
    const rewritesNotes = old !== undefined && !isSameValue(stringsOf(staff), stringsOf(old));
    const keys = trackKeys(song, staff);
    const changedBars = new Set<number>();
    staff.bars.forEach((bar, barIndex) => {
      // No array has an entry at -1, so a bar without a source ends up at `NEW_BAR`, as do all
      // bars of a staff that had no predecessor.
      const oldBar = old?.bars[places.sources[barIndex] ?? -1] ?? NEW_BAR;
      if (isSameValue(bar, oldBar) && !rewritesNotes) return;
      changedBars.add(barIndex);
      const key = keys[barIndex]!.accidentals;
      const writer = new BarWriter(draft, draft.masterBars[barIndex]!, {
        ...staffContext,
        canHaveLyrics,
        chords,
        key,
        rewritesNotes,
      });
      writer.write(firstIndex + index, bar, oldBar);
    });
    if (changedBars.size === 0) return;
    hasChanged = true;
    writeLinks(draft, firstIndex + index, staffContext, changedBars);
  });
  if (hasChanged) track.element = chords.finish(track.element, unusedChords(draft, instrument));
}

/** What every note of a staff is written by. */
const stringsOf = ({ autoLetRing, capo, tuning }: TrackModel) => [tuning, capo, autoLetRing];

function staffContextOf(
  track: XmlElement,
  index: number,
  staff: TrackModel,
  resolved: ResolvedStaff | undefined,
) {
  const { capo, tuning } = readStaffSettings(track, listedElements(track, "Staves")[index] ?? null);
  // The written offset found in the file's own notes goes first; without one, a display
  // transposition of 12 gives -12. `ringsByNote` holds when the staff rings of itself but the
  // track element has no `LetRingThroughout` to say so.
  return {
    track: staff,
    tuning,
    capo,
    kitLength: kitLengthOf(track),
    writtenOffset: writtenOffset(resolved) ?? -(staff.displayTransposition ?? 0),
    ringsByNote: staff.autoLetRing === true && !hasChildElement(track, "LetRingThroughout"),
  };
}

/** How far the file writes the staff's notes from their sound: detuned instruments may go on as if in tune. */
function writtenOffset(staff: ResolvedStaff | undefined): number | undefined {
  // The first note that has both a written pitch and a readable MIDI number decides for the whole
  // staff: written as 52 and sounding as 40, it gives 12. A missing number is read as NaN, since 0
  // would pass for a pitch.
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

/** The chords that beats of the instrument named, and none does any more. */
function unusedChords(draft: ScoreDraft, { firstIndex, resolved, staves }: Instrument): ReadonlySet<string> {
  // Collects only names that beats had in the resolved staves, so a chord that no beat ever named
  // can't be reported as unused.
  const chords = new Set(
    resolved.flatMap(({ bars }) =>
      bars.flatMap(({ voices }) =>
        voices.flatMap(({ beats }) => beats.flatMap(({ element }) => childText(element, "Chord") ?? [])),
      ),
    ),
  );
  for (const { parts } of draft.masterBars) {
    // A master bar's parts are the bars of all staves side by side: with `firstIndex` 2 and two
    // staves, the instrument's own are parts 2 and 3.
    const voices = parts.slice(firstIndex, firstIndex + staves.length).flatMap((bar) => bar?.parts ?? []);
    for (const beat of voices.flatMap((voice) => voice?.parts ?? [])) {
      chords.delete(childText(beat!.element, "Chord") ?? "");
    }
  }
  return chords;
}
