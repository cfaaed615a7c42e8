import { type InstrumentKind, instrumentKindOf, type TrackModel } from "@quavrelle/model";
import type { CSSProperties } from "react";
import { Tooltip } from "../../controls/index.ts";
import { trackColor, trackLabel, useT } from "../../i18n/index.ts";
import {
  IconBass,
  IconChevronRight,
  IconDrums,
  IconElectricGuitar,
  IconGuitar,
  IconKeyboard,
} from "../../icons/index.ts";
import type { LeftPanelProps } from "./left-panel.tsx";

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

type CollapsedRailProps = Pick<
  LeftPanelProps,
  "tracks" | "activeTrackIndex" | "mutedTracks" | "onToggleOpen" | "onSelectTrack"
>;

/** What remains of the closed panel: one button for each track. */
export function CollapsedRail(props: CollapsedRailProps) {
  const translator = useT();
  const open = translator.t("panel.left.open");
  return (
    <aside className="rail" aria-label={translator.t("panel.left.collapsed")}>
      <Tooltip label={open} placement="right">
        <button type="button" className="icon-btn" onClick={props.onToggleOpen}>
          <IconChevronRight size={12} />
        </button>
      </Tooltip>
      {props.tracks.map((track, index) => {
        const isCurrent = index === props.activeTrackIndex;
        const className = [
          "icon-btn",
          isCurrent && "is-current",
          props.mutedTracks.includes(index) && "is-muted",
        ];
        return (
          <Tooltip key={index} label={trackLabel(translator, track, index)} placement="right">
            <button
              type="button"
              className={className.filter(Boolean).join(" ")}
              style={{ "--track": trackColor(index, track.color) } as CSSProperties}
              aria-current={isCurrent || undefined}
              onClick={() => props.onSelectTrack(index)}
            >
              <TrackIcon track={track} />
            </button>
          </Tooltip>
        );
      })}
    </aside>
  );
}
