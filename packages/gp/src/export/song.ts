/*
 * Merges a changed song into the score document it was read from, by comparing it with the song as
 * it was read. A draft holds the rows; instruments and bars are matched with their old places
 * first, then the score, tempo, tracks, transpositions and finally the music are written into the
 * draft. Later steps read what earlier ones left in the track and master bar elements, so their
 * order matters. Automations that depend on the playing order are moved last, on the finished
 * root.
 */
import {
  type BarModel,
  isSameList,
  isSameValue,
  pitchClass,
  playingOrder,
  resolveTrackKeys,
  type SongModel,
  type TrackModel,
  transposeKey,
  WarningCollector,
} from "@quavrelle/model";
import type { GpifDocument } from "../gpif/document.ts";
import { type ResolvedStaff, resolveStructure } from "../gpif/structure.ts";
import { childrenByName, childText, parseIntSafe, propertiesOf } from "../gpif/values.ts";
import { keyOf } from "../import/keys.ts";
import { readStaffSettings, readTransposition } from "../import/tracks.ts";
import { spelledPitchOf } from "../tables/pitches.ts";
import { hasChildElement, listedElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { type BarContext, BarWriter } from "./bar-writer.ts";
import { type BarPlaces, NEW_BAR, placeBars } from "./bars.ts";
import { ScoreDraft } from "./draft.ts";
import { propertyOf, withFlag, writeFields } from "./fields.ts";
import { type Instrument, placeInstruments, withStaves } from "./instruments.ts";
import { writeTranspositions } from "./keys.ts";
import { writeLinks } from "./links.ts";
import {
  presentEvents,
  withEvents,
  withSounds,
  withSustainPedals,
  withTempo,
} from "./writers/automations.ts";
import { ChordLibrary } from "./writers/chords.ts";
import { withMovedAutomations } from "./writers/moved-automations.ts";
import { SCORE_WRITERS } from "./writers/song.ts";
import {
  hasLyricsText,
  kitLengthOf,
  STAFF_WRITERS,
  TRACK_WRITERS,
  withKit,
  withLyricsText,
} from "./writers/tracks.ts";

/**
 * Writes a song into the score that was read as `before`. Every track, bar, beat and note goes where it was: only
 * what differs is changed there, and what the song doesn't know stays.
 */
export function writeSong(document: GpifDocument, song: SongModel, before: SongModel): WrittenSong {
  const draft = new ScoreDraft(document);
  const instruments = placeInstruments(
    draft,
    resolveStructure(document, new WarningCollector()),
    song,
    before,
  );
  const bars = placeBars(draft, instruments, song, before);

  draft.score = writeFields(SCORE_WRITERS, draft.score, song, before, undefined);
  // Moved bars force a rewrite even when the tempos are equal, because the automations name their
  // bars by index.
  if (bars.hasMoved || !isSameValue(temposOf(song), temposOf(before))) {
    draft.masterTrack.element = withTempo(draft.masterTrack.element, song, bars.placeOf);
  }
  const startsWithPickup = song.masterBars[0]?.isAnacrusis === true;
  draft.masterTrack.element = withFlag(draft.masterTrack.element, "Anacrusis", startsWithPickup);
  // Track fields and transpositions go before the music: writeMusic reads tuning, capo, kit,
  // transposition and concert key back from these elements, not from the song.
  for (const instrument of instruments) writeTrack(instrument, bars);
  writeTranspositions(draft, instruments, song);

  // Texts that stand with the tracks are sung only as long as no beat has lyrics of its own.
  const beatsSing = [...document.beats.values()].some((beat) => hasChildElement(beat, "Lyrics"));
  // Decided from the document as it was read, so writing notes can't change the answer halfway.
  // Lyrics then go either to the tracks or to the beats, never to both.
  const tracksSing = !beatsSing && [...document.tracks.values()].some(hasLyricsText);
  for (const instrument of instruments) {
    writeMusic(draft, instrument, { song, places: bars, canHaveLyrics: !tracksSing });
    const { before: old, staves, track } = instrument;
    if (tracksSing) track.element = withLyricsText(track.element, staves[0]!, old[0]);
  }

  const [played, playedBefore] = [playedIn(song), playedIn(before)];
  const root = draft.finish();
  // Changed repeats alter the playing order without moving a bar, so both are checked.
  const hasNewOrder = bars.hasMoved || !isSameList(played, playedBefore);
  return { root: hasNewOrder ? withMovedAutomations(root, { ...bars, played }) : root, instruments };
}

/** The written bar of every bar that is played; each once in a song that never ends. */
function playedIn({ masterBars }: SongModel): readonly number[] {
  // Indexes into masterBars, repeated as often as they sound: two bars played twice give 0, 1, 0,
  // 1. An endless song falls back to 0, 1, 2 and so on, which keeps the list finite.
  const { bars, isEndless } = playingOrder(masterBars);
  return isEndless ? [...masterBars.keys()] : bars;
}

interface WrittenSong {
  readonly root: XmlElement;
  readonly instruments: readonly Instrument[];
}

/**
 * Gathers all that withTempo writes, for comparison only. A field that withTempo starts to use has
 * to be added here, or a change of it alone goes unnoticed.
 */
const temposOf = ({ masterBars, tempoBpm, tempoLabel }: SongModel) => [
  tempoBpm,
  tempoLabel,
  masterBars.map(({ tempoChanges }) => tempoChanges),
];

/** Writes what the file says of a track beside its music. Automations move with their bars. */
function writeTrack(
  { before, staves, track }: Instrument,
  { hasMoved, placeOf }: Pick<BarPlaces, "hasMoved" | "placeOf">,
): void {
  // The first staff speaks for the whole track; the others only supply their staff fields below.
  const [head] = staves as [TrackModel];
  const [old] = before;
  let element = writeFields(TRACK_WRITERS, track.element, head, old ?? {}, undefined);
  // Staves that the file has beyond those of the song are returned unchanged.
  element = withStaves(element, (staff, index) => {
    const model = staves[index];
    return model ? writeFields(STAFF_WRITERS, staff, model, before[index] ?? {}, undefined) : staff;
  });
  if (head.isPercussion && !isSameValue(head.percussionArticulations, old?.percussionArticulations)) {
    element = withKit(element, head);
  }
  // A new track has no old sounds to compare with, so its sounds are always written.
  if (hasMoved || !isSameValue(soundsOf(head), old && soundsOf(old))) {
    element = withSounds(element, head, placeOf);
  }
  // Pedal marks have to be at their new bars before withSustainPedals compares them with the song,
  // since that call takes bar indexes as they stand. Marks in bars that are gone are dropped here.
  if (hasMoved) {
    element = withEvents(element, "SustainPedal", presentEvents(element, "SustainPedal", placeOf), placeOf);
  }
  track.element = withSustainPedals(element, head);
}

const soundsOf = ({ bars, midiBank, midiProgram }: TrackModel) => [
  midiProgram,
  midiBank,
  bars.map(({ soundChanges }) => soundChanges),
];

interface MusicContext extends Pick<BarContext, "canHaveLyrics"> {
  readonly song: SongModel;
  readonly places: Pick<BarPlaces, "hasMoved" | "sources">;
}

/** Writes the bars of an instrument that differ from what they were, and the chords that its beats name. */
function writeMusic(draft: ScoreDraft, instrument: Instrument, context: MusicContext): void {
  const { canHaveLyrics, places, song } = context;
  const { before, firstIndex, resolved, staves, track } = instrument;
  const chords = new ChordLibrary(track.element);
  // Removed bars may have held the last use of a chord, so a move alone is enough to tidy the
  // chords.
  let hasChanged = places.hasMoved;
  staves.forEach((staff, index) => {
    const old = before[index];
    // Read from the written track because writeTranspositions may have kept the old transposition
    // instead of the song's.
    const transposition = staff.isPercussion ? 0 : readTransposition(childrenByName(track.element));
    const oldTransposition = old?.displayTransposition ?? 0;
    // Keeps the detuning that the file had while the transposition changes. With notes written 10
    // above their sound and a transposition going from -12 to 0, this gives 10 - 12 - 0 = -2.
    // Without a readable note the old offset counts as 12, and the result is 0.
    const writtenOffset =
      (writtenOffsetIn(resolved[index]) ?? -oldTransposition) + oldTransposition - transposition;
    const staffContext = { ...staffContextOf(track.element, index, staff), writtenOffset };
    const isWrittenElsewhere = transposition !== oldTransposition;
    // Written pitches and string places depend on these settings, so a change of them rewrites
    // every bar of the staff, even those whose content is equal.
    const rewritesNotes =
      old !== undefined && (isWrittenElsewhere || !isSameValue(stringsOf(staff), stringsOf(old)));
    const keys = resolveTrackKeys(song.masterBars, staff);
    // What remains of the offset once the transposition is taken out: -2 in the example above, so
    // the key is moved by 2 the other way.
    const detuning = writtenOffset + transposition;
    const changedBars = new Map<number, BarModel>();
    staff.bars.forEach((bar, barIndex) => {
      // An inserted bar has no source; index -1 finds nothing, and the bar is compared with
      // NEW_BAR.
      const oldBar = old?.bars[places.sources[barIndex] ?? -1] ?? NEW_BAR;
      if (isSameValue(bar, oldBar) && !rewritesNotes) return;
      changedBars.set(barIndex, oldBar);
      const masterBar = draft.masterBars[barIndex]!;
      const writer = new BarWriter(draft, masterBar, {
        ...staffContext,
        canHaveLyrics,
        chords,
        key: transposeKey(keys[barIndex]!.accidentals, pitchClass(-detuning)),
        concertKey: keyOf(masterBar.element).accidentals,
        rewritesNotes,
      });
      // Parts of a master bar are counted over the staves of all instruments, hence the sum.
      writer.write(firstIndex + index, bar, oldBar);
    });
    if (changedBars.size === 0) return;
    hasChanged = true;
    // Links wait until all changed bars of the staff are written, as they can reach from one bar
    // into another.
    writeLinks(draft, firstIndex + index, staffContext, changedBars);
  });
  if (hasChanged) track.element = chords.finish(track.element, unusedChords(draft, instrument));
}

/** What every note of a staff is written by. */
const stringsOf = ({ autoLetRing, capo, tuning }: TrackModel) => [tuning, capo, autoLetRing];

function staffContextOf(track: XmlElement, index: number, staff: TrackModel) {
  // Older files have no Staves list; null then stands for the missing staff element.
  const { capo, tuning } = readStaffSettings(track, listedElements(track, "Staves")[index] ?? null);
  return {
    track: staff,
    tuning,
    capo,
    kitLength: kitLengthOf(track),
    ringsByNote: staff.autoLetRing === true && !hasChildElement(track, "LetRingThroughout"),
  };
}

/** How far the file writes the staff's notes from their sound: detuned instruments may go on as if in tune. */
function writtenOffsetIn(staff: ResolvedStaff | undefined): number | undefined {
  // The first note with both pitches decides for the whole staff: written 72 and sounding 60 give
  // 12. NaN marks a missing number, since 0 is a valid pitch.
  for (const { voices } of staff?.bars ?? []) {
    for (const { beats } of voices) {
      for (const note of beats.flatMap(({ notes }) => notes)) {
        const written = spelledPitchOf(propertyOf(note, "TransposedPitch"));
        const midi = parseIntSafe(propertiesOf(note).childText("Midi", "Number"), Number.NaN);
        if (written && !Number.isNaN(midi)) return written.midi - midi;
      }
    }
  }
  return undefined;
}

/** The chords that beats of the instrument named, and none does any more. */
function unusedChords(draft: ScoreDraft, { firstIndex, resolved, staves }: Instrument): ReadonlySet<string> {
  // Starts from the names used in the file as read and strikes out those still used in the draft.
  // Chords that no beat ever named are therefore not in the result and stay in the library.
  const chords = new Set(
    resolved.flatMap(({ bars }) =>
      bars.flatMap(({ voices }) =>
        voices.flatMap(({ beats }) => beats.flatMap(({ element }) => childText(element, "Chord") ?? [])),
      ),
    ),
  );
  for (const { parts } of draft.masterBars) {
    const voices = parts.slice(firstIndex, firstIndex + staves.length).flatMap((bar) => bar?.parts ?? []);
    for (const beat of voices.flatMap((voice) => voice?.parts ?? [])) {
      chords.delete(childText(beat!.element, "Chord") ?? "");
    }
  }
  return chords;
}
