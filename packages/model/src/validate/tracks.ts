import { isIntegerInRange, isNumberInRange } from "../plain-values.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackKind, TrackModel } from "../records/track.ts";
import { trackKind } from "../tracks/track-kind.ts";
import { validateBar } from "./bar.ts";
import { validateConnections } from "./connections.ts";
import { type IssueList, shown } from "./issue-list.ts";
import { validateSystemBreaks, validateSystemsLayout } from "./layout.ts";
import { isPedalboardModel } from "./pedalboard-checks.ts";
import { staffGroupChecks } from "./staff-groups.ts";
import { validateSustainSequence } from "./sustain.ts";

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

    const noteRules = {
      kind,
      stringCount: track.tuning?.length ?? 0,
      articulationCount: track.percussionArticulations?.length ?? 0,
    };
    track.bars.forEach((bar, barIndex) => {
      validateBar(bar, noteRules, { trackIndex, barIndex }, issues);
    });
    validateSustainSequence(track, trackIndex, issues);
    validateConnections(track, trackIndex, issues);
  });
}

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
