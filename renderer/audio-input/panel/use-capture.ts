import { useMemo } from "react";
import { useStore } from "zustand";
import { useT } from "../../i18n/index.ts";
import { audioDialStore } from "../dial/audio-dial-store.ts";
import { isAudioDialAccepting } from "../dial/dial-state.ts";
import { captureStore } from "../entry/capture-store.ts";
import { useFocusedTrack } from "../focused-track.tsx";
import { audioInputLatencyMs } from "../session/audio-input-session.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { captureStatusView } from "./capture-status.ts";

/** Entering notes by playing, as its switch shows it. */
export function useNoteCapture() {
  const isInputEnabled = useStore(audioInputStore, (state) => state.isEnabled);
  const isOn = useStore(captureStore, (state) => state.isOn);
  const rejection = useStore(captureStore, (state) => state.rejection);
  return useMemo(
    () => ({ isInputEnabled, isOn, rejection, onToggle: captureStore.toggle }),
    [isInputEnabled, isOn, rejection],
  );
}

/** How late the open device is, by its own account; null when none is open, or when it doesn't say. */
export const useInputLatencyMs = (): number | null =>
  useStore(audioInputStore, ({ status }) => (status === "open" ? audioInputLatencyMs() : null));

/** What note input has to say; null while it is off. */
export function useCaptureStatus() {
  const translator = useT();
  const capture = useStore(captureStore);
  const inputError = useStore(audioInputStore, (state) => state.error);
  const isEnabled = useStore(audioInputStore, (state) => state.isCommandsEnabled);
  const trigger = useStore(audioInputStore, (state) => state.commandTrigger);
  const isDialOpen = useStore(audioDialStore, ({ dial }) => isAudioDialAccepting(dial));
  const track = useFocusedTrack()?.track;
  return captureStatusView(translator, { ...capture, inputError }, track, { isEnabled, trigger, isDialOpen });
}
