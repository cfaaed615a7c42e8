/*
 * Lists the tools that read the open song as plain data; the entries hold no handler. Only
 * getBarRange declares arguments, built from the shared field schemas.
 */
import { barRange, trackIndex } from "./fields.ts";
import type { WindowToolEntry } from "./window-tools.ts";

/**
 * The texts send the client from one tool to another by name, as getTracksSummary does to setFret,
 * so a renamed tool has to be renamed in them too. The Claude Desktop extension takes a call whose
 * name starts with "get" as a read of the song, so a reading tool needs that prefix to count as
 * one there.
 */
export const readTools: readonly WindowToolEntry[] = [
  {
    name: "getSongMetadata",
    title: "Get song info",
    description:
      "Returns the title, artist, tempo, track count, bar count and unsaved state of the open song. " +
      "Call this first, before editing.",
  },
  {
    name: "getTracksSummary",
    title: "Get track list",
    description:
      "Returns the index, name, kind, tuning and bar count of each track. The kind decides which tool writes " +
      "notes: setFret for strings (fretted tablature), addPitchedNote for pitched (pitched staff), " +
      "addPercussionNote for percussion.",
  },
  {
    name: "getValidation",
    title: "Get validation results",
    description:
      "Returns the validation errors and warnings of the song, and the conversion warnings of a .gp import. " +
      "Use it after writing to confirm that the edits are sound.",
  },
  {
    name: "getBarRange",
    title: "Get bar range",
    description:
      "Returns the contents of a range of bars on one track: beats, note values, notes, techniques, and how full " +
      "each bar is. At most 32 bars per request. All indexes are 0-based.",
    input: { trackIndex, ...barRange },
  },
  {
    name: "getExportWarnings",
    title: "Check .gp export loss",
    description:
      "Returns what exporting to a .gp file would lose or alter as the song stands. Check it before exportGp.",
  },
];
