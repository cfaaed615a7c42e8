/*
 * Turns a compact text into a song, with a line for each track and "|" between bars. For each
 * line, song picks the instrument and hands the bars to barOf, which separates bar marks from
 * beats and splits the beats into voices; voiceOf follows the tuplets and beatOf reads a single
 * beat. Each voice has a Reading that lasts for the whole line and is changed by each beat, so
 * beats must be read from left to right. Master bars are shared: each line adds its fields to
 * those at the same index.
 */
import { createPresetTracks, TRACK_PRESETS } from "../edit/create.ts";
import { TONE_NAMES } from "../pitch.ts";
import type { BarModel, VoiceModel } from "../records/bar.ts";
import type { BeatModel, Tuplet } from "../records/beat.ts";
import type { MasterBarModel } from "../records/master-bar.ts";
import type { NoteModel } from "../records/note.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackKind, TrackModel } from "../records/track.ts";
import type { NoteValue } from "../time/ticks.ts";
import { trackKind } from "../tracks.ts";

const NOTE_LETTERS: Readonly<Record<string, NoteValue>> = {
  w: "whole",
  h: "half",
  q: "quarter",
  e: "eighth",
  s: "sixteenth",
  t: "thirtySecond",
  x: "sixtyFourth",
};

const INSTRUMENTS = {
  guitar: TRACK_PRESETS.standard,
  bass: TRACK_PRESETS.bass,
  drums: TRACK_PRESETS.drums,
  piano: TRACK_PRESETS.piano,
} as const;

const DEFAULT_NOTES: Readonly<Record<TrackKind, NoteModel>> = {
  strings: { string: 1, fret: 0 },
  pitched: { octave: 5, tone: 0 },
  percussion: { articulation: 0 },
};

/** Fields written at a beat that belong to its notes. */
const NOTE_FIELDS = new Set([
  "tiedToPrevious",
  "hammerPullToNext",
  "slide",
  "harmonic",
  "isTapping",
  "showStringNumber",
  "vibrato",
  "accidental",
  "isDead",
  "isGhost",
  "isPalmMute",
  "isLetRing",
  "isStaccato",
  "accent",
  "ornament",
]);

/** Fields written in a bar that belong to the track's bar. All others are the master bar's. */
const BAR_FIELDS = new Set(["clef", "clefOttava", "simileMark", "barNumberDisplay"]);

/** Fields that hold a record, written by its main value. */
const RECORDS: Readonly<Record<string, (value: string) => object>> = {
  slide: (out) => ({ out }),
  harmonic: (type) => ({ type }),
  section: (text) => ({ text }),
};

/**
 * The parts have a fixed order: tie from before, rest, letter, dots, notes, fields, tie to the
 * next, as in "~q.@6:3+isDead~". Notes and field values end at "+" or "~" and so can't contain
 * them.
 */
const BEAT =
  /^(?<tied>~)?(?<rest>r)?(?<letter>[whqestx])(?<dots>\.{0,2})(@(?<notes>[^+~]+))?(?<fields>(\+[^+~]+)*)(?<ties>~)?$/;

type Fields = Readonly<Record<string, unknown>>;

/** "+isDead" and "+accent=heavy" as fields of a record. */
const fieldsOf = (texts: readonly string[]): Fields =>
  Object.fromEntries(
    texts.map((text) => {
      const [name = "", value] = text.split("=");
      // A name without "=" becomes true. Other values stay strings unless RECORDS wraps them:
      // "slide=shift" gives { slide: { out: "shift" } }.
      return [name, value === undefined ? true : (RECORDS[name]?.(value) ?? value)];
    }),
  );

const pick = (fields: Fields, isWanted: (name: string) => boolean): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => isWanted(name)));

