/*
 * Shows how a track sounds: its program, the instrument and sound worked out from the track, and
 * its volume and pan. Program, volume and balance have two controls each, which read the same
 * track value and write through the same setter, so both follow the track. Instrument and sound
 * are plain text. Percussion tracks leave out the program row.
 */
import { instrumentKindOf, soundOf } from "@quavrelle/model";
import {
  GmProgramSelect,
  InspectorGroup,
  InspectorRow,
  NumberField,
  Slider,
  Tooltip,
} from "../../controls/index.ts";
import { scoreStore, setTrackBalance, setTrackProgram, setTrackVolume } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconInfo } from "../../icons/index.ts";
import { balanceLabel, parseBalance } from "./pan.ts";
import type { TrackRowsProps } from "./track-tab.tsx";

/** The ends of the mixer's volume and pan. */
const MIXER = { min: 0, max: 16 };

export function SoundRows({ trackIndex, track }: TrackRowsProps) {
  const { t } = useT();
  // Stands in for what the track leaves unset: volume 15 of 16, and balance 8, the middle of the
  // range, which balanceLabel writes as "C".
  const { volume = 15, balance = 8 } = track;
  // Serves both the number field, limited to 0 to 127, and the program list beside it.
  const setProgram = (program: number) => scoreStore.apply(setTrackProgram(trackIndex, program));
  // The slider gets this setter directly, so a second argument from it reaches the store as since.
  // The number field wraps the setter to let only the value through, which leaves since undefined.
  const setVolume = (value: number, since?: number) =>
    scoreStore.apply(setTrackVolume(trackIndex, value), since);
  // The balance is held as 0 to 16 but shown as a side and a distance: 5 reads "L3", as 8 - 5 = 3,
  // and typing "R4" gives 8 + 4 = 12. A plain number is taken as the held value, so "4" means
  // "L4".
  const setBalance = (value: number, since?: number) =>
    scoreStore.apply(setTrackBalance(trackIndex, value), since);
  return (
    <>
      <InspectorGroup title={t("inspector.group.sound")} />
      {!track.isPercussion && (
        <InspectorRow label={t("panel.gm.label")} wide>
          <NumberField
            ariaLabel={t("inspector.track.programNumber")}
            width={40}
            hideStepper
            scrub
            min={0}
            max={127}
            value={track.midiProgram}
            onCommit={setProgram}
          />
          <GmProgramSelect variant="field" value={track.midiProgram} onChange={setProgram} />
        </InspectorRow>
      )}
      <InspectorRow label={t("inspector.track.instrument")}>
        <span className="insp-reading">{t(`instrument.${instrumentKindOf(track)}`)}</span>
      </InspectorRow>
      <InspectorRow label={t("inspector.track.sound")}>
        <span className="insp-reading">
          <SoundHint />
          {t(`sound.${soundOf(track)}`)}
          {track.pedalboard && ` · ${t("inspector.track.dedicatedBoard")}`}
        </span>
      </InspectorRow>
      <InspectorRow label={t("inspector.track.volume")}>
        <Slider
          ariaLabel={t("inspector.track.volume")}
          {...MIXER}
          step={1}
          value={volume}
          onChange={setVolume}
        />
        <NumberField
          ariaLabel={t("inspector.track.volume")}
          width={40}
          hideStepper
          {...MIXER}
          value={volume}
          onCommit={(value) => setVolume(value)}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.track.pan")}>
        <Slider
          ariaLabel={t("inspector.track.pan")}
          {...MIXER}
          step={1}
          center
          value={balance}
          valueText={balanceLabel(balance)}
          onChange={setBalance}
        />
        <NumberField
          ariaLabel={t("inspector.track.pan")}
          width={40}
          hideStepper
          {...MIXER}
          format={balanceLabel}
          parse={parseBalance}
          value={balance}
          onCommit={(value) => setBalance(value)}
        />
      </InspectorRow>
    </>
  );
}

/** The sound can only be read, as it follows from the program. */
function SoundHint() {
  const { t } = useT();
  return (
    <Tooltip label={t("inspector.track.soundHint")}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the hint must be within reach of the keyboard */}
      <span className="insp-hint" role="img" tabIndex={0}>
        <IconInfo size={14} />
      </span>
    </Tooltip>
  );
}
