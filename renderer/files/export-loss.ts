/*
 * Tells what a song lost on its way through an export, by comparing the song before with the one
 * read back. The comparison goes down from song to tracks, bars, voices, beats and notes, pairs
 * entries by index at each level, and passes along an address that grows more exact on the way.
 * Plain fields count as changed when they differ in either direction. Techniques are first turned
 * into words, and only words that were there before and are missing after count. All findings end
 * up in the collector of one `LossReport`.
 */
import { plainSpoken } from "@quavrelle/gp";
import {
  type BeatAddress,
  type BeatModel,
  type ConversionWarning,
  isSameValue,
  type NoteModel,
  type SongModel,
  type TrackModel,
  WarningCollector,
} from "@quavrelle/model";

/*
 * What a note or beat has beyond its place in the music, as words: the kind of technique and, where it can
 * change, its value behind a colon.
 */

type Tokens = readonly string[];

/** The word where there is a value, with the value behind it when it is a text or number. */
function token(kind: string, value: unknown): Tokens {
  // Zero is a value like others: 0 dots gives `dots:0`, while `true` gives the bare kind, such as
  // `dead`.
  if (value === undefined || value === false || value === "") return [];
  return [typeof value === "string" || typeof value === "number" ? `${kind}:${value}` : kind];
}

/**
 * Automatic let ring of the track counts as let ring of the note, so it makes no difference
 * whether a song says it on the track or on each note. The two hands of a fingering share the kind
 * `fingering`, since `lostKinds` cuts at the first colon.
 */
export const noteTokens = (note: NoteModel, isAutoLetRing: boolean): Tokens => [
  ...token("tie", note.tiedToPrevious),
  ...token("hammer", note.hammerPullToNext),
  ...token("slide", note.slide),
  ...token("bend", note.bend?.type),
  ...token("vibrato", note.vibrato),
  ...token("dead", note.isDead),
  ...token("ghost", note.isGhost),
  ...token("palmMute", note.isPalmMute),
  ...token("letRing", note.isLetRing || isAutoLetRing),
  ...token("accent", note.accent),
  ...token("staccato", note.isStaccato),
  ...token("tapping", note.isTapping),
  ...token("harmonic", note.harmonic?.type),
  ...token("trill", note.trill),
  ...token("fingering:left", note.fingering?.left),
  ...token("fingering:right", note.fingering?.right),
];

/**
 * Text and lyrics count only as being there, so other words in them are no loss here. A chord that
 * had a diagram and comes back with its name alone turns from `chord:diagram` into `chord:name`,
 * and so counts as lost.
 */
export const beatTokens = (beat: BeatModel): Tokens => [
  ...token("tuplet", beat.tuplet && `${beat.tuplet.numerator}:${beat.tuplet.denominator}`),
  ...token("dots", beat.dots),
  ...token("dynamics", beat.dynamics),
  ...token("text", Boolean(beat.text)),
  ...token("chord", beat.chord && (beat.chord.strings?.length ? "diagram" : "name")),
  ...token("lyrics", Boolean(beat.lyrics?.length)),
  ...token("strum", beat.strum?.direction),
  ...token("pickStroke", beat.pickStroke),
  ...token("tremolo", beat.tremoloPicking && true),
  ...token("grace", beat.grace),
  ...token("whammy", beat.whammy?.type),
  ...token("ottava", beat.ottava),
];

/** The kinds of those that are missing or changed, each once. */
export const lostKinds = (before: Tokens, after: Tokens): readonly string[] => [
  ...new Set(before.filter((word) => !after.includes(word)).map((word) => word.split(":")[0]!)),
];

/**
 * A change to one or more of these gives a single `metadata-changed` for the song. Bars, tracks,
 * system breaks and pedalboards are compared on their own in `compareSong`.
 */
const SONG_FIELDS = [
  "title",
  "subtitle",
  "artist",
  "album",
  "words",
  "music",
  "copyright",
  "notices",
  "instructions",
  "tab",
  "tempoBpm",
  "tempoLabel",
  "systemsLayout",
  "defaultSystemsLayout",
] as const satisfies readonly (keyof SongModel)[];

/** With the values that tracks leave out. */
const TRACK_FIELDS = {
  name: undefined,
  midiProgram: undefined,
  capo: 0,
  transposition: 0,
  displayTransposition: 0,
  color: undefined,
  tuning: undefined,
  isPercussion: false,
  staffOfPrevious: false,
  percussionArticulations: undefined,
  showTablature: true,
  showStandardNotation: true,
  showSlash: false,
  showNumbered: false,
  standardNotationLineCount: 5,
  systemsLayout: undefined,
  defaultSystemsLayout: 3,
} as const satisfies Partial<Record<keyof TrackModel, unknown>>;

/**
 * Voices are left out, because `#compareTrack` walks through them itself to say which beat is
 * concerned.
 */
const BAR_FIELDS = ["clef", "clefOttava", "simileMark", "barNumberDisplay", "sustainPedals"] as const;

/** Where a note stands, in the form of its track's kind. */
const PLACE_FIELDS = [
  "string",
  "fret",
  "octave",
  "tone",
  "articulation",
] as const satisfies readonly (keyof NoteModel)[];

const differs = <Model>(before: Model, after: Model, fields: readonly (keyof Model)[]): boolean =>
  fields.some((field) => !isSameValue(before[field], after[field]));

/** Each pair of entries that both lists have, with its index. */
const pairs = <Entry>(before: readonly Entry[], after: readonly Entry[]): readonly [Entry, Entry, number][] =>
  before.slice(0, after.length).map((entry, index) => [entry, after[index]!, index]);

