import {
  isSameList,
  isStringsTrack,
  midiNoteName,
  type Selection,
  type SongModel,
  TRACK_PRESETS,
  tuningNoteNames,
} from "@quavrelle/model";
import { useState } from "react";
import { SegmentedControl, Select, StepperInput } from "../../controls/index.ts";
import { type LostStringRule, setTuning } from "../../editing/index.ts";
import { trackLabel, useT } from "../../i18n/index.ts";
import { closeDialog, DialogShell, EditButtons, Edited, Setting } from "../frame/index.ts";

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

const stringsTrackAt = ({ tracks }: SongModel, { focus: { trackIndex } }: Selection) => {
  const track = tracks[trackIndex];
  return track?.tuning && isStringsTrack(track) ? { track, trackIndex, tuning: track.tuning } : null;
};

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

interface TuningFormProps {
  trackName: string;
  tuning: Tuning;
  onFinish: (tuning: Tuning, lostStrings: LostStringRule) => void;
}

function TuningForm({ trackName, tuning, onFinish }: TuningFormProps) {
  const { t } = useT();
  const [edited, setEdited] = useState(tuning);
  const [lostStrings, setLostStrings] = useState<LostStringRule>("clamp");
  const isSame = isSameList(edited, tuning);

  const presets = PRESET_IDS.map((value) => {
    const name = t(`dialog.tuning.preset.${value}`);
    const notes = tuningNoteNames(PRESETS[value], "lowToHigh").join(" ");
    return { value, label: t("dialog.tuning.preset.withNotes", { name, notes }) };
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
          value={edited.length}
          onCommit={(count) => setEdited(count > edited.length ? withLowerString(edited) : edited.slice(1))}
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
                  format={midiNoteName}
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

/** One more string, a fourth below the lowest as far as there is room. */
const withLowerString = (tuning: Tuning): Tuning => [
  Math.max(LOWEST, (tuning[0] ?? HIGHEST) - FOURTH),
  ...tuning,
];
