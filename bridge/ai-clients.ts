import type { ScoreImageOptions } from "./print.ts";

/** What an AI client may choose from, in the order that it sees. The values are the song's own. */
export const toolChoices = {
  noteValues: ["whole", "half", "quarter", "eighth", "sixteenth", "thirtySecond", "sixtyFourth"],
  trackPresets: ["standard", "dropD", "sevenString", "bass", "drums", "piano", "grandPiano"],
  denominators: [1, 2, 4, 8, 16, 32],
  modes: ["major", "minor"],
  /** What becomes of notes when a new tuning has fewer strings. */
  outOfRange: ["delete", "clamp"],
  /** Techniques that are on or off. */
  flags: ["tie", "hammerPull", "palmMute", "letRing", "dead", "ghost", "staccato", "tapping"],
  harmonics: ["natural", "artificial", "pinch", "tap", "semi", "feedback"],
  vibratos: ["slight", "wide"],
  accents: ["normal", "heavy", "tenuto"],
  slides: ["shift", "legato"],
  bendTypes: ["bend", "bendRelease", "prebend", "prebendRelease", "hold", "release", "prebendBend", "custom"],
} as const;

/** What the document window does for AI clients. */
export type WindowTool =
  | "readSongDocument"
  | "readSongAscii"
  | "readScoreImageRequest"
  | "getSongMetadata"
  | "getTracksSummary"
  | "getValidation"
  | "getBarRange"
  | "getExportWarnings"
  | "setSongInfo"
  | "addTrack"
  | "setFret"
  | "addPitchedNote"
  | "addPercussionNote"
  | "insertBeat"
  | "undo"
  | "redo"
  | "setTimeSignature"
  | "setKeySignature"
  | "insertBar"
  | "deleteBar"
  | "setTuning"
  | "setNoteEffects"
  | "setBend"
  | "save"
  | "exportGp"
  | "exportMidi"
  | "exportAudio"
  | "replaceDocument";

/** A tool call of an AI client, for the document window to carry out. */
export interface ToolRequest {
  id: number;
  /** Whose call it is. */
  client: string;
  /** It has read of a song before, perhaps while the program last ran. */
  hasRead?: boolean;
  tool: WindowTool;
  args: Record<string, unknown>;
  /** The user wants to approve edits first. */
  requireApproval?: true;
  /** Comes with `requireApproval`: the approval must settle within this many milliseconds. */
  approvalBudgetMs?: number;
}

export interface ToolPayload {
  text: string;
  data?: Record<string, unknown>;
  /** A refusal that is still a normal answer. */
  isError?: boolean;
}

/** What "readScoreImageRequest" gives as `data`; the song to draw is the payload's text. */
export type ScoreImageRequest = { render: ScoreImageRender; scope: ScoreImageScope };

/** The width is the main process's choice. */
export type ScoreImageRender = Omit<ScoreImageOptions, "widthPx">;

/** The part of the song that a score image shows. Bars count from 0, both ends included. */
export interface ScoreImageScope {
  /** Null for all tracks. */
  trackIndex: number | null;
  fromBar: number;
  toBar: number;
  scale: number;
  songBarCount: number;
  /** The song goes on after the last bar shown. */
  truncated: boolean;
}

export interface ToolErrorDetail {
  code: string;
  message: string;
}

export type ToolResponse =
  { id: number; ok: true; result: ToolPayload } | { id: number; ok: false; error: ToolErrorDetail };

export interface ToolCancel {
  id: number;
  reason: string;
}

export interface McpControlRequest {
  action: "start" | "stop" | "setPort" | "regenerateToken" | "setRequireApproval" | "status";
  /** For "setPort". */
  port?: number;
  /** For "setRequireApproval". */
  requireApproval?: boolean;
}

export interface McpServiceState {
  enabled: boolean;
  running: boolean;
  configuredPort: number;
  /** The port it listens on; null while it doesn't. */
  port: number | null;
  url: string | null;
  token: string;
  requireApproval: boolean;
  /** Set only when the request failed. */
  error?: McpControlError;
}

export type McpControlError = { kind: "port-in-use"; port: number } | { kind: "failed"; detail: string };