/** What a song has lost once it was exported and read back: one warning for each kind of loss. */
export function diffExportLoss(before: SongModel, after: SongModel): readonly ConversionWarning[] {
  // Both songs pass through `plainSpoken` first, so a difference that it evens out gives no
  // warning.
  const report = new LossReport();
  report.compareSong(plainSpoken(before), plainSpoken(after));
  return report.warnings.toWarnings();
}

/**
 * Serves one comparison: the warnings stay in it, so a second song needs a new report.
 */
class LossReport {
  readonly warnings = new WarningCollector();

  #add(code: string, location?: BeatAddress): void {
    this.warnings.add("exportLoss", `export-${code}`, undefined, location);
  }

  compareSong(before: SongModel, after: SongModel): void {
    // Breaks that only the song read back has are no loss, so nothing is said unless there were
    // some before.
    if (before.systemBreaks?.length && differs(before, after, ["systemBreaks"]))
      this.#add("lost-systemBreaks");
    // Goes by the sounds of the song before. A board that is missing afterwards reads as undefined
    // and so differs; one that was added is never looked at.
    const boards = Object.entries(before.pedalboards ?? {});
    const boardsAfter: Readonly<Record<string, unknown>> = after.pedalboards ?? {};
    if (boards.some(([sound, board]) => !isSameValue(board, boardsAfter[sound])))
      this.#add("lost-pedalboard");
    if (differs(before, after, SONG_FIELDS)) this.#add("metadata-changed");

    for (const [bar, barAfter, barIndex] of pairs(before.masterBars, after.masterBars)) {
      if (!isSameValue(bar, barAfter)) {
        // A master bar belongs to no single track, so its address names the first one.
        this.#add("masterbar-changed", { trackIndex: 0, barIndex, voiceIndex: 0, beatIndex: 0 });
      }
    }
    // Pairs end with the shorter list, so lengths are compared separately. With 8 bars before and
    // 7 after, 7 pairs are compared, and only this check notices the eighth.
    if (before.masterBars.length !== after.masterBars.length) this.#add("structure-changed");
    if (before.tracks.length !== after.tracks.length) this.#add("track-dropped");
    for (const [track, trackAfter, trackIndex] of pairs(before.tracks, after.tracks)) {
      this.#compareTrack(track, trackAfter, trackIndex);
    }
  }

  #compareTrack(before: TrackModel, after: TrackModel, trackIndex: number): void {
    const location = { trackIndex, barIndex: 0, voiceIndex: 0, beatIndex: 0 };
    // The defaults come first, so what the track says wins. A track without `capo` thereby equals
    // one with `capo: 0`.
    const filled = (track: TrackModel) => ({ ...TRACK_FIELDS, ...track });
    const fields = Object.keys(TRACK_FIELDS) as (keyof typeof TRACK_FIELDS)[];
    if (differs(filled(before), filled(after), fields)) this.#add("track-changed", location);
    const [firstBreak] = before.systemBreaks ?? [];
    if (firstBreak !== undefined && differs(before, after, ["systemBreaks"])) {
      // Points at the first bar in the list of breaks. The check above asks for undefined, not for
      // a falsy value, because bar 0 is a valid index.
      this.#add("lost-systemBreaks", { ...location, barIndex: firstBreak });
    }
    if (before.pedalboard && differs(before, after, ["pedalboard"])) this.#add("lost-pedalboard", location);

    // Read from each side separately: the file may keep the let ring of the notes and yet drop the
    // track's setting, or the other way round.
    const ringing = [before, after].map(({ autoLetRing }) => autoLetRing === true) as [boolean, boolean];
    for (const [bar, barAfter, barIndex] of pairs(before.bars, after.bars)) {
      const place = { ...location, barIndex };
      if (differs(bar, barAfter, BAR_FIELDS)) this.#add("bar-changed", place);
      if (bar.voices.length !== barAfter.voices.length) this.#add("structure-changed", place);
      for (const [voice, voiceAfter, voiceIndex] of pairs(bar.voices, barAfter.voices)) {
        const inVoice = { ...place, voiceIndex };
        if (voice.beats.length !== voiceAfter.beats.length) this.#add("structure-changed", inVoice);
        for (const [beat, beatAfter, beatIndex] of pairs(voice.beats, voiceAfter.beats)) {
          this.#compareBeat(beat, beatAfter, ringing, { ...inVoice, beatIndex });
        }
      }
    }
  }

  #compareBeat(
    before: BeatModel,
    after: BeatModel,
    [isRinging, isRingingAfter]: readonly [boolean, boolean],
    location: BeatAddress,
  ): void {
    this.#addLost(beatTokens(before), beatTokens(after), location);
    if (before.notes.length !== after.notes.length) this.#add("structure-changed", location);
    // Notes are matched by their position in the beat, so the same notes in another order count as
    // changed.
    for (const [note, noteAfter] of pairs(before.notes, after.notes)) {
      if (differs(note, noteAfter, PLACE_FIELDS)) this.#add("note-changed", location);
      // A note has no address of its own: what it lost is reported at its beat.
      this.#addLost(noteTokens(note, isRinging), noteTokens(noteAfter, isRingingAfter), location);
    }
  }

  #addLost(before: readonly string[], after: readonly string[], location: BeatAddress): void {
    // With 2 dots before and 1 after, `dots:2` is missing, `lostKinds` gives `dots`, and the code
    // becomes `export-lost-dots`. Words that were gained give nothing.
    for (const kind of lostKinds(before, after)) this.#add(`lost-${kind}`, location);
  }
}
