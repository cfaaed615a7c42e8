import {
  collapseTo,
  groupMemberIndexes,
  isSameList,
  isStringsTrack,
  type Selection,
  type SongModel,
  TRACK_PRESETS,
  UNITY_VOLUME,
} from "@quavrelle/model";
import { type CSSProperties, useState } from "react";
import {
  CloseButton,
  ConfirmDialog,
  DialogShell,
  EditButtons,
  GmProgramSelect,
  InspectorTextField,
  SegmentedControl,
  Select,
  Setting,
  Slider,
  StepperInput,
  Tooltip,
} from "../controls/index.ts";
import {
  type LostStringRule,
  removeTrack,
  renameTrack,
  scoreStore,
  selectTrack,
  setCapo,
  setTrackColor,
  setTrackProgram,
  setTrackVolume,
  setTuning,
} from "../editing/index.ts";
import {
  closeDialog,
  type DialogProps,
  noteName,
  openDialog,
  TRACK_COLOR_PALETTE,
  trackColor,
  trackLabel,
  tuningToLabel,
  useT,
} from "../state/index.ts";
import { Edited } from "./edited.tsx";

/** What an instrument is called and how it looks and sounds. Each change applies at once. */
export const TrackPropertiesDialog = ({ trackIndex }: DialogProps["trackProps"]) => (
  <Edited find={trackAt} from={startOf(trackIndex)}>
    {(edited) => <Properties {...edited} />}
  </Edited>
);

/** The question; yes deletes the track wherever it stands by then. */
export function DeleteTrackDialog({ trackIndex, name }: DialogProps["deleteTrack"]) {
  const { t } = useT();
  return (
    <Edited find={trackAt} from={startOf(trackIndex)}>
      {({ trackIndex, hasStaves }) => (
        <ConfirmDialog
          title={t("app.confirm.deleteTrack.title")}
          message={t(`app.confirm.deleteTrack.${hasStaves ? "staves" : "message"}`, { name })}
          confirmLabel={t("common.delete")}
          danger
          onConfirm={() => {
            // The user's cursor stays in its bar: the dialog's own stands at the track's start.
            scoreStore.apply(removeTrack(trackIndex));
            closeDialog();
          }}
          onCancel={closeDialog}
        />
      )}
    </Edited>
  );
}

const startOf = (trackIndex: number): Selection =>
  collapseTo({ trackIndex, barIndex: 0, voiceIndex: 0, beatIndex: 0, string: 1 });

const trackAt = (song: SongModel, { focus: { trackIndex } }: Selection) => {
  const track = song.tracks[trackIndex];
  return track && { track, trackIndex, hasStaves: groupMemberIndexes(song, trackIndex).length > 1 };
};

type EditedTrack = NonNullable<ReturnType<typeof trackAt>>;

