import { type BarModel, MAX_VOICES } from "../records/bar.ts";
import type { NoteModel } from "../records/note.ts";
import type { SongModel } from "../records/song.ts";
import type { PedalboardModel, PedalSlotModel, TrackKind, TrackModel } from "../records/track.ts";
import { trackKind } from "../tracks.ts";
import { isIntegerInRange, isNumberInRange, isRecord, remember } from "../values.ts";
import { type IssueList, type IssueLocation, issueList, shown, type ValidationIssue } from "./issues.ts";
import { type NoteRules, validateBeat } from "./notes.ts";

export function validateTracks(song: SongModel, issues: IssueList): void {
  const validateStaffGroup = staffGroupChecks(song.tracks);
  song.tracks.forEach((track, trackIndex) => {
    const kind = trackKind(track);
    if (!validateTuning(track, trackIndex, issues)) return;
    validateTrackShape(track, kind, trackIndex, issues);
    validateSystemsLayout(track, { trackIndex }, issues);
    validateSystemBreaks(track, song.masterBars.length, { trackIndex }, issues);
    if (track.pedalboard !== undefined && !isPedalboardModel(track.pedalboard)) {
      issues.error("invalid-pedalboard", undefined, { trackIndex });
    }
    validateStaffGroup(trackIndex, issues);
    validateStringSettings(track, kind, trackIndex, issues);
    for (const { severity, code, params, location } of issuesInBars(track)) {
      issues[severity](code, params, { ...location, trackIndex });
    }
  });
}

/**
 * What is wrong in the bars of a track, as if it were the song's first. Most edits leave all tracks but one as they were,
 * and those are not read again.
 */
const issuesInBars = remember((track: TrackModel): readonly ValidationIssue[] => {
  const found: ValidationIssue[] = [];
  const issues = issueList(found);
  const noteRules = {
    kind: trackKind(track),
    stringCount: track.tuning?.length ?? 0,
    articulationCount: track.percussionArticulations?.length ?? 0,
  };
  track.bars.forEach((bar, barIndex) => {
    validateBar(bar, noteRules, { trackIndex: 0, barIndex }, issues);
  });
  validateSustainSequence(track, 0, issues);
  validateConnections(track, 0, issues);
  return found;
});

/** Whether it is clear what kind of notes the track holds; otherwise nothing else of it can be judged. */
function validateTuning(track: TrackModel, trackIndex: number, issues: IssueList): boolean {
  if (track.tuning === undefined) return true;
  const isEmpty = track.tuning.length === 0;
  if (!isEmpty && !track.isPercussion) return true;
  issues.error(isEmpty ? "empty-tuning" : "percussion-with-tuning", { track: track.name }, { trackIndex });
  return false;
}

function validateTrackShape(track: TrackModel, kind: TrackKind, trackIndex: number, issues: IssueList): void {
  const error = (code: string, params?: Record<string, string | number>): void =>
    issues.error(code, { track: track.name, ...params }, { trackIndex });

  const kit = track.percussionArticulations;
  if (kind === "percussion") {
    if (track.midiProgram !== 0) error("percussion-program");
    const { capo, transposition, displayTransposition } = track;
    if ([capo, transposition, displayTransposition].some((value) => value !== undefined)) {
      error("percussion-track-attrs");
    }
    if (!kit) error("percussion-no-articulations");
    const bad = kit?.find(
      ({ id, staffLine, outputMidiNumber }) =>
        !Number.isInteger(id) || !Number.isInteger(staffLine) || !isIntegerInRange(outputMidiNumber, 0, 127),
    );
    if (bad) error("invalid-articulation", { id: shown(bad.id) });
  } else if (kit) {
    error("articulations-on-melodic");
  }
  if (kind !== "strings" && track.showTablature !== undefined) error("tablature-on-non-strings");
  if (kind === "pitched" && track.capo !== undefined) error("capo-on-pitched");
  const lines = track.standardNotationLineCount;
  if (lines !== undefined && !isIntegerInRange(lines, 1, 20)) {
    error("invalid-line-count", { lines: shown(lines) });
  }
}

