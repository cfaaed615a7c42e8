/*
 * Draws the buttons that go with the track list: a menu that adds a preset track, and buttons that
 * move or delete the current one. It takes no props, but reads the track count and the focused
 * track from the score store and sends its edits back there. The store's change renders the
 * buttons again with their new limits. Deleting asks the user first.
 */
import type { TrackPresetId } from "@quavrelle/model";
import { useStore } from "zustand";
import { MenuAnchor } from "../../controls/index.ts";
import { moveTrack, scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconChevronDown, IconChevronUp, IconPlus, IconTrash } from "../../icons/index.ts";
import { ToolButton } from "../tool-button.tsx";
import { addPresetTrack, askToDeleteTrack } from "./track-edits.tsx";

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

/** What can be done to the list of tracks, and to the current one in it. */
export function TrackActions() {
  const { t } = useT();
  // Selecting just the number spares a render on edits that leave it unchanged.
  const trackCount = useStore(scoreStore, (state) => state.model.tracks.length);
  // With 3 tracks and `active` at 2, moving down is off, as 2 >= 3 - 1, while the other two stay
  // on. With a single track, moving and deleting are off.
  const active = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  return (
    <div className="list-actions">
      <MenuAnchor
        label={t("panel.track.presetMenu")}
        items={PRESETS.map((preset) => ({
          key: preset,
          label: t(`panel.track.preset.${preset}`),
          onSelect: () => addPresetTrack(preset),
        }))}
      >
        {(trigger) => (
          <ToolButton label={t("panel.track.add")} className="is-mini" {...trigger}>
            <IconPlus size={14} />
          </ToolButton>
        )}
      </MenuAnchor>
      <ToolButton
        label={t("panel.track.moveUp")}
        className="is-mini"
        disabled={active <= 0}
        onClick={() => scoreStore.apply(moveTrack(active, -1))}
      >
        <IconChevronUp size={14} />
      </ToolButton>
      <ToolButton
        label={t("panel.track.moveDown")}
        className="is-mini"
        disabled={active >= trackCount - 1}
        onClick={() => scoreStore.apply(moveTrack(active, 1))}
      >
        <IconChevronDown size={14} />
      </ToolButton>
      <ToolButton
        label={t("panel.track.removeActive")}
        className="is-mini"
        disabled={trackCount < 2}
        onClick={() => askToDeleteTrack(active)}
      >
        <IconTrash size={14} />
      </ToolButton>
    </div>
  );
}