function Properties({ track, trackIndex }: EditedTrack) {
  const translator = useT();
  const { t } = translator;
  const volume = track.volume ?? UNITY_VOLUME;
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
          autoFocus
          value={track.name}
          refusalOf={(name) => (name.trim() ? undefined : t("inspector.track.nameMissing"))}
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
              style={{ "--track": color } as CSSProperties}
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

/** Tunes the strings of the track under the cursor. */
export const TuningDialog = () => {
  const translator = useT();
  return (
    <Edited find={stringsTrackAt}>
      {({ track, trackIndex, tuning }, finish) => (
        <TuningForm
          trackName={trackLabel(translator, track, trackIndex)}
          tuning={tuning}
          onFinish={(tuning, lostStrings) => finish(setTuning(trackIndex, tuning, lostStrings))}
        />
      )}
    </Edited>
  );
};

const stringsTrackAt = ({ tracks }: SongModel, { focus: { trackIndex } }: Selection) => {
  const track = tracks[trackIndex];
  return track?.tuning && isStringsTrack(track) ? { track, trackIndex, tuning: track.tuning } : null;
};

interface TuningFormProps {
  trackName: string;
  tuning: Tuning;
  onFinish: (tuning: Tuning, lostStrings: LostStringRule) => void;
}

function TuningForm({ trackName, tuning, onFinish }: TuningFormProps) {
  const { t } = useT();
  const [committed, setEdited] = useState(tuning);
  /** A number of strings shows while it is typed: a press on "Apply" must not move that away. */
  const [typedCount, setTypedCount] = useState<number | null>(null);
  const edited = typedCount === null ? committed : withStringCount(committed, typedCount);
  const [lostStrings, setLostStrings] = useState<LostStringRule>("clamp");
  const isSame = isSameList(edited, tuning);

  const presets = PRESET_IDS.map((value) => {
    const name = t(`dialog.tuning.preset.${value}`);
    return {
      value,
      label: t("dialog.tuning.preset.withNotes", { name, notes: tuningToLabel(PRESETS[value]) }),
    };
  });
  return (
    <DialogShell
      title={t("dialog.tuning.title", { track: trackName })}
      helpTopic="tuning"
      width={440}
      onClose={closeDialog}
      onSubmit={() => (isSame ? closeDialog() : onFinish(edited, lostStrings))}
      footer={<EditButtons isApplyDisabled={isSame} />}
    >
      <Setting label={t("dialog.tuning.preset")}>
        <Select<PresetId | null>
          ariaLabel={t("dialog.tuning.presetA11y")}
          value={null}
          placeholder={t("dialog.tuning.presetPlaceholder")}
          options={presets}
          onChange={(preset) => preset && setEdited(PRESETS[preset])}
        />
      </Setting>
      <Setting label={t("dialog.tuning.stringCount")}>
        <StepperInput
          ariaLabel={t("dialog.tuning.stringCount")}
          min={1}
          max={MAX_STRINGS}
          value={committed.length}
          onType={setTypedCount}
          onCommit={(count) => setEdited(withStringCount(committed, count))}
        />
      </Setting>
      <div className="settings-dense">
        {edited
          .map((pitch, at) => {
            const number = edited.length - at;
            return (
              <Setting key={number} label={t("dialog.tuning.stringLabel", { number })}>
                <StepperInput
                  ariaLabel={t("dialog.tuning.stringPitchA11y", { number })}
                  min={LOWEST}
                  max={HIGHEST}
                  value={pitch}
                  format={noteName}
                  onCommit={(pitch) => setEdited(edited.with(at, pitch))}
                />
              </Setting>
            );
          })
          .toReversed()}
      </div>
      {edited.length < tuning.length && (
        <div role="status" className="dialog-warning">
          <p>{t("dialog.tuning.outOfRange")}</p>
          <SegmentedControl
            ariaLabel={t("dialog.tuning.outOfRangeA11y")}
            value={lostStrings}
            options={(["clamp", "delete"] as const).map((value) => ({
              value,
              label: t(`dialog.tuning.outOfRange.${value}`),
            }))}
            onChange={setLostStrings}
          />
        </div>
      )}
    </DialogShell>
  );
}

type Tuning = readonly number[];

/** Open strings, lowest first. */
const PRESETS = {
  standard: TRACK_PRESETS.standard.tuning,
  dropD: TRACK_PRESETS.dropD.tuning,
  halfStepDown: [39, 44, 49, 54, 58, 63],
  sevenString: TRACK_PRESETS.sevenString.tuning,
  bass: TRACK_PRESETS.bass.tuning,
} as const satisfies Readonly<Record<string, Tuning>>;

type PresetId = keyof typeof PRESETS;
const PRESET_IDS = Object.keys(PRESETS) as PresetId[];

const MAX_STRINGS = 10;
const LOWEST = 12;
const HIGHEST = 96;
const FOURTH = 5;

/** Strings come and go below the others. */
const withStringCount = (tuning: Tuning, count: number): Tuning =>
  count > tuning.length
    ? withStringCount(withLowerString(tuning), count)
    : tuning.slice(tuning.length - count);

/** One more string, a fourth below the lowest as far as there is room. */
const withLowerString = (tuning: Tuning): Tuning => [
  Math.max(LOWEST, (tuning[0] ?? HIGHEST) - FOURTH),
  ...tuning,
];
