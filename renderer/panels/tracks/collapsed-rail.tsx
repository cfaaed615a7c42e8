import { type InstrumentKind, instrumentKindOf, type TrackModel } from "@quavrelle/model";
import type { CSSProperties } from "react";
import { useStore } from "zustand";
import { classes, Tooltip } from "../../controls/index.ts";
import { playbackStore, scoreStore, selectTrack } from "../../editing/index.ts";
import { trackColor, trackLabel, useT } from "../../i18n/index.ts";
import {
  IconBass,
  IconChevronRight,
  IconDrums,
  IconElectricGuitar,
  IconGuitar,
  IconKeyboard,
} from "../../icons/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";

const ICONS: Readonly<Record<InstrumentKind, typeof IconGuitar>> = {
  electricGuitar: IconElectricGuitar,
  steelGuitar: IconGuitar,
  nylonGuitar: IconGuitar,
  pluckedOther: IconGuitar,
  electricBass: IconBass,
  acousticBass: IconBass,
  synthesized: IconKeyboard,
  percussion: IconDrums,
};

function TrackIcon({ track }: { track: TrackModel }) {
  const Icon = ICONS[instrumentKindOf(track)];
  return <Icon size={15} />;
}

/** What remains of the closed panel: one button for each track. */
export function CollapsedRail() {
  const translator = useT();
  const tracks = useStore(scoreStore, (state) => state.model.tracks);
  const activeTrackIndex = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  const mutedTracks = useStore(playbackStore, (state) => state.mutedTracks);
  const open = translator.t("panel.left.open");
  return (
    <aside className="rail" aria-label={translator.t("panel.left.collapsed")}>
      <Tooltip label={open} placement="right">
        <button type="button" className="icon-btn" onClick={uiSettingsStore.toggleTrackPanel}>
          <IconChevronRight size={12} />
        </button>
      </Tooltip>
      {tracks.map((track, index) => {
        const isCurrent = index === activeTrackIndex;
        const className = classes(
          "icon-btn",
          isCurrent && "is-current",
          mutedTracks.includes(index) && "is-muted",
        );
        return (
          <Tooltip key={index} label={trackLabel(translator, track, index)} placement="right">
            <button
              type="button"
              className={className}
              style={{ "--track": trackColor(index, track.color) } as CSSProperties}
              aria-current={isCurrent || undefined}
              onClick={() => selectTrack(index)}
            >
              <TrackIcon track={track} />
            </button>
          </Tooltip>
        );
      })}
    </aside>
  );
}