function validateStringSettings(
  track: TrackModel,
  kind: TrackKind,
  trackIndex: number,
  issues: IssueList,
): void {
  const { autoLetRing, capo, name } = track;
  if (kind !== "strings") {
    if (autoLetRing) issues.error("auto-let-ring-non-string", { track: name }, { trackIndex });
  } else if (capo !== undefined && !isNumberInRange(capo, 0, 12)) {
    issues.error("invalid-capo", { track: name, capo: shown(capo) }, { trackIndex });
  }
}

/** The check of one track's place in its staff group. Each group's head is written out only once. */
function staffGroupChecks(tracks: readonly TrackModel[]): (trackIndex: number, issues: IssueList) => void {
  const heads: TrackModel[] = [];
  for (const track of tracks) heads.push(track.staffOfPrevious ? (heads.at(-1) ?? track) : track);
  const headValues = new Map<TrackModel, GroupValues>();

  return (trackIndex, issues) => {
    const track = tracks[trackIndex]!;
    if (trackIndex === 0 && track.staffOfPrevious) {
      issues.error("orphan-staff", undefined, { trackIndex });
      return;
    }
    if (track.isPercussion && (track.staffOfPrevious || tracks[trackIndex + 1]?.staffOfPrevious)) {
      issues.error("percussion-multi-staff", { track: track.name }, { trackIndex });
    }
    if (!track.staffOfPrevious) return;
    const head = heads[trackIndex]!;
    const expected = headValues.get(head) ?? groupValues(head);
    headValues.set(head, expected);
    const own = groupValues(track);
    const attribute = GROUP_ATTRIBUTES.find((name) => own[name] !== expected[name]);
    if (attribute) issues.error("staff-group-mismatch", { track: track.name, attribute }, { trackIndex });
  };
}

/** What the staves of one instrument have in common. */
const GROUP_ATTRIBUTES = [
  "name",
  "shortName",
  "color",
  "midiProgram",
  "volume",
  "balance",
  "isMute",
  "isSolo",
  "systemsLayout",
  "defaultSystemsLayout",
  "isVisibleOnMultiTrack",
  "systemBreaks",
  "pedalboard",
] as const satisfies readonly (keyof TrackModel)[];

type GroupValues = Readonly<Record<(typeof GROUP_ATTRIBUTES)[number], string | undefined>>;

const groupValues = (track: TrackModel): GroupValues =>
  Object.fromEntries(GROUP_ATTRIBUTES.map((name) => [name, JSON.stringify(track[name])])) as GroupValues;

/*
 * Bars: the pedal, and notes that lead from one to the next.
 */

function validateBar(
  bar: BarModel,
  rules: NoteRules,
  location: { trackIndex: number; barIndex: number },
  issues: IssueList,
): void {
  const { trackIndex, barIndex } = location;
  const { length: voices } = bar.voices;
  if (voices === 0) {
    issues.error("no-voices", undefined, location);
    return;
  }
  if (voices > MAX_VOICES) issues.error("too-many-voices", { voices, max: MAX_VOICES }, location);
  validateSustainMarks(bar, location, issues);
  bar.voices.forEach((voice, voiceIndex) => {
    voice.beats.forEach((beat, beatIndex) => {
      validateBeat(beat, rules, { trackIndex, barIndex, voiceIndex, beatIndex }, issues);
    });
  });
}

/** The marks of one bar: each is a mark, and none stands before the one it follows. */
function validateSustainMarks(
  { sustainPedals }: BarModel,
  location: { trackIndex: number; barIndex: number },
  issues: IssueList,
): void {
  let previous = 0;
  const isSound = sustainPedals?.every(({ position, type }) => {
    const isNext = (type === "down" || type === "up") && isNumberInRange(position, previous, 1);
    previous = position;
    return isNext;
  });
  if (isSound === false) issues.error("invalid-sustain-pedal", undefined, location);
}

/** The marks of the whole track go down, up, down, up. */
function validateSustainSequence(track: TrackModel, trackIndex: number, issues: IssueList): void {
  let isDown = false;
  const barIndex = track.bars.findIndex((bar) =>
    bar.sustainPedals?.some(({ type }) => {
      if ((type === "down") === isDown) return true;
      isDown = !isDown;
      return false;
    }),
  );
  if (barIndex >= 0) issues.error("sustain-pedal-sequence", undefined, { trackIndex, barIndex });
}

