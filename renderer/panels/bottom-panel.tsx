import type { UnsupportedItem } from "@quavrelle/engrave";
import type { BeatAddress, ConversionWarning, VoiceAddress } from "@quavrelle/model";
import type { ReactNode } from "react";
import type { SequencePort } from "../boards/index.ts";
import type { BottomPanelTab } from "../contracts/index.ts";

export interface BottomPanelProps {
  readonly isOpen: boolean;
  readonly tab: BottomPanelTab;
  /** Opens the panel too. */
  readonly onTabChange: (tab: BottomPanelTab) => void;
  readonly onClose: () => void;
  readonly warnings: readonly ConversionWarning[];
  readonly unsupported: readonly UnsupportedItem[];
  readonly sequencePort: SequencePort | null;
  /** The content of the pedalboard's tab. */
  readonly pedalboard: ReactNode;
  /** Moves the cursor to the first beat of the voice in that bar. */
  readonly onJumpToBar: (voice: VoiceAddress) => void;
  readonly onJumpToAddress: (address: BeatAddress) => void;
}

/** The drawer under the score: pedalboard, instrument, warnings. */
export function BottomPanel(_: BottomPanelProps) {
  return null;
}
