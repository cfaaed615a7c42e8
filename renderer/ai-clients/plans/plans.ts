/*
 * Turns a tool's name and its raw arguments into a plan, by way of one table with a planner for
 * each tool. The arguments are made a record first, so planners can take fields from them even
 * when the client sent null or a bare value. Edits are planned by imported planners; ranges, score
 * images, exports and the replacing of the whole document are planned here. A planner only checks
 * and describes: reads are functions that get their context later, and app actions are plain data
 * for whoever carries them out.
 */
import type { WindowTool } from "@quavrelle/bridge";
import {
  formatIssueForLog,
  isNumberInRange,
  isRecord,
  type SongModel,
  validateSong,
  validationErrors,
  withKnownFields,
} from "@quavrelle/model";
import { renderAsciiTab } from "../ascii-tab.ts";
import {
  type BarRange,
  barRangePayload,
  describeIssue,
  exportWarningsPayload,
  MAX_BARS,
  scoreImageRequestPayload,
  songDocumentPayload,
  songMetadataPayload,
  tracksSummaryPayload,
  validationPayload,
} from "../reading.ts";
import {
  planAddPercussionNote,
  planAddPitchedNote,
  planAddTrack,
  planDeleteBar,
  planInsertBar,
  planInsertBeat,
  planSetBend,
  planSetFret,
  planSetKeySignature,
  planSetNoteEffects,
  planSetSongInfo,
  planSetTimeSignature,
  planSetTuning,
} from "./edits.ts";
import {
  type Args,
  app,
  asRecord,
  type ExportAction,
  invalid,
  invalidArgs,
  type Planner,
  type PlanOptions,
  read,
  readIndex,
  type ToolPlan,
} from "./plan.ts";

/** Works out what a call asks for, without touching the song. */
export const planForTool = (tool: string, args: unknown, options: PlanOptions): ToolPlan =>
  Object.hasOwn(PLANNERS, tool)
    ? PLANNERS[tool as WindowTool](asRecord(args), options)
    : invalid("unknown-tool", `unknown tool: ${tool}`);

/** A planner for each tool that the window carries out; `main/ai-clients` tells clients what they are called with. */
const PLANNERS: Readonly<Record<WindowTool, Planner>> = {
  // Hands over the function itself, so the song is read when the plan is carried out and not when
  // it is made.
  readSongDocument: () => read(songDocumentPayload),
  readSongAscii: planRange((range) => read(({ model }) => ({ text: renderAsciiTab(model, range) }))),
  readScoreImageRequest: planReadScoreImageRequest,
  getSongMetadata: () => read(songMetadataPayload),
  getTracksSummary: () => read(tracksSummaryPayload),
  getValidation: () => read(validationPayload),
  getBarRange: planRange((range) => read(({ model }) => barRangePayload(model, range))),
  getExportWarnings: () => read(exportWarningsPayload),

  setSongInfo: planSetSongInfo,
  addTrack: planAddTrack,
  setFret: planSetFret,
  addPitchedNote: planAddPitchedNote,
  addPercussionNote: planAddPercussionNote,
  insertBeat: planInsertBeat,
  setTimeSignature: planSetTimeSignature,
  setKeySignature: planSetKeySignature,
  insertBar: planInsertBar,
  deleteBar: planDeleteBar,
  setTuning: planSetTuning,
  setNoteEffects: planSetNoteEffects,
  setBend: planSetBend,
  undo: () => ({ ok: true, plan: { kind: "undo" } }),
  redo: () => ({ ok: true, plan: { kind: "redo" } }),

  save: () => app({ kind: "save" }),
  exportGp: planExportPath("exportGp", ".gp"),
  exportMidi: planExportPath("exportMidi", ".mid"),
  exportAudio: planExportPath("exportAudio", ".wav"),
  replaceDocument: planReplaceDocument,
};

/** Bars of one track. */
function planRange(plan: (range: BarRange) => ToolPlan): Planner {
  // `planRange` and `planExportPath` are called while `PLANNERS` is being built, further up. They
  // work there because function declarations are hoisted; as `const` arrows they would throw when
  // the module loads.
  return (args) => {
    const trackIndex = readIndex(args.trackIndex);
    const fromBar = readIndex(args.fromBar);
    const toBar = readIndex(args.toBar);
    // Compares with undefined because 0 is a valid index and would fail a truthiness test.
    if (trackIndex === undefined || fromBar === undefined || toBar === undefined)
      return invalidArgs("trackIndex / fromBar / toBar must be integers >= 0");
    if (fromBar > toBar) return invalidArgs(REVERSED_TEXT);
    // Both ends belong to the range: bars 4 to 4 differ by 0 and are one bar. A difference of
    // `MAX_BARS` would thus be one bar too many.
    if (toBar - fromBar >= MAX_BARS)
      return invalidArgs(`at most ${MAX_BARS} bars per call; split the range into several calls`);
    return plan({ trackIndex, fromBar, toBar });
  };
}

/**
 * Read only when a planner runs, by which time the module has been evaluated, so it may stand
 * below `PLANNERS`.
 */
const REVERSED_TEXT = "fromBar must be <= toBar";

