/*
 * Answers questions about the song as a whole: its document, its heading, its tracks, its faults,
 * and what an export would lose. The builders work from a ReadContext taken beforehand and do not
 * touch the store themselves. Most give a short text and the data behind it, computed from the
 * same values so that the two agree.
 */
import type { ToolPayload } from "@quavrelle/bridge";
import { type TrackModel, trackKind, validateSong, validationErrors } from "@quavrelle/model";
import { describeIssue, describeWarning } from "./issues.ts";
import type { ReadContext } from "./read-context.ts";

/*
 * The song as a whole: a summary in words, and what it says as data.
 */

export const songDocumentPayload = ({ model }: ReadContext): ToolPayload => ({
  text: JSON.stringify(model, null, 2),
});

export function songMetadataPayload({ model, dirty, filePath, canUndo, canRedo }: ReadContext): ToolPayload {
  const { title, subtitle, artist, album, words, music, tempoBpm, tempoLabel, tracks, masterBars } = model;
  // These may be undefined, and JSON would drop such keys; below they become null, so the client
  // sees that the text is not set.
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

export function tracksSummaryPayload({ model }: ReadContext): ToolPayload {
  // The index is the track's position in the model, the same number that a bar range takes as
  // trackIndex.
  const tracks = model.tracks.map((track, index) => ({
    index,
    name: track.name,
    kind: trackKind(track),
    midiProgram: track.midiProgram,
    tuning: track.tuning ?? null,
    capo: track.capo ?? 0,
    barCount: track.bars.length,
    volume: track.volume ?? null,
    balance: track.balance ?? null,
    isMute: track.isMute ?? false,
    isSolo: track.isSolo ?? false,
    autoLetRing: track.autoLetRing ?? false,
    staffOfPrevious: track.staffOfPrevious ?? false,
    percussionArticulations: percussionArticulationNames(track),
  }));
  const lines = tracks.map(
    ({ index, name, kind, barCount }) => `${index}: ${name} (${kind}, ${barCount} bars)`,
  );
  // Without tracks the joined text is empty, and the fallback speaks instead.
  return { text: lines.join("\n") || "no tracks", data: { tracks } };
}

/**
 * Percussion notes refer to this list by position, so the index is written before each name. An
 * empty elementType also becomes "unnamed"; a track without a list gives null.
 */
const percussionArticulationNames = ({ percussionArticulations }: TrackModel): readonly string[] | null =>
  percussionArticulations?.map(({ elementType }, index) => `${index}: ${elementType || "unnamed"}`) ?? null;

export function validationPayload({ model, importWarnings }: ReadContext): ToolPayload {
  const issues = validateSong(model);
  const errorCount = validationErrors(issues).length;
  // Whatever is not an error counts as a warning: 3 issues with 1 error give 2 warnings.
  const warningCount = issues.length - errorCount;
  // Stays empty without import warnings, and the test below relies on that. With 2 kinds and no
  // issues the text reads "validation: 0 error(s) / 0 warning(s) / 2 import warning kind(s)".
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
  // Called apart from its context, which works because readContext supplies an arrow function.
  // That function holds the model of the moment when the context was read, so later edits do not
  // count. If it rejects, so does this call.
  const warnings = await previewExportWarnings();
  // Each warning stands for a kind and carries its own count: kinds with counts 3 and 2 read as 2
  // kinds, 5 occurrences.
  const total = warnings.reduce((sum, { count }) => sum + count, 0);
  return {
    text:
      warnings.length === 0
        ? "nothing is lost when exporting to .gp"
        : `${warnings.length} kind(s) of loss when exporting to .gp (${total} occurrence(s) in total)`,
    data: { warnings: warnings.map(describeWarning) },
  };
}
