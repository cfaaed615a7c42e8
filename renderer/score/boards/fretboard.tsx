import type { MessageKey } from "@quavrelle/i18n";
import {
  clamp,
  isBassTrack,
  type TrackKind,
  type TrackModel,
  trackKind,
  UNITY_VOLUME,
} from "@quavrelle/model";
import { type RefObject, useRef, useState } from "react";
import { useStore } from "zustand";
import { RotaryKnob, Slider } from "../../controls/index.ts";
import { scoreStore, setTrackVolume, trailingScore } from "../../editing/index.ts";
import { liveMixStore } from "../../sound/index.ts";
import {
  MAX_VISIBLE_FRETS,
  MIN_VISIBLE_FRETS,
  playbackStore,
  type SequencePort,
  uiSettingsStore,
  useT,
} from "../../state/index.ts";
import { DrumBoard } from "./drum-board.tsx";
import { PianoBoard } from "./piano-board.tsx";
import { StringBoard } from "./string-board.tsx";
import { TremoloDevice } from "./tremolo.tsx";

interface FretboardProps {
  readonly sequencePort: SequencePort | null;
}

/** The instrument of the track under the cursor: its neck, pads or keys, and the track's own controls. */
export function Fretboard({ sequencePort }: FretboardProps) {
  const { t } = useT();
  const trackIndex = useStore(trailingScore, (state) => state.selection.focus.trackIndex);
  const track = useStore(trailingScore, (state) => state.model.tracks[trackIndex]);
  const tremolo = useRef<SVGGElement>(null);
  if (!track) return <p className="board-empty">{t("fretboard.empty.noTrack")}</p>;
  const kind = trackKind(track);
  return (
    <div className="board">
      {kind === "strings" && <StringBoard track={track} sequencePort={sequencePort} tremoloRef={tremolo} />}
      {kind === "percussion" && <DrumBoard track={track} />}
      {kind === "pitched" && <PianoBoard track={track} />}
      <BoardRail track={track} trackIndex={trackIndex} tremoloRef={tremolo} />
    </div>
  );
}

/** What the tab of the instrument board is called for the track under the cursor. */
export const boardTabLabelKey = (track: TrackModel | undefined): MessageKey =>
  LABEL_KEYS[track ? trackKind(track) : "strings"];

const LABEL_KEYS: Readonly<Record<TrackKind, MessageKey>> = {
  strings: "panel.bottom.tab.fretboard",
  percussion: "panel.bottom.tab.drumPads",
  pitched: "panel.bottom.tab.keyboard",
};

interface BoardRailProps {
  readonly track: TrackModel;
  readonly trackIndex: number;
  readonly tremoloRef: RefObject<SVGGElement | null>;
}

/** The controls beside an instrument: those of the view, and the track's own knobs. */
function BoardRail({ track, trackIndex, tremoloRef }: BoardRailProps) {
  const { t } = useT();
  const kind = trackKind(track);
  const waitingVolume = useStore(liveMixStore, ({ tracks }) => tracks[trackIndex]?.volume);
  return (
    <aside className="board-rail">
      {kind === "strings" ? (
        <VisibleFrets />
      ) : (
        <span className="board-rail-kind">{t(`fretboard.kind.${kind}`)}</span>
      )}
      {kind === "strings" && !isBassTrack(track) && (
        <figure aria-label={t("fretboard.tremolo.a11y")}>
          <TremoloDevice groupRef={tremoloRef} />
          <figcaption>{t("fretboard.tremolo.label")}</figcaption>
        </figure>
      )}
      <div className="board-rail-knobs">
        <VolumeKnob key={trackIndex} volume={waitingVolume ?? track.volume} trackIndex={trackIndex} />
        <ToneKnob trackIndex={trackIndex} disabled={kind !== "strings"} />
      </div>
    </aside>
  );
}

function VisibleFrets() {
  const { t } = useT();
  const count = useStore(uiSettingsStore, (state) => state.visibleFrets);
  return (
    <div className="board-rail-frets">
      <span>{t("fretboard.visibleFrets.label")}</span>
      <Slider
        value={count}
        min={MIN_VISIBLE_FRETS}
        max={MAX_VISIBLE_FRETS}
        step={1}
        onChange={uiSettingsStore.setVisibleFrets}
        ariaLabel={t("fretboard.visibleFrets.a11y")}
        readout={count}
        valueText={t("fretboard.visibleFrets.value", { count })}
      />
    </div>
  );
}

/**
 * The track has 17 volumes and the knob a hundred places. It stays where it was turned to for as long as that
 * stands for the track's volume: small steps would otherwise never leave it.
 */
function VolumeKnob({ volume, trackIndex }: { volume: number | undefined; trackIndex: number }) {
  const { t } = useT();
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const [turnedTo, setTurnedTo] = useState<number | null>(null);
  const own = knobFromTrackVolume(volume);
  const isTurned = turnedTo !== null && trackVolumeFromKnob(turnedTo) === trackVolumeFromKnob(own);
  const value = isTurned ? turnedTo : own;
  return (
    <LabelledKnob
      label={t("fretboard.knob.volume")}
      value={value}
      disabled={isPlaying}
      onChange={(next, since) => {
        setTurnedTo(next);
        scoreStore.apply(setTrackVolume(trackIndex, trackVolumeFromKnob(next)), since);
      }}
    />
  );
}

/** A track's volume, 0 to 16, as a knob shows it, 0 to 100. */
const knobFromTrackVolume = (volume = UNITY_VOLUME): number =>
  (clamp(volume, 0, FULL_VOLUME) / FULL_VOLUME) * 100;

const trackVolumeFromKnob = (knob: number): number =>
  Number.isFinite(knob) ? Math.round((clamp(knob, 0, 100) / 100) * FULL_VOLUME) : UNITY_VOLUME;

const FULL_VOLUME = 16;

function ToneKnob({ trackIndex, disabled }: { trackIndex: number; disabled: boolean }) {
  const { t } = useT();
  const tone = useStore(playbackStore, (state) => state.toneKnobs[trackIndex] ?? 100);
  return (
    <LabelledKnob
      label={t("fretboard.knob.tone")}
      value={tone}
      disabled={disabled}
      onChange={(next) => playbackStore.setTrackTone(trackIndex, next)}
    />
  );
}

interface LabelledKnobProps {
  readonly label: string;
  /** 0 to 100. */
  readonly value: number;
  readonly disabled: boolean;
  readonly onChange: (value: number, since: number) => void;
}

const LabelledKnob = ({ label, value, ...rest }: LabelledKnobProps) => (
  <div className="board-rail-knob">
    <RotaryKnob
      ariaLabel={label}
      value={value}
      min={0}
      max={100}
      size={30}
      valueText={String(Math.round(value))}
      {...rest}
    />
    <span>{label}</span>
  </div>
);
