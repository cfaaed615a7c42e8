import {
  type BarModel,
  type BeatModel,
  beatsInRange,
  COUNT_LIMIT,
  collapseTo,
  createRestBeat,
  type EditState,
  isCollapsed,
  isIntegerInRange,
  isNumberInRange,
  isPercussionNote,
  isPitchedNote,
  isPlainRest,
  isRecord,
  isShownAsRest,
  isWholeRest,
  MAX_VOICES,
  type NoteModel,
  normalizeRange,
  resolveTimeSignatures,
  type Selection,
  type SongModel,
  TICK_TOLERANCE,
  TICKS_PER_WHOLE,
  type TimeSignature,
  type TrackModel,
  toMainBeat,
  trackKind,
  tupletAt,
  type VoiceModel,
  validateSong,
  validationErrors,
  voiceAt,
  voiceTotalTicks,
  withField,
  withWholeRests,
} from "@quavrelle/model";
import { restsBehind, restsLike, toRestBeat } from "./rests.ts";
import { heardBar } from "./similes.ts";
import { createCapacityResolver, createSignatureResolver, startOfSelection } from "./steps.ts";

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
  /** How the source sounds its notes, and writes them: missing where it does neither at another pitch. */
  readonly sourceTransposition?: number;
  readonly sourceDisplayTransposition?: number;
  readonly beats: readonly BeatModel[];
  /** The rests that put what follows them on a beat, where the copied ones begin within a tuplet and go on behind it. */
  readonly restsAhead?: readonly BeatModel[];
  /** The same beats bar by bar, when they begin with one; whole bars also bring those of the other voices. */
  readonly bars?: readonly CopiedBar[];
}

export interface CopiedBar {
  /** How long its metre makes it; missing when only a part of it was copied, or when it is the only one and isn't full. */
  readonly ticks?: number;
  readonly isAnacrusis?: true;
  /** The beats of each voice; none where one is silent or wasn't copied. */
  readonly voices: readonly (readonly BeatModel[])[];
}

const KIND = "quavrelle-beats";

export interface SourceArticulation {
  readonly id: number;
  readonly outputMidiNumber: number;
}

/** What copying puts on the clipboard; null when the selection covers neither a beat nor a silent bar. */
export function extractBeats(model: SongModel, selected: Selection): BeatClipboardPayload | null {
  const selection = copiedSelection(model, selected);
  const [found] = beatsInRange(model, selection);
  const first = found ?? (isCollapsed(selection) ? undefined : startOfSelection(selection).focus);
  const track = first && model.tracks[first.trackIndex];
  const sourceTimeSignature = first && resolveTimeSignatures(model.masterBars)[first.barIndex];
  if (!track || !sourceTimeSignature) return null;
  const kit = trackKind(track) === "percussion" ? track.percussionArticulations : undefined;
  const bars = copiedBars({ model, selection });
  const beats = beatsInTime(bars, first.voiceIndex);
  const restsAhead = restsBefore(voiceAt(model, first) ?? { beats: [] }, first.beatIndex, beats);
  return {
    kind: KIND,
    formatVersion: 1,
    sourceTimeSignature,
    ...(kit && { sourceArticulations: kit.map(({ id, outputMidiNumber }) => ({ id, outputMidiNumber })) }),
    ...(trackKind(track) === "strings" && { sourceTuning: track.tuning }),
    ...(track.transposition && { sourceTransposition: track.transposition }),
    ...(track.displayTransposition && { sourceDisplayTransposition: track.displayTransposition }),
    beats,
    ...(restsAhead.length > 0 && { restsAhead }),
    ...(first.beatIndex === 0 && !isCollapsed(selection) && { bars }),
  };
}

/**
 * What copying takes of a selection: all of a bar that is drawn as one rest, however many it holds. A mere cursor stands for
 * that rest at its beginning.
 */
export function copiedSelection(model: SongModel, selection: Selection): Selection {
  if (!isCollapsed(selection)) return withWholeRests(model, selection);
  const { focus } = selection;
  return focus.beatIndex === 0 && !focus.offset && isShownAsRest(model, focus)
    ? { anchor: focus, focus: { ...focus, beatIndex: Number.POSITIVE_INFINITY } }
    : selection;
}

