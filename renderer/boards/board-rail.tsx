/*
 * Shows the controls beside the instrument and writes each value to the store that owns it: the
 * fret count to the view settings, the volume to the score, the tone to the playback store. The
 * kind of track decides what appears: the fret slider is for strings, the tremolo for strings that
 * aren't a bass, and other kinds show their name and a disabled tone knob. Values return through
 * props and store subscriptions; only the volume knob keeps state of its own.
 */
import { isBassTrack, type TrackModel, trackKind } from "@quavrelle/model";
import { type RefObject, useState } from "react";
import { useStore } from "zustand";
import { RotaryKnob, Slider } from "../controls/index.ts";
import { playbackStore, scoreStore, setTrackVolume } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import { MAX_VISIBLE_FRETS, MIN_VISIBLE_FRETS, uiSettingsStore } from "../settings/index.ts";
import { TremoloDevice } from "./neck/tremolo-device.tsx";
import { knobFromTrackVolume, trackVolumeFromKnob } from "./volume-knob.ts";

interface BoardRailProps {
  readonly track: TrackModel;
  readonly trackIndex: number;
  /**
   * Handed on to the tremolo device, which is drawn only for string tracks that aren't basses, so
   * users of the ref must cope with null.
   */
  readonly tremoloRef: RefObject<SVGGElement | null>;
}

/** The controls beside an instrument: those of the view, and the track's own knobs. */
export function BoardRail({ track, trackIndex, tremoloRef }: BoardRailProps) {
  const { t } = useT();
  const kind = trackKind(track);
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
        <VolumeKnob key={trackIndex} volume={track.volume} trackIndex={trackIndex} />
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
  // Null until the knob is first turned. The rail keys this component by track index, so moving to
  // another track starts from null again.
  const [turnedTo, setTurnedTo] = useState<number | null>(null);
  const own = knobFromTrackVolume(volume);
  // Compared as track volumes, because several knob places share one. When the volume changes by
  // other means, the two differ and the knob shows the track's own place.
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

function ToneKnob({ trackIndex, disabled }: { trackIndex: number; disabled: boolean }) {
  const { t } = useT();
  // A track without a stored tone shows 100; a stored 0 is kept.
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

/**
 * The knob gets the exact value and only its text is rounded: 37.6 reads as 38. The remaining
 * props are spread last, so one named like a fixed prop, such as size, would override it.
 */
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
