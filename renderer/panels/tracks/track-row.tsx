/*
 * Draws one track with its name, mute and solo buttons, tuning or kind, and volume. It holds no
 * state: values come in as props, and gestures go out through callbacks with the track's index.
 * Clicks on the inner controls bubble up to the `li`, so `isOnRow` looks for a control among the
 * target and its ancestors before the row reacts. The context menu has no such check and opens
 * from anywhere in the row.
 */
import type { TrackModel } from "@quavrelle/model";
import type { CSSProperties, MouseEvent } from "react";
import { type DragReorder, Slider, ToggleSwitch, Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconGrip, IconPedal } from "../../icons/index.ts";
import { trackColor, trackLabel, trackSubLabel } from "./track-texts.ts";

interface TrackRowProps {
  track: TrackModel;
  trackIndex: number;
  isCurrent: boolean;
  isMuted: boolean;
  isSolo: boolean;
  /**
   * Disables the solo button where it is false, as it is for the only track of a song.
   */
  canSolo: boolean;
  /** Undefined where the score shows one track only. */
  isVisible: boolean | undefined;
  /**
   * The slider runs from 0 to 16 in whole steps. During playback this can be a volume that the
   * song doesn't have yet.
   */
  volume: number;
  /**
   * Goes into the row's class list as it is.
   */
  dragState: "is-dragging" | "is-drop" | undefined;
  /**
   * Spread onto the `li` after the row's own attributes, so a handler of the same name in here
   * would replace the row's.
   */
  dragProps: ReturnType<DragReorder["dragProps"]>;
  onSelect: (trackIndex: number) => void;
  onOpenProperties: (trackIndex: number) => void;
  onOpenMenu: (event: MouseEvent, trackIndex: number) => void;
  onToggleVisibility: (trackIndex: number) => void;
  onToggleMute: (trackIndex: number) => void;
  onToggleSolo: (trackIndex: number) => void;
  /**
   * `since` comes from the slider and must be passed on unchanged, as the edit uses it to join the
   * changes of one drag.
   */
  onVolumeChange: (trackIndex: number, volume: number, since: number) => void;
}

/** A track: click to go there, double click for its properties. */
export function TrackRow({ track, trackIndex, volume, ...props }: TrackRowProps) {
  const translator = useT();
  const { t } = translator;
  // Also goes into the slider's accessible name, which tells the sliders of different rows apart.
  const label = trackLabel(translator, track, trackIndex);
  // Entries that are false or undefined are filtered out: a current, muted track gets "track
  // is-current is-muted". Visibility is compared with `false`, because undefined means that there
  // is no switch and must not look like a hidden track.
  const className = [
    "track",
    props.isCurrent && "is-current",
    props.isMuted && "is-muted",
    props.isVisible === false && "is-hidden",
    track.staffOfPrevious && "is-staff",
    props.dragState,
  ];
  // A double click fires `onClick` before `onDoubleClick`, so the track is already selected when
  // its properties are asked for. `|| undefined` leaves `aria-current` off the other rows instead
  // of writing "false".
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the score's own keys go from track to track
    <li
      className={className.filter(Boolean).join(" ")}
      style={{ "--track": trackColor(trackIndex, track.color) } as CSSProperties}
      aria-current={props.isCurrent || undefined}
      onClick={(event) => isOnRow(event) && props.onSelect(trackIndex)}
      onDoubleClick={(event) => isOnRow(event) && props.onOpenProperties(trackIndex)}
      onContextMenu={(event) => props.onOpenMenu(event, trackIndex)}
      {...props.dragProps}
    >
      <IconGrip size={12} className="grip" />
      <i />
      <span className="track-name">
        {props.isVisible !== undefined && (
          <ToggleSwitch
            label={t("panel.track.visibility")}
            checked={props.isVisible}
            onChange={() => props.onToggleVisibility(trackIndex)}
          />
        )}
        <span>{label}</span>
        {track.pedalboard && <PedalBadge />}
      </span>
      <span className="track-ms">
        <Tooltip label={t("panel.track.mute")}>
          <button
            type="button"
            className={props.isMuted ? "ms is-mute" : "ms"}
            aria-pressed={props.isMuted}
            onClick={() => props.onToggleMute(trackIndex)}
          >
            M
          </button>
        </Tooltip>
        <Tooltip label={t("panel.track.solo")}>
          <button
            type="button"
            className={props.isSolo ? "ms is-solo" : "ms"}
            aria-pressed={props.isSolo}
            disabled={!props.canSolo}
            onClick={() => props.onToggleSolo(trackIndex)}
          >
            S
          </button>
        </Tooltip>
      </span>
      <small>{trackSubLabel(translator, track)}</small>
      <span className="track-volume">
        <Slider
          value={volume}
          min={0}
          max={16}
          step={1}
          ariaLabel={t("panel.track.volumeA11y", { name: label })}
          readout={volume}
          onChange={(value, since) => props.onVolumeChange(trackIndex, value, since)}
        />
      </span>
    </li>
  );
}

/** Whether a click meant the row itself and none of its controls. */
const isOnRow = ({ target }: MouseEvent): boolean =>
  !(target as Element).closest("button, .track-ms, .track-volume");

/**
 * Stands beside the name of a track that has a pedalboard of its own.
 */
function PedalBadge() {
  const { t } = useT();
  return (
    <Tooltip label={t("panel.track.pedalboardOverride")}>
      <span role="img" className="pedal-badge">
        <IconPedal size={11} />
      </span>
    </Tooltip>
  );
}
