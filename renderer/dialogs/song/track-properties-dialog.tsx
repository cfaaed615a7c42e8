import { collapseTo, isStringsTrack, type Selection, type SongModel } from "@quavrelle/model";
import { GmProgramSelect, InspectorTextField, Slider, StepperInput, Tooltip } from "../../controls/index.ts";
import {
  renameTrack,
  scoreStore,
  selectTrack,
  setCapo,
  setTrackColor,
  setTrackProgram,
  setTrackVolume,
} from "../../editing/index.ts";
import { TRACK_COLOR_PALETTE, trackColor, trackLabel, tuningToLabel, useT } from "../../i18n/index.ts";
import {
  CloseButton,
  closeDialog,
  type DialogProps,
  DialogShell,
  Edited,
  openDialog,
  Setting,
} from "../frame/index.ts";

type EditedTrack = NonNullable<ReturnType<typeof trackAt>>;

const trackAt = ({ tracks }: SongModel, { focus: { trackIndex } }: Selection) => {
  const track = tracks[trackIndex];
  return track && { track, trackIndex };
};

/** What an instrument is called and how it looks and sounds. Each change applies at once. */
export const TrackPropertiesDialog = ({ trackIndex }: DialogProps["trackProps"]) => (
  <Edited
    find={trackAt}
    from={collapseTo({ trackIndex, barIndex: 0, voiceIndex: 0, beatIndex: 0, string: 1 })}
  >
    {(edited) => <Properties {...edited} />}
  </Edited>
);

function Properties({ track, trackIndex }: EditedTrack) {
  const translator = useT();
  const { t } = translator;
  const volume = track.volume ?? 15;
  const editTuning = () => {
    selectTrack(trackIndex);
    openDialog("tuning");
  };
  return (
    <DialogShell
      title={t("dialog.trackProps.title", { track: trackLabel(translator, track, trackIndex) })}
      helpTopic="track-properties"
      width={440}
      onClose={closeDialog}
      footer={<CloseButton />}
    >
      <Setting label={t("dialog.trackProps.name")}>
        <InspectorTextField
          swatch={trackColor(trackIndex, track.color)}
          ariaLabel={t("dialog.trackProps.name")}
          value={track.name}
          onCommit={(name) => scoreStore.apply(renameTrack(trackIndex, name))}
        />
      </Setting>
      <Setting label={t("dialog.trackProps.color")}>
        <Swatches
          value={track.color}
          onChange={(color) => scoreStore.apply(setTrackColor(trackIndex, color))}
        />
      </Setting>
      {!track.isPercussion && (
        <Setting label={t("dialog.trackProps.program")}>
          <GmProgramSelect
            ariaLabel={t("dialog.trackProps.program")}
            value={track.midiProgram}
            onChange={(program) => scoreStore.apply(setTrackProgram(trackIndex, program))}
          />
        </Setting>
      )}
      {isStringsTrack(track) && (
        <>
          <Setting label={t("dialog.trackProps.tuning")}>
            {tuningToLabel(track.tuning ?? [])}
            <button type="button" className="btn-quiet" onClick={editTuning}>
              {t("dialog.trackProps.edit")}
            </button>
          </Setting>
          <Setting label={t("dialog.trackProps.capo")}>
            <StepperInput
              ariaLabel={t("dialog.trackProps.capo")}
              min={0}
              max={12}
              value={track.capo ?? 0}
              onCommit={(capo) => scoreStore.apply(setCapo(trackIndex, capo))}
            />
          </Setting>
        </>
      )}
      <Setting label={t("dialog.trackProps.volume")}>
        <Slider
          ariaLabel={t("dialog.trackProps.volume")}
          min={0}
          max={16}
          step={1}
          value={volume}
          readout={volume}
          onChange={(volume, since) => scoreStore.apply(setTrackVolume(trackIndex, volume), since)}
        />
      </Setting>
    </DialogShell>
  );
}

interface SwatchesProps {
  value: string | undefined;
  /** Null for the colour that the track's place gives it. */
  onChange: (color: string | null) => void;
}

function Swatches({ value, onChange }: SwatchesProps) {
  const { t } = useT();
  const reset = t("dialog.trackProps.resetColor");
  return (
    <>
      {TRACK_COLOR_PALETTE.map((color, i) => {
        const label = t("dialog.trackProps.colorSwatch", { number: i + 1 });
        return (
          <Tooltip key={color} label={label}>
            <button
              type="button"
              className="swatch"
              aria-label={label}
              aria-pressed={value === color}
              style={{ background: color }}
              onClick={() => onChange(color)}
            />
          </Tooltip>
        );
      })}
      <Tooltip label={reset}>
        <button
          type="button"
          className="swatch"
          aria-label={reset}
          aria-pressed={value === undefined}
          onClick={() => onChange(null)}
        >
          ×
        </button>
      </Tooltip>
    </>
  );
}
