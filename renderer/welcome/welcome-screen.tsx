import type { RecentFile } from "@quavrelle/bridge";
import type { TrackPresetId } from "@quavrelle/model";

/** Unsaved work that a crash left behind. */
export interface RecoveryNotice {
  readonly entryCount: number;
  /** ISO 8601. */
  readonly latestSavedAt: string;
  readonly onRestore: () => void;
  readonly onDiscard: () => void;
  readonly onDismiss: () => void;
}

export interface TelemetryNotice {
  readonly onOpenSettings: () => void;
  readonly onDismiss: () => void;
}

export interface WelcomeScreenProps {
  /** Newest first. */
  readonly recentFiles: readonly RecentFile[];
  readonly onCreateNew: (preset: TrackPresetId) => void;
  readonly onOpen: () => void;
  readonly onOpenRecent: (path: string) => void;
  readonly onOpenSample: (sampleId: string) => void;
  readonly recovery: RecoveryNotice | null;
  readonly telemetryNotice: TelemetryNotice | null;
  /** The screen then neither takes the focus nor answers keys. */
  readonly isDialogOpen: boolean;
}

/** Fills the window while no document is open. */
export function WelcomeScreen(_: WelcomeScreenProps) {
  return null;
}
