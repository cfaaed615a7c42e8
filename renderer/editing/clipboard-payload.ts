import {
  type BarModel,
  type BeatModel,
  barCapacities,
  beatsInRange,
  COUNT_LIMIT,
  type EditState,
  isCollapsed,
  isIntegerInRange,
  isPercussionNote,
  isPitchedNote,
  isRecord,
  type NoteModel,
  normalizeRange,
  resolveTimeSignatures,
  type Selection,
  type SongModel,
  simileSourceBarIndex,
  TICK_TOLERANCE,
  type TimeSignature,
  type TrackModel,
  toMainBeat,
  trackKind,
  validateSong,
  validationErrors,
  voiceAt,
  voiceTotalTicks,
} from "@quavrelle/model";
import { restsToFollow } from "./rests.ts";

/** Copied beats as they travel, as JSON text, on the system's clipboard. */
export interface BeatClipboardPayload {
  readonly kind: typeof KIND;
  readonly formatVersion: 1;
  /** That of the first copied bar. */
  readonly sourceTimeSignature: TimeSignature;
  /** The drum kit that the notes of copied drum beats index. */
  readonly sourceArticulations?: readonly SourceArticulation[];
  /** The open strings that copied tablature is for. */
  readonly sourceTuning?: readonly number[];
  readonly beats: readonly BeatModel[];
  /** Whole bars also bring the beats of each of their voices, none where a voice is silent. */
  readonly voices?: readonly (readonly BeatModel[])[];
}

const KIND = "quavrelle-beats";

export interface SourceArticulation {
  readonly id: number;
  readonly outputMidiNumber: number;
}

/** What copying the selection puts on the clipboard; null when it covers no beat. */
export function extractBeats(model: SongModel, selection: Selection): BeatClipboardPayload | null {
  const [first] = beatsInRange(model, selection);
  const track = first && model.tracks[first.trackIndex];
  const sourceTimeSignature = first && resolveTimeSignatures(model.masterBars)[first.barIndex];
  if (!track || !sourceTimeSignature) return null;
  const kit = trackKind(track) === "percussion" ? track.percussionArticulations : undefined;
  const selections = selectedVoices({ model, selection });
  const voices = Array.from(
    { length: Math.max(...selections.map(({ focus }) => focus.voiceIndex)) + 1 },
    (_, voiceIndex) => {
      const selected = selections.find(({ focus }) => focus.voiceIndex === voiceIndex);
      return selected ? beatsWithGaps(model, selected) : [];
    },
  );
  return {
    kind: KIND,
    formatVersion: 1,
    sourceTimeSignature,
    ...(kit && { sourceArticulations: kit.map(({ id, outputMidiNumber }) => ({ id, outputMidiNumber })) }),
    ...(trackKind(track) === "strings" && { sourceTuning: track.tuning }),
    beats: voices[first.voiceIndex]!,
    ...(selections.length > 1 && { voices }),
  };
}

/** The selection, and where it covers whole bars, also what it is in every other voice that has notes there. */
export function selectedVoices({ model, selection }: EditState): readonly Selection[] {
  const { voiceIndex, startBarIndex, startBeatIndex, endBarIndex, endBeatIndex } = normalizeRange(selection);
  const end = { ...toMainBeat(selection.focus), barIndex: endBarIndex, beatIndex: Number.POSITIVE_INFINITY };
  const lastBeatIndex = (voiceAt(model, end)?.beats.length ?? 0) - 1;
  if (isCollapsed(selection) || startBeatIndex > 0 || endBeatIndex < lastBeatIndex) return [selection];
  const others = new Set(
    heardBars(model, selection).flatMap(({ voices }) =>
      [...voices.keys()].filter((index) => voices[index]!.beats.some(({ notes }) => notes.length > 0)),
    ),
  );
  others.delete(voiceIndex);
  const start = { ...end, barIndex: startBarIndex, beatIndex: 0 };
  return [
    selection,
    ...[...others].map((index) => ({
      anchor: { ...start, voiceIndex: index },
      focus: { ...end, voiceIndex: index },
    })),
  ];
}

/** The selected bars, with the music of others where they repeat those. */
function heardBars({ tracks }: SongModel, selection: Selection): readonly BarModel[] {
  const { trackIndex, startBarIndex, endBarIndex } = normalizeRange(selection);
  const { bars } = tracks[trackIndex]!;
  return bars
    .slice(startBarIndex, endBarIndex + 1)
    .map((_, index) => bars[simileSourceBarIndex(bars, startBarIndex + index)]!);
}

/** The selected beats, with rests for what a bar lacks, so that those behind it keep their distance. */
function beatsWithGaps(model: SongModel, selection: Selection): readonly BeatModel[] {
  const { trackIndex, voiceIndex, startBarIndex, startBeatIndex, endBarIndex, endBeatIndex } =
    normalizeRange(selection);
  const capacities = barCapacities(model);
  return heardBars(model, selection).flatMap((bar, index) => {
    const { voices } = bar;
    const own = voices[voiceIndex]?.beats ?? [];
    const barIndex = startBarIndex + index;
    const isLast = barIndex === endBarIndex;
    const isRepeat = bar !== model.tracks[trackIndex]!.bars[barIndex];
    const [start, end] = [index === 0 ? startBeatIndex : 0, isLast ? endBeatIndex + 1 : undefined];
    const beats = isRepeat ? own : own.slice(start, end);
    const length = capacities[barIndex] ?? Math.max(...voices.map(voiceTotalTicks));
    const missing = length - voiceTotalTicks({ beats: own });
    return isLast || missing <= TICK_TOLERANCE ? beats : [...beats, ...restsToFollow(own, missing)];
  });
}

