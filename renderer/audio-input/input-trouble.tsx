import { useStore } from "zustand";
import { useT } from "../i18n/index.ts";
import { audioInputStore } from "./store/audio-input-store.ts";

/** Why the instrument can't be heard; nothing while it can, or while audio input is off. */
export function InputTrouble() {
  const { t } = useT();
  const error = useStore(audioInputStore, (state) => (state.isEnabled ? state.error : null));
  return (
    error && (
      <p className="input-trouble" role="alert">
        {t(`dialog.settings.audioInputError.${error}`)}
      </p>
    )
  );
}
