import type { TrackPresetId } from "@quavrelle/model";
import { useState } from "react";
import { DropdownMenu } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconChevronDown, IconChevronUp, IconPlus, IconTrash } from "../../icons/index.ts";
import { ToolButton } from "../tool-button.tsx";
import type { LeftPanelProps } from "./left-panel.tsx";

/** In the order of the menu. */
const PRESETS = [
  "standard",
  "dropD",
  "sevenString",
  "bass",
  "drums",
  "piano",
  "grandPiano",
] as const satisfies readonly TrackPresetId[];

type TrackActionsProps = Pick<
  LeftPanelProps,
  "tracks" | "activeTrackIndex" | "onAddTrack" | "onMoveTrack" | "onRemoveTrack"
>;

/** What can be done to the list of tracks, and to the current one in it. */
export function TrackActions({ tracks, activeTrackIndex: active, ...on }: TrackActionsProps) {
  const { t } = useT();
  const [isMenuOpen, setMenuOpen] = useState(false);
  return (
    <div className="list-actions">
      <span className="dropdown-anchor">
        <ToolButton
          label={t("panel.track.add")}
          className="is-mini"
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          onClick={() => setMenuOpen(!isMenuOpen)}
        >
          <IconPlus size={14} />
        </ToolButton>
        {isMenuOpen && (
          <DropdownMenu
            ariaLabel={t("panel.track.presetMenu")}
            items={PRESETS.map((preset) => ({
              key: preset,
              label: t(`panel.track.preset.${preset}`),
              onSelect: () => on.onAddTrack(preset),
            }))}
            onClose={() => setMenuOpen(false)}
          />
        )}
      </span>
      <ToolButton
        label={t("panel.track.moveUp")}
        className="is-mini"
        disabled={active <= 0}
        onClick={() => on.onMoveTrack(active, -1)}
      >
        <IconChevronUp size={14} />
      </ToolButton>
      <ToolButton
        label={t("panel.track.moveDown")}
        className="is-mini"
        disabled={active >= tracks.length - 1}
        onClick={() => on.onMoveTrack(active, 1)}
      >
        <IconChevronDown size={14} />
      </ToolButton>
      <ToolButton
        label={t("panel.track.removeActive")}
        className="is-mini"
        disabled={tracks.length < 2}
        onClick={() => on.onRemoveTrack(active)}
      >
        <IconTrash size={14} />
      </ToolButton>
    </div>
  );
}
