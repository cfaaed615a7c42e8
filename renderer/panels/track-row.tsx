import type { Translator } from "@quavrelle/i18n";
import { type TrackModel, trackKind } from "@quavrelle/model";
import { type CSSProperties, type MouseEvent, memo, useEffect, useRef } from "react";
import {
  classes,
  type DragReorder,
  IconGrip,
  IconPedal,
  Slider,
  ToggleSwitch,
  Tooltip,
} from "../controls/index.ts";
import { scoreStore, selectTrack, setTrackVisibleOnMultiTrack } from "../editing/index.ts";
import { openDialog, trackColor, trackLabel, tuningToLabel, useT } from "../state/index.ts";
import { moveMix, togglePressed } from "./mix.ts";

interface TrackRowProps extends Omit<RowContentProps, "label" | "subLabel" | "hasPedalboard"> {
  track: TrackModel;
  isCurrent: boolean;
  dragState: "is-dragging" | "is-drop" | undefined;
  dragProps: ReturnType<DragReorder["dragProps"]>;
  onOpenMenu: (event: MouseEvent, trackIndex: number) => void;
}

/** A track: click to go there, double click for its properties. */
export function TrackRow({ track, isCurrent, dragState, dragProps, onOpenMenu, ...content }: TrackRowProps) {
  const translator = useT();
  const { trackIndex } = content;
  const row = useRef<HTMLLIElement>(null);
  useEffect(() => {
    if (isCurrent) row.current!.scrollIntoView({ block: "nearest" });
  }, [isCurrent]);
  const label = trackLabel(translator, track, trackIndex);
  const className = classes(
    "track",
    isCurrent && "is-current",
    content.isMuted && "is-muted",
    content.isVisible === false && "is-hidden",
    track.staffOfPrevious && "is-staff",
    dragState,
  );
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the button within answers the keys
    <li
      ref={row}
      className={className}
      style={{ "--track": trackColor(trackIndex, track.color) } as CSSProperties}
      onClick={(event) => isOnRow(event) && selectTrack(trackIndex)}
      onDoubleClick={(event) => isOnRow(event) && openDialog("trackProps", { trackIndex })}
      onContextMenu={(event) => onOpenMenu(event, trackIndex)}
      {...dragProps}
    >
      <button type="button" className="track-go" aria-label={label} aria-current={isCurrent || undefined} />
      <RowContent
        {...content}
        label={label}
        subLabel={trackSubLabel(translator, track)}
        hasPedalboard={track.pedalboard !== undefined}
      />
    </li>
  );
}

/** Whether a click meant the row itself and none of its controls. */
const isOnRow = ({ target }: MouseEvent): boolean =>
  !(target as Element).closest("button:not(.track-go), .track-ms, .track-volume");

/** The tuning of a string track, and what kind of track any other is. */
function trackSubLabel({ t }: Translator, track: TrackModel): string {
  if (track.staffOfPrevious) return t("panel.track.sub.extraStaff");
  const kind = trackKind(track);
  return kind === "strings" ? tuningToLabel(track.tuning ?? []) : t(`panel.track.sub.${kind}`);
}

interface RowContentProps {
  trackIndex: number;
  label: string;
  subLabel: string;
  hasPedalboard: boolean;
  isMuted: boolean;
  isSolo: boolean;
  canSolo: boolean;
  /** Undefined where the score shows one track only. */
  isVisible: boolean | undefined;
  isVisibilityFixed: boolean;
  volume: number;
}

/** Every edit brings a new track record; what the row shows of it stays the same but for a few edits. */
const RowContent = memo(({ trackIndex, label, volume, ...row }: RowContentProps) => {
  const { t } = useT();
  return (
    <>
      <IconGrip size={12} className="grip" />
      <i />
      <span className="track-name">
        {row.isVisible !== undefined && (
          <ToggleSwitch
            label={t("panel.track.visibility")}
            checked={row.isVisible}
            disabled={row.isVisibilityFixed}
            onChange={() => scoreStore.apply(setTrackVisibleOnMultiTrack(trackIndex, !row.isVisible))}
          />
        )}
        <span title={label}>{label}</span>
        {row.hasPedalboard && (
          <Tooltip label={t("panel.track.pedalboardOverride")}>
            <span role="img">
              <IconPedal size={11} />
            </span>
          </Tooltip>
        )}
      </span>
      <span className="track-ms">
        <Tooltip label={t("panel.track.mute")}>
          <button
            type="button"
            className={row.isMuted ? "ms is-mute" : "ms"}
            aria-pressed={row.isMuted}
            onClick={() => togglePressed("mute", trackIndex)}
          >
            M
          </button>
        </Tooltip>
        <Tooltip label={t("panel.track.solo")}>
          <button
            type="button"
            className={row.isSolo ? "ms is-solo" : "ms"}
            aria-pressed={row.isSolo}
            disabled={!row.canSolo}
            onClick={() => togglePressed("solo", trackIndex)}
          >
            S
          </button>
        </Tooltip>
      </span>
      <small>{row.subLabel}</small>
      <span className="track-volume">
        <Slider
          value={volume}
          min={0}
          max={16}
          step={1}
          ariaLabel={t("panel.track.volumeA11y", { name: label })}
          readout={volume}
          onChange={(value, since) => moveMix(trackIndex, { volume: value }, since)}
        />
      </span>
    </>
  );
});