/**
 * Reads text from the clipboard: the copied beats with everything that a song may hold, or null when it is not
 * what copying writes. A field that no song may hold is left out, unless it says where a note is or how long a
 * beat. Never throws.
 */
export function parsePayload(text: string): BeatClipboardPayload | null {
  // Spares the page from parsing megabytes that were copied elsewhere.
  if (!text.includes(KIND)) return null;
  try {
    const payload: unknown = JSON.parse(text, withoutImportedStems);
    if (!isPayload(payload)) return null;
    const beats = soundBeats(payload.beats);
    const voices = payload.voices?.map((voice) => soundBeats(voice) ?? []);
    return beats && { ...payload, beats, ...(voices && { voices }) };
  } catch {
    return null;
  }
}

/** An imported file has computed them for the voice and the staff that the notes came from. */
const withoutImportedStems = (name: string, value: unknown): unknown =>
  name === "computedBeamDirection" ? undefined : value;

/** Whether all but the beats is what copying writes. */
function isPayload(value: unknown): value is BeatClipboardPayload {
  if (!isRecord(value) || value.kind !== KIND || value.formatVersion !== 1) return false;
  const { sourceTimeSignature: signature, sourceArticulations: kit, sourceTuning, beats, voices } = value;
  return (
    isRecord(signature) &&
    isIntegerInRange(signature.numerator, 1) &&
    isIntegerInRange(signature.denominator, 1) &&
    (kit === undefined || (Array.isArray(kit) && kit.every(isDrum))) &&
    (sourceTuning === undefined || (Array.isArray(sourceTuning) && sourceTuning.every(Number.isInteger))) &&
    Array.isArray(beats) &&
    (voices === undefined || (Array.isArray(voices) && voices.every(Array.isArray)))
  );
}

const isDrum = (value: unknown): boolean =>
  isRecord(value) && Number.isInteger(value.id) && isIntegerInRange(value.outputMidiNumber, 0, 127);

/** The beats as a song may hold them; null when one of them is no beat, or not of the same instrument. */
function soundBeats(beats: readonly BeatModel[]): readonly BeatModel[] | null {
  if (isSound(beats)) return beats;
  const kept = beats.map((beat) => (isSound([beat]) ? beat : withoutBrokenFields(beat)));
  return isSound(kept) ? kept : null;
}

/** Starts from what makes the beat and its notes, and adds every other field that is sound. */
function withoutBrokenFields(beat: BeatModel): BeatModel {
  const { duration, isRest, notes, ...others } = beat;
  let kept: BeatModel = { duration, ...(isRest && { isRest }), notes: notes.map(placeOf) };
  const tryOut = (change: Partial<BeatModel>) => {
    const changed = { ...kept, ...change };
    if (isSound([changed])) kept = changed;
  };
  for (const [name, value] of Object.entries(others)) tryOut({ [name]: value });
  for (const [index, note] of notes.entries()) {
    for (const [name, value] of Object.entries(note)) {
      const changed = { ...kept.notes[index], [name]: value } as NoteModel;
      tryOut({ notes: kept.notes.with(index, changed) });
    }
  }
  return kept;
}

const PLACE_FIELDS = ["string", "fret", "octave", "tone", "articulation"];

const placeOf = (note: NoteModel) =>
  Object.fromEntries(
    Object.entries(note).filter(([name]) => PLACE_FIELDS.includes(name)),
  ) as object as NoteModel;

/** Whether a song could hold the beats, by the checks that every song goes through. */
const isSound = (beats: readonly BeatModel[]): boolean =>
  validationErrors(validateSong(songOf(beats))).length === 0;

/** Nothing but the beats, on an instrument for their first note. */
function songOf(beats: readonly BeatModel[]): SongModel {
  const first = beats.find((beat) => beat.notes.length > 0)?.notes[0];
  // More may be copied than one bar can hold.
  const bars = Array.from({ length: Math.ceil(beats.length / COUNT_LIMIT) || 1 }, (_, index) => ({
    voices: [{ beats: beats.slice(index * COUNT_LIMIT, (index + 1) * COUNT_LIMIT) }],
  }));
  const track: TrackModel = { name: "", midiProgram: 0, bars };
  const masterBars = bars.map(() => ({}));
  return { title: "", tempoBpm: 120, masterBars, tracks: [{ ...track, ...instrumentFor(first) }] };
}

function instrumentFor(note: NoteModel | undefined): Partial<TrackModel> {
  if (note && isPercussionNote(note)) return { isPercussion: true, percussionArticulations: MOST_DRUMS };
  return note && isPitchedNote(note) ? {} : { tuning: MOST_STRINGS };
}

/** An instrument with every string, and one with every drum, that a song may have. */
const MOST_STRINGS: readonly number[] = Array.from({ length: COUNT_LIMIT }, () => 40);

const MOST_DRUMS = Array.from({ length: COUNT_LIMIT }, (_, id) => ({
  id,
  staffLine: 0,
  outputMidiNumber: 0,
}));
