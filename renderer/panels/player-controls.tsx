import type { SequencePort } from "../boards/index.ts";

export interface PlayerControlsProps {
  /** Null while nothing can play. */
  readonly sequencePort: SequencePort | null;
  readonly onPlayFromCursor: () => void;
}

/** The transport group of the toolbar. */
export function PlayerControls(_: PlayerControlsProps) {
  return null;
}