/** Rests for what stands before the beat in its tuplet; none when all that is copied belongs to that. */
function restsBefore(
  voice: VoiceModel,
  beatIndex: number,
  copied: readonly BeatModel[],
): readonly BeatModel[] {
  const tuplet = tupletAt(voice, beatIndex);
  const before = tuplet.filter((index) => index < beatIndex);
  return copied.length > tuplet.length - before.length
    ? before.map((index) => withField(toRestBeat(voice.beats[index]!), "dynamics", null))
    : [];
}

/** The first selected beat, whatever string the cursor is on: where copied beats came from, and where they go. */
export const firstSelected = (selection: Selection): Selection => {
  const { startBarIndex: barIndex, startBeatIndex: beatIndex } = normalizeRange(selection);
  return collapseTo({ ...toMainBeat(selection.focus), barIndex, beatIndex, string: 1 });
};

/**
 * The selection, and where it begins with a bar in the main voice, also what every other voice with notes has in the bars that
 * lie whole in it.
 */
export function selectedVoices({ model, selection }: EditState): readonly Selection[] {
  const { voiceIndex, startBarIndex, startBeatIndex, endBarIndex, endBeatIndex } = normalizeRange(selection);
  const place = toMainBeat(selection.focus);
  const lastBeatIndex = (voiceAt(model, { ...place, barIndex: endBarIndex })?.beats.length ?? 0) - 1;
  const lastWholeBar = endBeatIndex >= lastBeatIndex ? endBarIndex : endBarIndex - 1;
  const hasWholeBars = !isCollapsed(selection) && startBeatIndex === 0 && lastWholeBar >= startBarIndex;
  if (voiceIndex > 0 || !hasWholeBars) return [selection];
  const inVoice = (index: number): Selection => ({
    anchor: { ...place, voiceIndex: index, barIndex: startBarIndex, beatIndex: 0 },
    focus: { ...place, voiceIndex: index, barIndex: lastWholeBar, beatIndex: Number.POSITIVE_INFINITY },
  });
  const others = new Set(
    heardBars(model, inVoice(voiceIndex)).flatMap(({ voices }) =>
      [...voices.keys()].filter((index) => voices[index]!.beats.some(({ notes }) => notes.length > 0)),
    ),
  );
  others.delete(voiceIndex);
  return [selection, ...[...others].map(inVoice)];
}

/** The selected bars, with the music of others where they repeat those. */
function heardBars({ tracks }: SongModel, selection: Selection): readonly BarModel[] {
  const { trackIndex, startBarIndex, endBarIndex } = normalizeRange(selection);
  const { bars } = tracks[trackIndex]!;
  return bars.slice(startBarIndex, endBarIndex + 1).map((_, index) => heardBar(bars, startBarIndex + index));
}

/** The selected beats, with rests for what a bar lacks, so that those behind it keep their distance. */
function copiedBars(state: EditState): readonly CopiedBar[] {
  const { model, selection } = state;
  const { trackIndex, voiceIndex, startBarIndex, startBeatIndex, endBeatIndex } = normalizeRange(selection);
  const selected = selectedVoices(state).map(({ focus }) => focus.voiceIndex);
  const ticksOf = createCapacityResolver(model);
  const signatureOf = createSignatureResolver(model);
  const heard = heardBars(model, selection);
  return heard.map((bar, index): CopiedBar => {
    const barIndex = startBarIndex + index;
    const ticks = ticksOf(barIndex);
    const isRepeat = bar !== model.tracks[trackIndex]!.bars[barIndex];
    const isLast = index === heard.length - 1;
    const start = index > 0 || isRepeat ? 0 : startBeatIndex;
    const end = isLast && !isRepeat ? endBeatIndex + 1 : Number.POSITIVE_INFINITY;
    const beatsOf = (voice: number) => {
      const beats = bar.voices[voice]?.beats ?? [];
      return beats.length > 0 || voice !== voiceIndex ? beats : [createRestBeat("whole")];
    };
    const lengthOf = (voice: number) => voiceTotalTicks({ beats: restsInTime(beatsOf(voice), ticks) });
    const length = isLast ? lengthOf(voiceIndex) : ticks;
    // A few notes that are alone in their bar may be meant as such.
    const isFull = heard.length > 1 || ticks - length <= TICK_TOLERANCE;
    const isAll = end >= beatsOf(voiceIndex).length;
    const copied = (voice: number) => {
      const beats = beatsOf(voice);
      const own = voice === voiceIndex ? beats.slice(start, end) : beats;
      const missing = beats.length > 0 ? length - lengthOf(voice) : 0;
      return missing > TICK_TOLERANCE ? [...own, ...restsBehind(beats, missing, signatureOf(barIndex))] : own;
    };
    return {
      ...(isAll && isFull && { ticks }),
      ...(model.masterBars[barIndex]?.isAnacrusis && { isAnacrusis: true }),
      voices: Array.from({ length: Math.max(...selected) + 1 }, (_, voice) =>
        voice === voiceIndex || (isAll && selected.includes(voice)) ? copied(voice) : [],
      ),
    };
  });
}

