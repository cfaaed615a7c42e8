/*
 * Boils the state of note input down to one message for the user, and gives the switch a smaller
 * view of its own. useCaptureStatus gathers capture, device, command and dial state together with
 * the focused track and passes them to captureStatusView, which takes plain values and reads no
 * store itself. That function is a ladder of early returns, so the order of its checks is the
 * priority of the messages.
 */
import type { Translator } from "@quavrelle/i18n";
import { isStringsTrack, type TrackModel } from "@quavrelle/model";
import { useMemo } from "react";
import { useStore } from "zustand";
import { noteName, useT } from "../../state/index.ts";
import { type AudioInputErrorKind, audioInputStore } from "../audio-input-store.ts";
import {
  audioCommandTriggerLabel,
  audioDialStore,
  executedCommandLabel,
  isAudioDialAccepting,
} from "../dial/dial.ts";
import { type AudioCommandTrigger, audioCommandTriggerReport } from "../dial/layout.ts";
import { useFocusedTrack } from "../input-section.tsx";
import { type CaptureFields, captureStore } from "../input-stores.ts";

/** Entering notes by playing, as its switch shows it. */
export function useNoteCapture() {
  const isInputEnabled = useStore(audioInputStore, (state) => state.isEnabled);
  const isOn = useStore(captureStore, (state) => state.isOn);
  const rejection = useStore(captureStore, (state) => state.rejection);
  // The same object comes back while the three values stay the same, so a component that compares
  // by reference has no reason to render again.
  return useMemo(
    () => ({ isInputEnabled, isOn, rejection, onToggle: captureStore.toggle }),
    [isInputEnabled, isOn, rejection],
  );
}

/** What note input has to say; null while it is off. */
export function useCaptureStatus() {
  const translator = useT();
  const capture = useStore(captureStore);
  const inputError = useStore(audioInputStore, (state) => state.error);
  const isEnabled = useStore(audioInputStore, (state) => state.isCommandsEnabled);
  const trigger = useStore(audioInputStore, (state) => state.commandTrigger);
  // The selector yields a boolean, so changes inside the dial that leave the answer as it was
  // cause no render here.
  const isDialOpen = useStore(audioDialStore, ({ dial }) => isAudioDialAccepting(dial));
  const track = useFocusedTrack()?.track;
  return captureStatusView(translator, { ...capture, inputError }, track, { isEnabled, trigger, isDialOpen });
}

interface CaptureState extends CaptureFields {
  /** Why the instrument can't be heard. */
  readonly inputError: AudioInputErrorKind | null;
}

/** The audio commands as note input shows them. */
interface CommandsState {
  readonly isEnabled: boolean;
  readonly trigger: AudioCommandTrigger;
  readonly isDialOpen: boolean;
}

interface CaptureStatusView {
  readonly text: string;
  readonly isRejected: boolean;
  /** The text, and what was heard last. */
  readonly detail: string;
}

/** What note input has to say; null while it is off. */
export function captureStatusView(
  translator: Translator,
  capture: CaptureState,
  track: TrackModel | undefined,
  commands: CommandsState,
): CaptureStatusView | null {
  const { t } = translator;
  const { isOn, isListening, rejection, inputError } = capture;
  if (!isOn) return null;
  const recent = recentText(translator, capture);
  // The reason stays the short text, while the detail adds what was heard last on a second line.
  // With nothing heard yet, both are the same.
  const rejected = (text: string) => ({
    text,
    isRejected: true,
    detail: recent ? `${text}\n${recent}` : text,
  });
  const accepted = (text: string) => ({ text, isRejected: false, detail: text });

  if (rejection) return rejected(t(`panel.capture.reject.${rejection}`));
  if (inputError) return rejected(t(`dialog.settings.audioInputError.${inputError}`));
  // Without a track, or on one without strings, the commands count as off even if they are
  // enabled, so no trouble with the trigger is reported there.
  const hasCommands = commands.isEnabled && track !== undefined && isStringsTrack(track);
  if (hasCommands && commands.isDialOpen) return accepted(t("panel.capture.dialOpen"));
  const trigger = audioCommandTriggerLabel(translator, commands.trigger);
  const { pitch, issues } = hasCommands
    ? audioCommandTriggerReport(commands.trigger, track)
    : { pitch: null, issues: [] };
  // The first issue of one of these two kinds ends the search; other kinds are passed over and
  // don't block the status.
  for (const issue of issues) {
    if (issue.kind === "unavailable") return rejected(t("panel.capture.commandsUnavailable", { trigger }));
    // The assertion relies on the report having a pitch whenever it lists an open string in the
    // way.
    if (issue.kind === "openString")
      return rejected(
        t("panel.capture.commandsBlocked", { trigger, note: noteName(pitch!), string: issue.string }),
      );
  }
  if (recent) return accepted(recent);
  // Switched on, but no analyser has reported that it is listening yet.
  if (!isListening) return accepted(t("panel.capture.toggle"));
  return accepted(
    hasCommands ? t("panel.capture.listeningWithDial", { trigger }) : t("panel.capture.listening"),
  );
}

/**
 * A note comes before a command; with neither, the result is null and the caller falls through to
 * the listening texts.
 */
function recentText(translator: Translator, { lastNote, lastCommand }: CaptureFields): string | null {
  const { t } = translator;
  if (lastNote) {
    const { midi, string, fret } = lastNote;
    return t("panel.capture.lastNote", { note: noteName(midi), string, fret });
  }
  return (
    lastCommand && t("panel.capture.command", { name: executedCommandLabel(translator, lastCommand.item) })
  );
}