/** "6:3" is string 6, fret 3; "C#4" a pitch; "2" the third drum of the kit. */
function noteOf(text: string, kind: TrackKind): NoteModel {
  if (kind === "percussion") return { articulation: Number(text) };
  if (kind === "strings") {
    const [string, fret] = text.split(":").map(Number);
    if (string === undefined || fret === undefined) throw new Error(`No string and fret: "${text}"`);
    return { string, fret };
  }
  // Without a match the name falls back to "", which is no tone, so the check below throws. The
  // stored octave is one above the written one: "C#4" becomes octave 5.
  const [, name, octave] = /^([A-G]#?)(-?\d+)$/.exec(text) ?? [];
  const tone = (TONE_NAMES as readonly string[]).indexOf(name ?? "");
  if (tone < 0) throw new Error(`No pitch: "${text}"`);
  return { octave: Number(octave) + 1, tone };
}

/**
 * The denominator is the largest power of two below the numerator: 3 gives 2, 5 and 6 give 4.
 * Subtracting one keeps a power of two from finding itself, so 4 gives 2. The numerator must be at
 * least 2.
 */
const tupletOf = (numerator: number): Tuplet => ({
  numerator,
  denominator: 2 ** Math.floor(Math.log2(numerator - 1)),
});

/** What a voice carries from beat to beat, also across bars. */
interface Reading {
  isTying: boolean;
  /**
   * Notes of the last beat, which a tied beat without "@" repeats. They are kept without the
   * fields of that beat, so in "q+isPalmMute~ ~q" only the first is muted.
   */
  notes: readonly NoteModel[];
}

function beatOf(token: string, kind: TrackKind, tuplet: Tuplet | undefined, reading: Reading): BeatModel {
  const { tied, rest, letter = "", dots = "", notes, fields = "", ties } = BEAT.exec(token)?.groups ?? {};
  const duration = NOTE_LETTERS[letter];
  if (!duration) throw new Error(`No beat: "${token}"`);
  // A tie is written at both ends. This refuses a beat that starts with "~" after one that doesn't
  // end with it, and the reverse.
  if ((tied !== undefined) !== reading.isTying) throw new Error(`A tie with one end at "${token}"`);
  reading.isTying = ties !== undefined;

  const given = fieldsOf(fields.split("+").slice(1));
  // Written notes win, even on a tied beat. An untied beat without them falls back to the default
  // note, not to the one before: in "q@6:3 q" the second beat is string 1, fret 0.
  if (notes) reading.notes = notes.split(",").map((note) => noteOf(note, kind));
  else if (!tied) reading.notes = [DEFAULT_NOTES[kind]];
  const noteFields = {
    ...pick(given, (name) => NOTE_FIELDS.has(name)),
    ...(tied && { tiedToPrevious: true }),
  };
  // The tuplet and notes are copied, so beats don't share records even when a tie repeats the
  // notes. Note fields go to each note of a chord, the others to the beat.
  return {
    duration,
    ...(dots && { dots: dots.length as 1 | 2 }),
    ...(tuplet && { tuplet: { ...tuplet } }),
    ...pick(given, (name) => !NOTE_FIELDS.has(name)),
    ...(rest && { isRest: true }),
    notes: rest ? [] : reading.notes.map((note) => ({ ...note, ...noteFields }) as NoteModel),
  };
}

function voiceOf(tokens: readonly string[], kind: TrackKind, reading: Reading): VoiceModel {
  // Lives for one voice of one bar, so a group can't run on into the next bar.
  let tuplet: Tuplet | undefined;
  const beats = tokens.map((token) => {
    const [, opening, inner = "", closing] = /^(?:(\d+)\()?(.*?)(\))?$/.exec(token) ?? [];
    if (opening) tuplet = tupletOf(Number(opening));
    const beat = beatOf(inner, kind, tuplet, reading);
    // Cleared only after the beat is read, since the beat with ")" still belongs to the group: in
    // "3(e e re)" all three get the tuplet.
    if (closing) tuplet = undefined;
    return beat;
  });
  return { beats };
}

/** Splits the entries at each separator: "a / b c" at "/" is [a], [b, c]. */
const splitAt = (tokens: readonly string[], separator: string): readonly (readonly string[])[] =>
  tokens.reduce<string[][]>(
    (parts, token) => {
      // The list starts with one empty part, so a bar without beats still gets one voice, with no
      // beats in it.
      if (token === separator) parts.push([]);
      else parts.at(-1)?.push(token);
      return parts;
    },
    [[]],
  );

function barOf(
  text: string,
  kind: TrackKind,
  readings: Reading[],
): { readonly bar: BarModel; readonly masterBar: MasterBarModel } {
  const beats: string[] = [];
  let fields: Fields = {};
  // The position counts for a bare ":": as the first token it opens a repeat, later it closes one
  // that is played twice. ":3" closes a repeat wherever it stands. Fields that stand alone, as
  // "+isAnacrusis", are the bar's; attached to a beat they are the beat's or its notes'.
  for (const [index, token] of text.split(/\s+/).filter(Boolean).entries()) {
    const [, numerator, denominator] = /^(\d+)\/(\d+)$/.exec(token) ?? [];
    const [, count] = /^:(\d*)$/.exec(token) ?? [];
    if (numerator) {
      fields = {
        ...fields,
        timeSignature: { numerator: Number(numerator), denominator: Number(denominator) },
      };
    } else if (count === "" && index === 0) fields = { ...fields, repeatStart: true };
    else if (count !== undefined) fields = { ...fields, repeatEnd: { count: Number(count || 2) } };
    else if (token.startsWith("+")) fields = { ...fields, ...fieldsOf([token.slice(1)]) };
    else beats.push(token);
  }
  const voices = splitAt(beats, "/").map((tokens, voice) => {
    // Made when a voice first appears and kept by its index, so that a tie in the second voice is
    // continued by the second voice of the next bar.
    readings[voice] ??= { isTying: false, notes: [] };
    return voiceOf(tokens, kind, readings[voice]);
  });
  return {
    bar: { ...pick(fields, (name) => BAR_FIELDS.has(name)), voices },
    masterBar: pick(fields, (name) => !BAR_FIELDS.has(name)),
  };
}

/** The track without its bars, and the clef of each. */
function instrumentOf(name: string, above: TrackModel | undefined): { track: TrackModel; clef?: "f4" } {
  if (name === "staff") {
    if (!above) throw new Error("A further staff needs a track above it");
    const { midiProgram } = above;
    // Name and program come from the track above, so the line must stand directly below the one
    // that it continues.
    return { track: { name: above.name, midiProgram, staffOfPrevious: true, bars: [] }, clef: "f4" };
  }
  const preset = INSTRUMENTS[name as keyof typeof INSTRUMENTS];
  if (!preset) throw new Error(`No instrument: "${name}"`);
  const track = createPresetTracks(preset, [])[0]!;
  return "clef" in preset ? { track, clef: preset.clef } : { track };
}

/**
 * A song from a line for each track, written as the README shows: `song("q q q h | w")`. Throws on
 * anything it cannot read, so that no fixture says less than it seems to.
 */
export function song(text: string): SongModel {
  const masterBars: MasterBarModel[] = [];
  const tracks: TrackModel[] = [];
  for (const line of text.split("\n").map((row) => row.trim())) {
    if (!line) continue;
    // A name needs a colon and a space after it; a line without one is for guitar.
    const [, name = "guitar", content = ""] = /^(?:([a-z]+):\s)?(.*)$/.exec(line) ?? [];
    const { track, clef } = instrumentOf(name, tracks.at(-1));
    const kind = trackKind(track);
    const readings: Reading[] = [];
    // Outer bar lines are optional. One is cut from each end, or "| q |" would come to three bars
    // instead of one.
    const bars = content
      .replace(/^\|/, "")
      .replace(/\|$/, "")
      .split("|")
      .map((barText, barIndex) => {
        const { bar, masterBar } = barOf(barText, kind, readings);
        // Later lines win where two set the same field. Writing an entry even for a bar without
        // marks makes this list as long as the longest track, which the check of lengths below
        // relies on.
        masterBars[barIndex] = { ...masterBars[barIndex], ...masterBar };
        // The instrument's clef comes first so that a clef written in the bar replaces it.
        return clef ? { clef, ...bar } : bar;
      });
    if (readings.some((reading) => reading.isTying)) throw new Error("A tie that leads nowhere");
    tracks.push({ ...track, bars });
  }
  if (tracks.some((track) => track.bars.length !== masterBars.length)) {
    throw new Error("Tracks of different lengths");
  }
  return { title: "Song", tempoBpm: 120, masterBars, tracks };
}
