import type { ScoreImageRequest, ToolPayload } from "@quavrelle/bridge";
import {
  type BeatModel,
  barFillMeter,
  type ConversionWarning,
  drumLabel,
  groupMemberIndexes,
  isPercussionNote,
  isPitchedNote,
  midiNumberOf,
  type NoteModel,
  type PercussionArticulation,
  resolveDrumLabel,
  resolveTimeSignatures,
  resolveTrackKeys,
  type SongModel,
  scanBarFill,
  type TrackModel,
  trackKind,
  type ValidationIssue,
  type VoiceModel,
  validateSong,
  validationErrors,
  voiceAt,
} from "@quavrelle/model";
import { trackMixerAssignments } from "@quavrelle/sequence";
import { initialTempoMarkOf, scoreStore } from "../editing/index.ts";
import { previewGpExportWarnings } from "../files/index.ts";
import { audioRenderRequest } from "../sound/index.ts";
import { aiLabel } from "./words.ts";

/*
 * What clients read of the open song: each answer is a summary in words, and the same as data.
 */

/** What can be read of the open document. */
export interface ReadContext {
  readonly model: SongModel;
  readonly filePath: string | null;
  readonly dirty: boolean;
  readonly importWarnings: readonly ConversionWarning[];
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** What a .gp export of the song would lose. */
  previewExportWarnings(): Promise<readonly ConversionWarning[]>;
}

/** The open document as it is now. */
export function readContext(): ReadContext {
  const { model, filePath, dirty, importWarnings, undoStack, redoStack, gpSeed } = scoreStore.getState();
  return {
    model,
    filePath,
    dirty,
    importWarnings,
    canUndo: undoStack.length > 0,
    canRedo: redoStack.length > 0,
    previewExportWarnings: () => previewGpExportWarnings(model, gpSeed),
  };
}

export const songDocumentPayload = ({ model }: ReadContext): ToolPayload => ({
  text: JSON.stringify(model),
});

export function songMetadataPayload({ model, dirty, filePath, canUndo, canRedo }: ReadContext): ToolPayload {
  const { title, subtitle, artist, album, words, music, tracks, masterBars } = model;
  const { bpm: tempoBpm, label: tempoLabel } = initialTempoMarkOf(model);
  const texts = { subtitle, artist, album, words, music, tempoLabel };
  return {
    text:
      `"${title}"${artist ? ` / ${artist}` : ""} — ${tempoBpm} bpm, ` +
      `${tracks.length} tracks, ${masterBars.length} bars${dirty ? " (unsaved changes)" : ""}`,
    data: {
      title,
      ...Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text ?? null])),
      tempoBpm,
      trackCount: tracks.length,
      barCount: masterBars.length,
      dirty,
      filePath,
      canUndo,
      canRedo,
    },
  };
}

export function tracksSummaryPayload(): ToolPayload {
  const heard = heardTracks();
  const tracks = heard.map(({ track, index, isMute, isSolo }) => ({
    index,
    name: track.name,
    kind: trackKind(track),
    midiProgram: track.midiProgram,
    tuning: track.tuning ?? null,
    capo: track.capo ?? 0,
    barCount: track.bars.length,
    volume: track.volume ?? null,
    balance: track.balance ?? null,
    isMute,
    isSolo,
    autoLetRing: track.autoLetRing ?? false,
    staffOfPrevious: track.staffOfPrevious ?? false,
    percussionArticulations: percussionArticulationNames(track),
  }));
  const lines = tracks.map(
    ({ index, name, kind, barCount }) =>
      `${index}: ${name} (${[kind, `${barCount} bars`, ...mixWords(heard[index]!)].join(", ")})`,
  );
  return { text: lines.join("\n") || "no tracks", data: { tracks } };
}

interface HeardTrack {
  readonly track: TrackModel;
  readonly index: number;
  readonly isMute: boolean;
  readonly isSolo: boolean;
  readonly isHeard: boolean;
}

/** The tracks as the user hears them at the moment. What is muted or solo on one staff of an instrument is so on all. */
export function heardTracks(): readonly HeardTrack[] {
  const { song, mutedTracks, soloTracks } = audioRenderRequest();
  return trackMixerAssignments(song, mutedTracks, soloTracks).map(({ trackIndex: index, state }) => {
    const staves = groupMemberIndexes(song, index);
    const [isMute, isSolo] = [mutedTracks, soloTracks].map((list) =>
      staves.some((staff) => list.includes(staff)),
    );
    return { track: song.tracks[index]!, index, isMute: isMute!, isSolo: isSolo!, isHeard: !state.muted };
  });
}

