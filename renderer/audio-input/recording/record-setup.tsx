import { useStore } from "zustand";
import { NumberField, SegmentedControl } from "../../controls/index.ts";
import { Setting } from "../../dialogs/frame/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { tempoAtBarStart } from "./quantize.ts";
import { MAX_RECORDING_OFFSET_MS, RECORDING_GRIDS, RECORDING_SPEEDS } from "./settings.ts";

/** How the next take is to be played and written. */
export function RecordSetup({ startBar }: { startBar: number }) {
  const { t } = useT();
  const base = useStore(scoreStore, ({ model }) => tempoAtBarStart(model, startBar));
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const { recordingGrid, recordingSpeed, recordingOffsetMs } = useStore(audioInputStore);
  const percentOf = (speed: number) => Math.round(speed * 100);
  return (
    <>
      <Setting label={t("dialog.record.tempo")}>
        <span className="num">
          {t("dialog.record.tempoValue", { bpm: Math.round(base * recordingSpeed) })}
        </span>
        {recordingSpeed !== 1 && (
          <span className="num hint">
            {t("dialog.record.tempoBase", { bpm: Math.round(base), percent: percentOf(recordingSpeed) })}
          </span>
        )}
      </Setting>
      <Setting label={t("dialog.record.speed")}>
        <SegmentedControl
          ariaLabel={t("dialog.record.speedA11y")}
          value={recordingSpeed}
          options={RECORDING_SPEEDS.map((value) => ({
            value,
            label: t("dialog.record.speedOption", { percent: percentOf(value) }),
          }))}
          onChange={audioInputStore.setRecordingSpeed}
        />
      </Setting>
      <Setting label={t("dialog.record.grid")}>
        <SegmentedControl
          ariaLabel={t("dialog.record.gridA11y")}
          value={recordingGrid}
          options={RECORDING_GRIDS.map((value) => ({ value, label: t(`music.duration.${value}`) }))}
          onChange={audioInputStore.setRecordingGrid}
        />
      </Setting>
      <Setting label={t("dialog.record.offset")} hint={t("dialog.record.offsetHint")}>
        <NumberField
          ariaLabel={t("dialog.record.offsetA11y")}
          value={recordingOffsetMs}
          min={-MAX_RECORDING_OFFSET_MS}
          max={MAX_RECORDING_OFFSET_MS}
          step={5}
          width={88}
          suffix={t("dialog.record.offsetUnit")}
          onCommit={audioInputStore.setRecordingOffsetMs}
        />
      </Setting>
      {isPlaying && (
        <p className="record-band" role="status">
          {t("dialog.record.playing")}
        </p>
      )}
      <p className="hint input-note">{t("dialog.record.hint")}</p>
      <p className="hint">{t("dialog.record.overwrite")}</p>
    </>
  );
}
