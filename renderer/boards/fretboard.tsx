import type { SequencePort } from "./sequence-port.ts";

export interface FretboardProps {
  readonly sequencePort: SequencePort | null;
}

/** The instrument of the track under the cursor: its neck, pads or keys, and the track's own controls. */
export function Fretboard(_: FretboardProps) {
  return null;
}
