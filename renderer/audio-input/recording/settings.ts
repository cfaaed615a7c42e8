import { clamp } from "@quavrelle/model";
import type { AudioInputFields, RecordingGrid } from "../../contracts/index.ts";

export type RecordingSpeed = AudioInputFields["recordingSpeed"];

export const RECORDING_GRIDS: readonly RecordingGrid[] = ["quarter", "eighth", "sixteenth"];
export const RECORDING_SPEEDS: readonly RecordingSpeed[] = [0.5, 0.75, 1];
export const MAX_RECORDING_OFFSET_MS = 200;

export const clampRecordingOffsetMs = (value: number): number =>
  Number.isFinite(value)
    ? Math.round(clamp(value, -MAX_RECORDING_OFFSET_MS, MAX_RECORDING_OFFSET_MS)) || 0
    : 0;
