import { useT } from "../i18n/index.ts";
import { enableAudioInput } from "./session/audio-input-session.ts";

/** Stands where an instrument would be heard, while audio input is off. */
export function InputOff({ hint }: { hint?: string }) {
  const { t } = useT();
  return (
    <div className="input-off">
      <p>{t("dialog.tuner.inputOff")}</p>
      {hint && <p className="hint">{hint}</p>}
      <button type="button" className="btn-primary" onClick={enableAudioInput}>
        {t("dialog.tuner.enableInput")}
      </button>
    </div>
  );
}
