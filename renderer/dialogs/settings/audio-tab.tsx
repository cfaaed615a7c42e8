import { SOUND_IDS } from "@quavrelle/model";
import { useStore } from "zustand";
import { type LatencyInfo, latencyBreakdown } from "../../audio/index.ts";
import { AudioInputSettings } from "../../audio-input/index.ts";
import { SegmentedControl } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { pedalboardStore } from "../../pedalboard/index.ts";
import { Setting } from "../frame/index.ts";

interface LatencyProps {
  /** Null while the audio engine doesn't run. */
  latency: LatencyInfo | null;
  /** Null while no input is open, or when it doesn't say. */
  inputLatencyMs: number | null;
}

/** How the program sounds, and how soon. */
export function AudioTab(props: LatencyProps) {
  const { t } = useT();
  const bufferMode = useStore(pedalboardStore, (state) => state.audioBufferMode);
  return (
    <>
      <p className="hint">{t("dialog.settings.audioHint")}</p>
      <AudioInputSettings />
      <Setting label={t("dialog.settings.audioBuffer")} hint={t("dialog.settings.audioBufferHint")}>
        <SegmentedControl
          ariaLabel={t("dialog.settings.audioBufferA11y")}
          value={bufferMode}
          options={[
            { value: "low", label: t("dialog.settings.audioBuffer.low") },
            { value: "standard", label: t("dialog.settings.audioBuffer.standard") },
          ]}
          onChange={pedalboardStore.setAudioBufferMode}
        />
      </Setting>
      <Latency {...props} />
      <SoundDefaults />
    </>
  );
}

function Latency({ latency, inputLatencyMs }: LatencyProps) {
  const { t, format } = useT();
  if (!latency) return <p className="hint">{t("dialog.settings.latencyHint")}</p>;

  const { baseLatency, outputLatency, engineLatency } = latency;
  const toMs = (seconds: number) =>
    `${format.number(seconds * 1000, { maximumFractionDigits: 1, minimumFractionDigits: 1 })} ms`;
  const { totalSeconds, isComplete } = latencyBreakdown({
    baseSeconds: baseLatency,
    outputSeconds: outputLatency,
    engineSeconds: engineLatency,
    inputSeconds: inputLatencyMs === null ? null : inputLatencyMs / 1000,
  });
  return (
    <div className="settings-dense num">
      <Setting label={t("dialog.settings.latencyBase")}>{toMs(baseLatency)}</Setting>
      <Setting label={t("dialog.settings.latencyOutput")}>{toMs(outputLatency)}</Setting>
      <Setting label={t("dialog.settings.latencyEngine")}>{toMs(engineLatency)}</Setting>
      <Setting label={t("dialog.settings.latencyTotal")} hint={t("dialog.settings.latencyTotalHint")}>
        {isComplete || "≥ "}
        {toMs(totalSeconds)}
      </Setting>
    </div>
  );
}

/** The boards that the user has made the default of a sound. */
function SoundDefaults() {
  const { t } = useT();
  const soundDefaults = useStore(pedalboardStore, (state) => state.soundDefaults);
  const sounds = SOUND_IDS.filter((sound) => soundDefaults[sound]);
  return (
    <>
      <h3>{t("dialog.settings.soundDefaults")}</h3>
      <p className="hint">{t("dialog.settings.soundDefaultsHint")}</p>
      <div className="settings-dense">
        {sounds.map((sound) => (
          <Setting key={sound} label={t(`sound.${sound}`)}>
            <button type="button" className="btn" onClick={() => pedalboardStore.clearSoundDefault(sound)}>
              {t("dialog.settings.soundDefaultReset")}
            </button>
          </Setting>
        ))}
      </div>
      {sounds.length === 0 && <p>{t("dialog.settings.soundDefaultsEmpty")}</p>}
    </>
  );
}
