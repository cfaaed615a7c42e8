/*
 * Turns a range of bars into text: a header, a blank line, then tablature or a list of beats,
 * depending on the kind of track. A track or bars that can't be found give an explanatory text
 * instead. Tablature is built bar by bar as equally long rows, one for each string, and wraps only
 * between bars. Bar indexes count from 0 inside and from 1 in the headings.
 */
import {
  type BarModel,
  type BeatModel,
  isPercussionNote,
  isPitchedNote,
  isStringNote,
  midiNoteName,
  midiNumberOf,
  midiToneName,
  type NoteModel,
  type SongModel,
  type TrackModel,
  timeSignatureAt,
  trackKind,
  tuningNoteNames,
} from "@quavrelle/model";
import { type BarRange, countNotes, missingBarsText, missingTrackText } from "./reading.ts";

/*
 * Some bars of a track as plain characters. Clients take the text apart, so each character has its place.
 */

const MAX_COLUMNS = 76;

/** Tablature for string tracks, a list of beats for all others. */
export function renderAsciiTab(song: SongModel, asked: BarRange): string {
  const track = song.tracks[asked.trackIndex];
  if (!track) return missingTrackText(song, asked.trackIndex);
  const missing = missingBarsText(song, asked);
  if (missing) return missing;
  // An end past the last bar is cut here, before the header is written, so both parts name the
  // same range: in a track of 8 bars, 20 becomes 7.
  const range = { ...asked, toBar: Math.min(asked.toBar, track.bars.length - 1) };
  const render = trackKind(track) === "strings" ? renderStringSystems : renderNonStringBars;
  return `${renderHeader(song, track, range)}\n\n${render(song, track, range)}`;
}

function renderHeader(song: SongModel, track: TrackModel, { trackIndex, fromBar, toBar }: BarRange): string {
  const { tuning = [] } = track;
  const labels = tuningNoteNames(tuning, "highToLow").join(" ");
  const facts = [
    `bars ${fromBar + 1}-${toBar + 1} (index ${fromBar}-${toBar})`,
    meterAt(song, fromBar),
    tuning.length > 0 && `tuning: ${labels} (string 1 to ${tuning.length})`,
  ];
  // The filter drops a missing meter or tuning along with its separator.
  return (
    `${song.title} — track ${trackIndex}: ${track.name} (${trackKind(track)})\n` +
    facts.filter(Boolean).join("  ")
  );
}

/** "6/8"; null where the song has no such bar. */
function meterAt({ masterBars }: SongModel, barIndex: number): string | null {
  const signature = timeSignatureAt(masterBars, barIndex);
  return signature && `${signature.numerator}/${signature.denominator}`;
}

// String tracks: one row for each string, the highest first

function renderStringSystems(_: SongModel, track: TrackModel, { fromBar, toBar }: BarRange): string {
  const bars = track.bars.slice(fromBar, toBar + 1);
  const labels = stringLabels(track);
  const systems = [labels];
  for (const bar of bars) {
    const cells = renderBarCells(bar, labels.length);
    const rows = systems.at(-1)!;
    // The first bar joins the bare labels however wide it is; otherwise a system with labels alone
    // would be left above it.
    const isFull = rows !== labels && rows[0]!.length + cells[0]!.length > MAX_COLUMNS;
    const extended = (isFull ? labels : rows).map((row, index) => `${row}${cells[index]}|`);
    // A full system stays and a new one is appended; otherwise the last one is replaced by its
    // longer rows.
    systems.splice(isFull ? systems.length : -1, 1, extended);
  }
  const hidden = countNotes(bars.flatMap(({ voices }) => voices.slice(1)));
  return [
    ...systems.map((rows) => rows.join("\n")),
    ...(hidden > 0 ? [`(note: ${hidden} note(s) live in voice 2+; the tab above shows voice 1 only)`] : []),
  ].join("\n\n");
}

function stringLabels({ tuning = [] }: TrackModel): readonly string[] {
  // The tuning runs from low to high, so it is reversed to put string 1 on top. `map` has made a
  // new array, so the track's own stays as it is.
  const names = tuning.map(midiToneName).reverse();
  const width = Math.max(...names.map((name) => name.length));
  return names.map((name) => `${name.padEnd(width)}|`);
}

/** The first voice, a text of the same width for each string. */
function renderBarCells({ voices }: BarModel, stringCount: number): readonly string[] {
  const beats = voices[0]?.beats ?? [];
  const strings = Array.from({ length: stringCount }, (_, index) => index + 1);
  if (beats.length === 0) return strings.map(() => "----");
  const columns = beats.map((beat) => {
    const tokens = beatTokens(beat);
    // The widest token sets the column for all strings, plus one dash: fret 12 over fret 0 gives
    // "12-" and "0--", and an unplayed string "---". A beat without tokens still takes "--", which
    // keeps the rows aligned.
    const width = Math.max(1, ...Array.from(tokens.values(), (token) => token.length));
    return strings.map((string) => (tokens.get(string) ?? "").padEnd(width + 1, "-"));
  });
  return strings.map((_, index) => columns.map((column) => column[index]).join(""));
}

/** What is played on each string. */
const beatTokens = ({ notes }: BeatModel): ReadonlyMap<number, string> =>
  new Map(notes.filter(isStringNote).map(({ string, fret, isDead }) => [string, isDead ? "x" : `${fret}`]));

// All other tracks: one line for each beat

function renderNonStringBars(song: SongModel, track: TrackModel, { fromBar, toBar }: BarRange): string {
  return track.bars
    .slice(fromBar, toBar + 1)
    .flatMap(({ voices }, offset) => {
      // The slice starts at 0 again, so the offset is added back to find the bar's own meter and
      // number.
      const barIndex = fromBar + offset;
      const meter = meterAt(song, barIndex);
      return [
        `bar ${barIndex + 1}${meter ? ` (${meter})` : ""}`,
        ...voices.flatMap(({ beats }, voiceIndex) => [
          ...(voices.length > 1 ? [`  [voice ${voiceIndex + 1}]`] : []),
          ...beats.map((beat, beatIndex) => `  ${beatIndex}. ${beatText(beat, track)}`),
        ]),
      ];
    })
    .join("\n");
}

const beatText = (beat: BeatModel, track: TrackModel): string =>
  `${beat.duration}${".".repeat(beat.dots ?? 0)}: ${beatContent(beat, track)}`;

/**
 * A beat marked as a rest reads "rest" even if it holds notes.
 */
const beatContent = ({ isRest, notes }: BeatModel, track: TrackModel): string =>
  isRest || notes.length === 0 ? "rest" : notes.map((note) => noteText(note, track)).join(", ");

function noteText(note: NoteModel, { percussionArticulations }: TrackModel): string {
  if (isPitchedNote(note)) return midiNoteName(midiNumberOf(note));
  // An index without an entry, or an entry with an empty type, falls back to the bare number.
  if (isPercussionNote(note))
    return percussionArticulations?.[note.articulation]?.elementType || `articulation ${note.articulation}`;
  return `string ${note.string} fret ${note.fret}`;
}