/** What one voice of the bars plays from the first to the last. */
const beatsInTime = (bars: readonly CopiedBar[], voiceIndex: number): readonly BeatModel[] =>
  bars.flatMap(({ voices, ticks }) => restsInTime(voices[voiceIndex] ?? [], ticks));

/** A whole rest stands for bars of every length: these are the rests that last as long as the bar does. */
export const restsInTime = (beats: readonly BeatModel[], ticks: number | undefined): readonly BeatModel[] =>
  isWholeRest({ beats }) && ticks !== undefined && voiceTotalTicks({ beats }) !== ticks
    ? restsLike(beats[0]!, ticks)
    : beats;

/**
 * Reads text from the clipboard: the copied beats with everything that a song may hold, or null when it is not
 * what copying writes. A field that no song may hold is left out, unless it says where a note is or how long a
 * beat. Never throws. The same text is read only once as long as no other copied beats are.
 */
export function parsePayload(text: string): BeatClipboardPayload | null {
  // Spares the page from parsing megabytes that were copied elsewhere.
  if (!text.includes(KIND)) return null;
  if (text !== lastRead?.text) lastRead = { text, payload: readPayload(text) };
  return lastRead.payload;
}

let lastRead: { readonly text: string; readonly payload: BeatClipboardPayload | null } | null = null;

function readPayload(text: string): BeatClipboardPayload | null {
  try {
    const payload: unknown = JSON.parse(text, withoutImportedStems);
    if (!isPayload(payload)) return null;
    const beats = soundBeats(payload.beats);
    const restsAhead = payload.restsAhead && soundBeats(payload.restsAhead)?.filter(isPlainRest);
    const bars = payload.bars && soundBars(payload.bars);
    return beats && { ...payload, beats, ...(restsAhead && { restsAhead }), ...(bars && { bars }) };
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
  const { sourceTimeSignature: signature, sourceArticulations: kit, sourceTuning, beats } = value;
  const { sourceTransposition = 0, sourceDisplayTransposition = 0, restsAhead = [], bars = [] } = value;
  return (
    isRecord(signature) &&
    isIntegerInRange(signature.numerator, 1) &&
    isIntegerInRange(signature.denominator, 1) &&
    (kit === undefined || (Array.isArray(kit) && kit.every(isDrum))) &&
    (sourceTuning === undefined || (Array.isArray(sourceTuning) && sourceTuning.every(Number.isInteger))) &&
    [sourceTransposition, sourceDisplayTransposition].every(Number.isInteger) &&
    [beats, restsAhead].every(Array.isArray) &&
    Array.isArray(bars) &&
    bars.every(isCopiedBar)
  );
}

/** As many beats as a bar may hold, and longer than any of them. */
const LONGEST_BAR_TICKS = COUNT_LIMIT * 2 * TICKS_PER_WHOLE;

const isCopiedBar = (value: unknown): boolean =>
  isRecord(value) &&
  (value.ticks === undefined || isNumberInRange(value.ticks, 1, LONGEST_BAR_TICKS)) &&
  Array.isArray(value.voices) &&
  value.voices.length <= MAX_VOICES &&
  value.voices.every(Array.isArray);

const isDrum = (value: unknown): boolean =>
  isRecord(value) && Number.isInteger(value.id) && isIntegerInRange(value.outputMidiNumber, 0, 127);

/** Looks at them one by one only where something is wrong. */
const soundBars = (bars: readonly CopiedBar[]): readonly CopiedBar[] =>
  isSound(bars.flatMap(({ voices }) => voices.flat()))
    ? bars
    : bars.map((bar) => ({ ...bar, voices: bar.voices.map((voice) => soundBeats(voice) ?? []) }));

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