/** Hammer-ons lead to a later note on their string and ties come from an earlier one, in the same voice. */
function validateConnections(track: TrackModel, trackIndex: number, issues: IssueList): void {
  for (const [voiceIndex, { connected, first, last }] of stringsByVoice(track).entries()) {
    for (const { note, barIndex, beatIndex, order } of connected) {
      const location = { trackIndex, barIndex, voiceIndex, beatIndex };
      if (note.hammerPullToNext && last.get(note.string!) === order) {
        issues.warning("dangling-hammer", undefined, location);
      }
      if (note.tiedToPrevious && first.get(note.string!) === order) {
        issues.warning("dangling-tie", undefined, location);
      }
    }
  }
}

function stringsByVoice(track: TrackModel): readonly VoiceStrings[] {
  const byVoice: VoiceStrings[] = [];
  track.bars.forEach((bar, barIndex) => {
    bar.voices.forEach(({ beats }, voiceIndex) => {
      byVoice[voiceIndex] ??= { connected: [], first: new Map(), last: new Map(), beatCount: 0 };
      const voice = byVoice[voiceIndex]!;
      beats.forEach(({ notes }, beatIndex) => {
        const order = voice.beatCount;
        voice.beatCount += 1;
        for (const note of notes) {
          if (note?.string === undefined) continue;
          if (!voice.first.has(note.string)) voice.first.set(note.string, order);
          voice.last.set(note.string, order);
          if (note.hammerPullToNext || note.tiedToPrevious) {
            voice.connected.push({ note, barIndex, beatIndex, order });
          }
        }
      });
    });
  });
  return byVoice;
}

/** A note on a string, with its beat and that beat's order in the voice. */
interface Strung {
  readonly note: NoteModel;
  readonly barIndex: number;
  readonly beatIndex: number;
  readonly order: number;
}

/** For each voice, all its bars in one line: the notes on strings that a hammer-on or tie connects. */
interface VoiceStrings {
  readonly connected: Strung[];
  /** Where each string sounds first and last. */
  readonly first: Map<number, number>;
  readonly last: Map<number, number>;
  beatCount: number;
}

/*
 * What the song and its tracks have in common.
 */

/** The fields by which the song and each track break their bars into systems. */
type Layout = Pick<SongModel, "defaultSystemsLayout" | "systemsLayout" | "systemBreaks">;

export function validateSystemsLayout(layout: Layout, location: IssueLocation, issues: IssueList): void {
  const { defaultSystemsLayout: bars, systemsLayout } = layout;
  if (bars !== undefined && !isIntegerInRange(bars, 1)) {
    issues.error("invalid-default-systems-layout", { bars: shown(bars) }, location);
  }
  if (systemsLayout && !systemsLayout.every((count) => isIntegerInRange(count, 1))) {
    issues.error("invalid-systems-layout", undefined, location);
  }
}

export function validateSystemBreaks(
  { systemBreaks }: Layout,
  barCount: number,
  location: IssueLocation,
  issues: IssueList,
): void {
  let previous = 0;
  const isSound = systemBreaks?.every((bar) => {
    const isNext = isIntegerInRange(bar, previous + 1, barCount - 1);
    previous = bar;
    return isNext;
  });
  if (isSound === false) issues.error("invalid-system-breaks", undefined, location);
}

/*
 * Whether stored pedalboards have the right form. A type or model that this program does not know passes:
 * a song from a later version keeps its pedals.
 */

/** Whether the value holds a board under each of its keys, whatever sounds the keys name. */
export const isPedalboardsRecord = (value: unknown): value is Readonly<Record<string, PedalboardModel>> =>
  isRecord(value) &&
  Object.entries(value).every(([sound, board]) => sound !== "" && isPedalboardModel(board));

export function isPedalboardModel(value: unknown): value is PedalboardModel {
  if (!isRecord(value)) return false;
  const chain = value.chain;
  return (
    Array.isArray(chain) &&
    chain.every(isPedalSlotModel) &&
    new Set(chain.map((slot) => slot.id)).size === chain.length
  );
}

export const isPedalSlotModel = (value: unknown): value is PedalSlotModel =>
  isRecord(value) &&
  isName(value.id) &&
  isName(value.type) &&
  isName(value.model) &&
  typeof value.bypass === "boolean" &&
  isRecord(value.params) &&
  Object.values(value.params).every(Number.isFinite);

const isName = (value: unknown): boolean => typeof value === "string" && value !== "";