/** "muted" or "solo", and nothing for a track that is just heard. */
export function mixWords({ isMute, isSolo, isHeard }: HeardTrack): readonly string[] {
  if (isMute) return ["muted"];
  if (isSolo) return ["solo"];
  return isHeard ? [] : ["silent while others are solo"];
}

/** A drum that is hit in several ways has an entry for each: the name of the stroke and the note tell them apart. */
const percussionArticulationNames = ({ percussionArticulations }: TrackModel): readonly string[] | null =>
  percussionArticulations?.map((articulation, index) => `${index}: ${drumText(articulation)}`) ?? null;

export const drumText = (articulation: PercussionArticulation): string => {
  const { elementType, outputMidiNumber } = articulation;
  const name = elementType ? resolveDrumLabel(drumLabel(articulation), outputMidiNumber, aiLabel) : "unnamed";
  return `${name} (General MIDI ${outputMidiNumber})`;
};

/** Bars of one track, both ends included; all indexes count from 0. */
export interface BarRange {
  readonly trackIndex: number;
  readonly fromBar: number;
  readonly toBar: number;
}

/** What one answer shows at most, as text or as a picture. */
export const MAX_BARS = 32;

/** Everything in some bars of a track, and how full each bar is. */
export function barRangePayload(song: SongModel, { trackIndex, fromBar, toBar }: BarRange): ToolPayload {
  const track = song.tracks[trackIndex];
  if (!track) return { text: missingTrackText(song, trackIndex), data: { trackIndex, bars: [] } };
  const times = resolveTimeSignatures(song.masterBars);
  const keys = resolveTrackKeys(song.masterBars, track);
  const last = Math.min(toBar, track.bars.length - 1);

  const bars = track.bars.slice(fromBar, last + 1).map(({ voices, ...bar }, offset) => {
    const barIndex = fromBar + offset;
    const masterBar = song.masterBars[barIndex] ?? {};
    return {
      barIndex,
      barNumber: barIndex + 1,
      section: null,
      repeatStart: false,
      repeatEnd: null,
      ...masterBar,
      ...bar,
      timeSignature: times[barIndex] ?? null,
      keySignature: keys[barIndex] ?? null,
      fill: fillOf(song, trackIndex, barIndex),
      voices: voices.map(({ beats }, voiceIndex) => ({
        voiceIndex,
        beats: beats.map((beat, beatIndex) => ({ beatIndex, ...describeBeat(beat, track) })),
      })),
    };
  });
  return {
    text:
      missingBarsText(song, { trackIndex, fromBar, toBar }) ??
      `returned ${bars.length} bar(s) ${fromBar}-${last} of ${track.name} (track ${trackIndex})`,
    data: { trackIndex, trackName: track.name, kind: trackKind(track), bars },
  };
}

export const missingTrackText = ({ tracks }: SongModel, trackIndex: number): string =>
  `no track at index ${trackIndex} (valid: 0-${tracks.length - 1})`;

/** Null when at least one of them is there. */
export function missingBarsText(
  { tracks }: SongModel,
  { trackIndex, fromBar, toBar }: BarRange,
): string | null {
  const { length: count } = tracks[trackIndex]!.bars;
  return fromBar < count
    ? null
    : `track ${trackIndex} has no bars ${fromBar}-${toBar} (${count} bars in total)`;
}

/** How full the first voice makes its bar, counted in beats of the time signature. */
function fillOf(song: SongModel, trackIndex: number, barIndex: number) {
  const meter = barFillMeter(song, { trackIndex, barIndex, voiceIndex: 0, beatIndex: 0, string: 1 });
  return meter && { current: meter.current, capacity: meter.capacity, status: meter.status };
}

/** Everything that the beat has, save where imported stems point. */
const describeBeat = ({ computedBeamDirection: _, ...beat }: BeatModel, track: TrackModel) => ({
  ...beat,
  dots: beat.dots ?? 0,
  tuplet: beat.tuplet ?? null,
  isRest: beat.isRest ?? false,
  dynamics: beat.chosenDynamics ?? beat.dynamics ?? null,
  text: beat.text ?? null,
  chord: beat.chord?.name ?? null,
  notes: beat.notes.map((note) => describeNote(note, track)),
});

/** The note, with its MIDI number or the name of its drum. */
function describeNote(note: NoteModel, { percussionArticulations }: TrackModel) {
  if (isPitchedNote(note)) return { ...note, midi: midiNumberOf(note) };
  if (!isPercussionNote(note)) return note;
  return { ...note, articulationName: percussionArticulations?.[note.articulation]?.elementType ?? null };
}

/** What is to be drawn: all tracks unless one is named, and from the first bar on. */
interface ImageRange {
  readonly trackIndex: number | undefined;
  readonly fromBar: number | undefined;
  readonly toBar: number | undefined;
  readonly scale: number;
}

