/*
 * Puts together the inspector group of one track: its name, then sound, pitch and staff rows. The
 * track's index and model travel as one bundle to each group of rows, while the track kind decides
 * what they offer: percussion gets no pitch rows, and only "strings" sets hasStrings. Through memo
 * it redraws for new props or a new translation, not whenever its parent does.
 */
import type { TrackKind, TrackModel } from "@quavrelle/model";
import { memo } from "react";
import { CollapsibleGroup } from "../../controls/index.ts";
import { renameTrack } from "../../editing/index.ts";
import { trackColor, useT } from "../../i18n/index.ts";
import { TextRow } from "../rows.tsx";
import { PitchRows } from "./pitch-rows.tsx";
import { SoundRows } from "./sound-rows.tsx";
import { StaffRows } from "./staff-rows.tsx";

export interface TrackRowsProps {
  trackIndex: number;
  track: TrackModel;
}

interface TrackTabProps extends TrackRowsProps {
  kind: TrackKind;
  onOpenTuning: () => void;
}

/** The track under the cursor. What belongs to its instrument changes on all staves of it. */
export const TrackTab = memo(function TrackTab({ kind, onOpenTuning, ...rows }: TrackTabProps) {
  const { t } = useT();
  // The bundle stays whole to be spread below; the name row alone needs its parts.
  const { trackIndex, track } = rows;
  return (
    <CollapsibleGroup title={t("inspector.track.title", { number: trackIndex + 1 })}>
      <TextRow
        label="inspector.track.name"
        value={track.name}
        swatch={trackColor(trackIndex, track.color)}
        command={(name) => renameTrack(trackIndex, name)}
      />
      <SoundRows {...rows} />
      {kind !== "percussion" && (
        <PitchRows {...rows} hasStrings={kind === "strings"} onOpenTuning={onOpenTuning} />
      )}
      <StaffRows {...rows} hasStrings={kind === "strings"} />
    </CollapsibleGroup>
  );
});
