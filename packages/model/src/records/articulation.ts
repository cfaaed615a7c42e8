/** One way to hit one drum: how it is drawn and what it sounds like. */
export interface PercussionArticulation {
  /** Kept through import and export; pasted beats find their drums in another kit by it. */
  readonly id: number;
  /** The drum, for example "Snare". */
  readonly elementType?: string;
  readonly staffLine: number;
  /** The General MIDI percussion note played, 0 to 127. */
  readonly outputMidiNumber: number;
  readonly noteHeadDefault?: string;
  readonly noteHeadHalf?: string;
  readonly noteHeadWhole?: string;
  readonly techniqueSymbol?: string;
  /** Absent: "inside". */
  readonly techniqueSymbolPlacement?: string;
}
