/*
 * Answers a request for some bars of one track with a sentence and the same bars as data.
 * Signatures are first worked out for the whole song, then each bar in the range looks up its own
 * by index, and its voices, beats and notes are described from the outside in. Values the model
 * leaves out are mostly written as null, 0 or false, so that clients see the field.
 */
import type { ToolPayload } from "@quavrelle/bridge";
import {
  type BeatModel,
  barFillMeter,
  isPercussionNote,
  isPitchedNote,
  midiNumberOf,
  type NoteModel,
  resolveKeySignatures,
  resolveTimeSignatures,
  type SongModel,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import { type BarRange, missingTrackText } from "./range.ts";

/** Everything in some bars of a track, and how full each bar is. */
export function barRangePayload(song: SongModel, { trackIndex, fromBar, toBar }: BarRange): ToolPayload {
  const track = song.tracks[trackIndex];
  if (!track) return { text: missingTrackText(song, trackIndex), data: { trackIndex, bars: [] } };
  // Resolved over all master bars, not just the range: a bar without a signature of its own takes
  // the one in force from an earlier bar.
  const times = resolveTimeSignatures(song.masterBars);
  const keys = resolveKeySignatures(song.masterBars);
  // With two bars and toBar 9, last is 1 and the slice below runs from 0 up to, but without, 2.
  const last = Math.min(toBar, track.bars.length - 1);

  const bars = track.bars.slice(fromBar, last + 1).map(({ voices }, offset) => {
    // The offset counts from the start of the slice: with fromBar 5, offset 2 is bar 7 of the
    // song.
    const barIndex = fromBar + offset;
    const { section = null, repeatStart = false, repeatEnd = null } = song.masterBars[barIndex] ?? {};
    return {
      barIndex,
      barNumber: barIndex + 1,
      timeSignature: times[barIndex] ?? null,
      keySignature: keys[barIndex] ?? null,
      section,
      repeatStart,
      repeatEnd,
      fill: fillOf(song, trackIndex, barIndex),
      voices: voices.map(({ beats }, voiceIndex) => ({
        voiceIndex,
        beats: beats.map((beat, beatIndex) => ({ beatIndex, ...describeBeat(beat, track) })),
      })),
    };
  });
  return {
    text: `returned ${bars.length} bar(s) ${fromBar}-${last} of ${track.name} (track ${trackIndex})`,
    data: { trackIndex, trackName: track.name, kind: trackKind(track), bars },
  };
}

/** How full the first voice makes its bar, counted in beats of the time signature. */
function fillOf(song: SongModel, trackIndex: number, barIndex: number) {
  const meter = barFillMeter(song, { trackIndex, barIndex, voiceIndex: 0, beatIndex: 0, string: 1 });
  return meter && { current: meter.current, capacity: meter.capacity, status: meter.status };
}

/**
 * Fields are picked by name, so a new field of the beat reaches clients only when it is added
 * here. Notes, in contrast, are spread whole.
 */
const describeBeat = (beat: BeatModel, track: TrackModel) => ({
  duration: beat.duration,
  dots: beat.dots ?? 0,
  tuplet: beat.tuplet ?? null,
  isRest: beat.isRest ?? false,
  dynamics: beat.dynamics ?? null,
  text: beat.text ?? null,
  chord: beat.chord?.name ?? null,
  notes: beat.notes.map((note) => describeNote(note, track)),
});

/** The note, with its MIDI number or the name of its drum. */
function describeNote(note: NoteModel, { percussionArticulations }: TrackModel) {
  if (isPitchedNote(note)) return { ...note, midi: midiNumberOf(note) };
  // Notes that are neither pitched nor percussion pass through as they are.
  if (!isPercussionNote(note)) return note;
  // The articulation is a position in the track's own list; without a list or an entry there, the
  // name is null.
  return { ...note, articulationName: percussionArticulations?.[note.articulation]?.elementType ?? null };
}
