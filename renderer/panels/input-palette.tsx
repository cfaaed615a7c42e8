import type { CaptureRejection } from "../contracts/index.ts";

/** Entering notes by playing them, as its switch shows it. */
export interface NoteCapture {
  /** Audio input is on in the settings. */
  readonly isInputEnabled: boolean;
  readonly isOn: boolean;
  readonly rejection: CaptureRejection | null;
  readonly onToggle: () => void;
}

export interface InputPaletteProps {
  readonly noteCapture: NoteCapture;
  readonly onOpenTuplet: () => void;
  readonly onOpenBendEditor: () => void;
  readonly onOpenTuner: () => void;
  readonly onOpenCalibration: () => void;
  readonly onOpenRecord: () => void;
}

/** The note-entry toolbar under the main one. */
export function InputPalette(_: InputPaletteProps) {
  return null;
}
