import type { WindowTool } from "@quavrelle/bridge";
import {
  exportWarningsPayload,
  songDocumentPayload,
  songMetadataPayload,
  tracksSummaryPayload,
  validationPayload,
} from "../reading/song.ts";
import { planExportPath, planReplaceDocument, planSave } from "./app-actions.ts";
import { asRecord } from "./arguments.ts";
import { planAddPercussionNote, planAddPitchedNote, planInsertBeat, planSetFret } from "./notes.ts";
import { invalid, type Planner, type PlanOptions, read, type ToolPlan } from "./plan.ts";
import { planGetBarRange, planReadScoreImageRequest, planReadSongAscii } from "./ranges.ts";
import { planAddTrack, planSetSongInfo } from "./song.ts";
import {
  planDeleteBar,
  planInsertBar,
  planSetKeySignature,
  planSetTimeSignature,
  planSetTuning,
} from "./structure.ts";
import { planSetBend, planSetNoteEffects } from "./techniques.ts";

const PLANNERS: Readonly<Record<WindowTool, Planner>> = {
  readSongDocument: () => read(songDocumentPayload),
  readSongAscii: planReadSongAscii,
  readScoreImageRequest: planReadScoreImageRequest,
  getSongMetadata: () => read(songMetadataPayload),
  getTracksSummary: () => read(tracksSummaryPayload),
  getValidation: () => read(validationPayload),
  getBarRange: planGetBarRange,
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

  save: planSave,
  exportGp: planExportPath("exportGp", ".gp"),
  exportMidi: planExportPath("exportMidi", ".mid"),
  exportAudio: planExportPath("exportAudio", ".wav"),
  replaceDocument: planReplaceDocument,
};

/** Works out what a call asks for, without touching the song. */
export const planForTool = (tool: string, args: unknown, options: PlanOptions): ToolPlan =>
  Object.hasOwn(PLANNERS, tool)
    ? PLANNERS[tool as WindowTool](asRecord(args), options)
    : invalid("unknown-tool", `unknown tool: ${tool}`);