/** The song as JSON, and which part of it the main process draws. */
export function scoreImageRequestPayload(song: SongModel, range: ImageRange): ToolPayload {
  const { trackIndex, fromBar = 0, toBar = fromBar + MAX_BARS - 1, scale } = range;
  const track = trackIndex === undefined ? undefined : song.tracks[trackIndex];
  if (trackIndex !== undefined && !track) return { text: missingTrackText(song, trackIndex), isError: true };
  const songBarCount = song.masterBars.length;
  if (songBarCount === 0) return { text: "the song has no bars", isError: true };

  const last = songBarCount - 1;
  const from = Math.min(fromBar, last);
  const to = Math.min(toBar, last);
  const request: ScoreImageRequest = {
    render: {
      tracks: trackIndex === undefined ? "all" : [trackIndex],
      startBar: from + 1,
      barCount: to - from + 1,
      scale,
      caption: `${song.title} — ${track?.name ?? "all tracks"}, bars ${from + 1}-${to + 1}`,
    },
    scope: {
      trackIndex: trackIndex ?? null,
      fromBar: from,
      toBar: to,
      scale,
      songBarCount,
      truncated: to < last,
    },
  };
  return { text: JSON.stringify(song), data: { ...request } };
}

export function validationPayload({ model, importWarnings }: ReadContext): ToolPayload {
  const issues = validateSong(model);
  const errorCount = validationErrors(issues).length;
  const warningCount = issues.length - errorCount;
  const imports = importWarnings.length > 0 ? ` / ${importWarnings.length} import warning kind(s)` : "";
  return {
    text:
      issues.length === 0 && !imports
        ? "no validation errors or warnings"
        : `validation: ${errorCount} error(s) / ${warningCount} warning(s)${imports}`,
    data: {
      errorCount,
      warningCount,
      issues: issues.map(describeIssue),
      importWarnings: importWarnings.map(describeWarning),
    },
  };
}

export async function exportWarningsPayload({ previewExportWarnings }: ReadContext): Promise<ToolPayload> {
  const warnings = await previewExportWarnings();
  const total = warnings.reduce((sum, { count }) => sum + count, 0);
  return {
    text:
      warnings.length === 0
        ? "nothing is lost when exporting to .gp"
        : `${warnings.length} kind(s) of loss when exporting to .gp (${total} occurrence(s) in total)`,
    data: { warnings: warnings.map(describeWarning) },
  };
}

export const countNotes = (voices: readonly VoiceModel[]): number =>
  voices.flatMap(({ beats }) => beats).reduce((count, { notes }) => count + notes.length, 0);

/** The bars that are too short or too long in the second song, and were not so in the first; null when there are none. */
export function unfilledBars(before: SongModel, after: SongModel): string | null {
  const unfilled = scanBarFill(before);
  // Bars may have moved, and their voices may have changed in other things than their length.
  const moved = new Map(unfilled.map((entry) => [voiceAt(before, entry), entry.capacityTicks]));
  const known = new Set(unfilled.map((entry) => JSON.stringify(entry)));
  const news = scanBarFill(after).filter(
    (entry) => moved.get(voiceAt(after, entry)) !== entry.capacityTicks && !known.has(JSON.stringify(entry)),
  );
  if (news.length === 0) return null;
  const texts = news.slice(0, MAX_NAMED).map((entry) => {
    const { current, capacity } = barFillMeter(after, { ...entry, beatIndex: 0, string: 1 })!;
    const voice = entry.voiceIndex > 0 ? `, voiceIndex ${entry.voiceIndex}` : "";
    const place = `trackIndex ${entry.trackIndex}, barIndex ${entry.barIndex}${voice}`;
    return `${place} now has ${Number(current.toFixed(3))} of ${capacity} beats`;
  });
  return someOf(texts, news.length);
}

const MAX_NAMED = 5;

/** The first few, and how many more there are. */
export const someOf = (texts: readonly string[], count = texts.length): string =>
  texts.slice(0, MAX_NAMED).join("; ") + (count > MAX_NAMED ? `; and ${count - MAX_NAMED} more` : "");

export const describeIssue = ({ severity, code, params, location }: ValidationIssue) => ({
  severity,
  code,
  message: aiLabel(`validation.${code}`, params),
  params: params ?? null,
  location: location ?? null,
});

export const describeWarning = ({ category, code, params, count, sampleLocations }: ConversionWarning) => ({
  category,
  code,
  message: aiLabel(`warning.${code}`, params),
  params: params ?? null,
  count,
  sampleLocations,
});
