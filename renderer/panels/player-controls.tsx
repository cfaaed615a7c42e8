import { useEffect } from "react";
import { useStore } from "zustand";
import type { SequencePort } from "../contracts/index.ts";
import { Select } from "../controls/index.ts";
import { playbackStore } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import {
  IconCountIn,
  IconLoop,
  IconMetronome,
  IconPause,
  IconPlay,
  IconPlayFromCursor,
  IconSkipStart,
  IconStop,
} from "../icons/index.ts";
import { ToolButton } from "./tool-button.tsx";

const SPEEDS = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2].map((factor) => ({
  value: factor,
  label: `×${factor.toFixed(2)}`,
}));

interface PlayerControlsProps {
  /** Null while nothing can play. */
  readonly sequencePort: SequencePort | null;
  readonly onPlayFromCursor: () => void;
}

/** The transport group of the toolbar. Speed, loop, metronome and count-in can be set before anything can play. */
export function PlayerControls({ sequencePort, onPlayFromCursor }: PlayerControlsProps) {
  const { t } = useT();
  const { isPlaying, playbackSpeed, isLoopEnabled, isMetronomeOn, isCountInOn } = useStore(playbackStore);
  const isSilent = sequencePort === null;

  useEffect(() => sequencePort?.setSpeed(playbackSpeed), [sequencePort, playbackSpeed]);

  function playFromStart() {
    sequencePort?.stop();
    sequencePort?.play();
  }

  return (
    <>
      <ToolButton
        label={t("panel.player.playFromStart")}
        action="play.fromStart"
        disabled={isSilent}
        onClick={playFromStart}
      >
        <IconSkipStart />
      </ToolButton>
      <ToolButton
        label={t("panel.player.playPause")}
        action="play.playPause"
        className={isPlaying ? "is-play is-on" : "is-play"}
        disabled={isSilent}
        onClick={() => sequencePort?.playPause()}
      >
        {isPlaying ? <IconPause /> : <IconPlay />}
      </ToolButton>
      <ToolButton label={t("panel.player.stop")} disabled={isSilent} onClick={() => sequencePort?.stop()}>
        <IconStop />
      </ToolButton>
      <ToolButton
        label={t("panel.player.playFromCursor")}
        action="play.fromCursor"
        disabled={isSilent}
        onClick={onPlayFromCursor}
      >
        <IconPlayFromCursor />
      </ToolButton>
      <Select
        className="num"
        ariaLabel={t("panel.player.speed")}
        value={playbackSpeed}
        options={SPEEDS}
        returnFocus={false}
        onChange={playbackStore.setPlaybackSpeed}
      />
      <ToolButton
        label={t("panel.player.loop")}
        action="play.loop"
        pressed={isLoopEnabled}
        onClick={playbackStore.toggleLoop}
      >
        <IconLoop />
      </ToolButton>
      <ToolButton
        label={t("panel.player.metronome")}
        pressed={isMetronomeOn}
        onClick={playbackStore.toggleMetronome}
      >
        <IconMetronome />
      </ToolButton>
      <ToolButton
        label={t("panel.player.countInTooltip")}
        aria-label={t("panel.player.countIn")}
        pressed={isCountInOn}
        onClick={playbackStore.toggleCountIn}
      >
        <IconCountIn />
      </ToolButton>
    </>
  );
}