function planReadScoreImageRequest(args: Args): ToolPlan {
  // Null counts as not given.
  const [track, from, to] = [
    args.trackIndex ?? undefined,
    args.fromBar ?? undefined,
    args.toBar ?? undefined,
  ];
  const trackIndex = readIndex(track);
  const fromBar = readIndex(from);
  const toBar = readIndex(to);
  const scale = args.scale ?? 1;
  // `readIndex` gives undefined both for a missing value and for a bad one; comparing with what
  // was sent tells them apart. Missing: undefined equals undefined and passes. "2" as text:
  // undefined differs from "2" and is refused.
  if (trackIndex !== track) return invalidArgs("trackIndex must be an integer >= 0");
  if (!isNumberInRange(scale, 0.5, 2)) return invalidArgs("scale must be a number between 0.5 and 2");
  if (fromBar !== from || toBar !== to) return invalidArgs("fromBar / toBar must be integers >= 0");
  // A missing start counts as bar 0 for these two checks only, so `toBar` 5 alone is measured as
  // six bars. The payload still gets undefined. Without `toBar` no length is checked here.
  if (toBar !== undefined && (fromBar ?? 0) > toBar) return invalidArgs(REVERSED_TEXT);
  if (toBar !== undefined && toBar - (fromBar ?? 0) >= MAX_BARS)
    return invalidArgs(`at most ${MAX_BARS} bars per image; split the range into several calls`);
  return read(({ model }) => scoreImageRequestPayload(model, { trackIndex, fromBar, toBar, scale }));
}

function planExportPath(kind: ExportAction["kind"], extension: ".gp" | ".mid" | ".wav"): Planner {
  return ({ path, overwrite = false }) => {
    // Trimming serves the test for blank paths only; the path goes on as it was given.
    if (typeof path !== "string" || path.trim() === "")
      return invalidArgs("path must be an absolute path to write to");
    if (!isAbsolutePath(path)) return invalidArgs(`path must be absolute: ${path}`);
    // Upper and lower case count the same, so "/a/Song.GP" passes for ".gp".
    if (!path.toLowerCase().endsWith(extension)) return invalidArgs(`path must end with ${extension}`);
    if (typeof overwrite !== "boolean") return invalidArgs("overwrite must be true or false");
    return app({ kind, path, overwrite });
  };
}

/** On any system: "/a", "C:\a", "C:/a" or "\\server\a". The main process knows which one it runs on. */
const isAbsolutePath = (path: string): boolean => /^(\/|[a-z]:[\\/]|\\\\)/i.test(path);

/**
 * Both limits are tested before `validateSong`, so an oversized song is turned away without being
 * validated.
 */
const MAX_BEATS = 20_000;
/**
 * Needs a limit of its own: a track without bars adds nothing to the count of beats.
 */
const MAX_TRACKS = 1000;

/** A song that needs repairs is refused, too: they would drop notes that the client believes to be there. */
function planReplaceDocument({ confirm, song }: Args): ToolPlan {
  // Only the boolean true will do; "true" or 1 is refused.
  if (confirm !== true)
    return invalidArgs(
      "replaceDocument discards the undo history; pass confirm: true to proceed (use the per-edit tools for partial changes)",
    );
  if (!isRecord(song))
    return invalidArgs("song must be an object shaped like the model in a .quavrelle file");
  if (hasUnsafeKey(song)) return invalidArgs("song contains a forbidden key (__proto__)");
  // The song isn't validated yet, so the count has to cope with any shape. A bar whose two voices
  // hold 0 and 3 beats counts as 1 + 3 = 4.
  const beatCount = countBeats(song);
  if (beatCount > MAX_BEATS)
    return invalidArgs(
      `song has too many beats (${beatCount}; limit ${MAX_BEATS}); split the song or use the per-edit tools`,
    );
  const trackCount = listIn("tracks")(song).length;
  if (trackCount > MAX_TRACKS)
    return invalidArgs(`song has too many tracks (${trackCount}; limit ${MAX_TRACKS})`);
  const errors = validationErrors(validateSong(song));
  if (errors.length > 0) {
    // With seven errors the message gives the number 7 but spells out the first three, which keeps
    // it short.
    const texts = errors
      .slice(0, 3)
      .map((issue) => `${formatIssueForLog(issue)} ${describeIssue(issue).message}`);
    return invalidArgs(
      `song has ${errors.length} validation error(s) and was not applied: ${texts.join(" / ")}`,
    );
  }
  // The cast holds only because validation has found no errors by now. Unknown fields don't refuse
  // the song: they are dropped, and their paths go along as `leftOut`.
  const { song: known, unknown } = withKnownFields(song as unknown as SongModel);
  return app({ kind: "replaceDocument", song: known, leftOut: unknown });
}

/** Looks at any depth, however deep that is. */
function hasUnsafeKey(value: unknown): boolean {
  // A list of its own instead of recursion, so deep nesting can't overflow the call stack. The
  // value must not contain itself, or the list would never run empty.
  const waiting = [value];
  while (waiting.length > 0) {
    const next = waiting.pop();
    if (typeof next !== "object" || next === null) continue;
    // Looks for an own key, as parsed JSON can have one. The `in` operator would find the
    // inherited accessor on ordinary objects and refuse them all.
    if (Object.hasOwn(next, "__proto__")) return true;
    for (const child of Object.values(next)) waiting.push(child);
  }
  return false;
}

const listIn =
  (field: string) =>
  (value: unknown): readonly unknown[] => {
    // Anything that isn't an object or has no such array reads as an empty list, so the counts
    // skip malformed parts and leave them to validation.
    const list = asRecord(value)[field];
    return Array.isArray(list) ? list : [];
  };

/** An empty voice counts as well: it takes its place in the score. */
const countBeats = (song: unknown): number =>
  listIn("tracks")(song)
    .flatMap(listIn("bars"))
    .flatMap(listIn("voices"))
    .reduce((count: number, voice) => count + Math.max(1, listIn("beats")(voice).length), 0);
