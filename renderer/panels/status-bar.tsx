/** What entering notes by playing them has to say. */
export interface CaptureStatus {
  readonly text: string;
  readonly detail: string;
  readonly isRejected: boolean;
}

export interface StatusBarProps {
  /** Opens the bottom panel on its warnings. */
  readonly onShowWarnings: () => void;
  /** How many kinds of things the score view does not draw. */
  readonly unsupportedCount: number;
  /** What the string synthesis last failed with. */
  readonly kernelFault: string | null;
  /** Null while notes are not entered by playing. */
  readonly captureStatus: CaptureStatus | null;
}

/** The footer: where the cursor stands, and what needs attention. */
export function StatusBar(_: StatusBarProps) {
  return null;
}
