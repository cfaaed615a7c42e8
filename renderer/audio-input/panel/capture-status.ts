/*
 * Turns the state of note input into the one line that its panel shows. The checks run from most
 * to least urgent, and the first that applies wins: a rejected note, an input error, the open
 * dial, a command trigger that can't work on this track, what was heard last, and finally a hint.
 * Moving a check changes which message hides which.
 */
import type { Translator } from "@quavrelle/i18n";
import { isStringsTrack, midiNoteName, type TrackModel } from "@quavrelle/model";
import type { AudioCommandTrigger, AudioInputErrorKind, CaptureFields } from "../../contracts/index.ts";
import { audioCommandTriggerLabel, executedCommandLabel } from "../dial/labels.ts";
import { audioCommandTriggerReport } from "../dial/trigger.ts";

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
  /**
   * True for refused notes, input errors and an unusable trigger alike.
   */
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
  // A problem replaces the last heard note in `text`, so `detail` keeps that note on a second
  // line.
  const rejected = (text: string) => ({
    text,
    isRejected: true,
    detail: recent ? `${text}\n${recent}` : text,
  });
  const accepted = (text: string) => ({ text, isRejected: false, detail: text });

  if (rejection) return rejected(t(`panel.capture.reject.${rejection}`));
  if (inputError) return rejected(t(`dialog.settings.audioInputError.${inputError}`));
  // On a track without strings the commands count as off, and the trigger isn't examined at all.
  const hasCommands = commands.isEnabled && track !== undefined && isStringsTrack(track);
  if (hasCommands && commands.isDialOpen) return accepted(t("panel.capture.dialOpen"));
  const trigger = audioCommandTriggerLabel(translator, commands.trigger);
  const { pitch, issues } = hasCommands
    ? audioCommandTriggerReport(commands.trigger, track)
    : { pitch: null, issues: [] };
  // The first issue of these two kinds decides; others are passed over. The `pitch!` relies on the
  // report giving a pitch along with an "openString" issue.
  for (const issue of issues) {
    if (issue.kind === "unavailable") return rejected(t("panel.capture.commandsUnavailable", { trigger }));
    if (issue.kind === "openString")
      return rejected(
        t("panel.capture.commandsBlocked", { trigger, note: midiNoteName(pitch!), string: issue.string }),
      );
  }
  if (recent) return accepted(recent);
  if (!isListening) return accepted(t("panel.capture.toggle"));
  return accepted(
    hasCommands ? t("panel.capture.listeningWithDial", { trigger }) : t("panel.capture.listening"),
  );
}

function recentText(translator: Translator, { lastNote, lastCommand }: CaptureFields): string | null {
  const { t } = translator;
  // The capture store clears one of the two when it sets the other, so this order settles no real
  // conflict.
  if (lastNote) {
    const { midi, string, fret } = lastNote;
    return t("panel.capture.lastNote", { note: midiNoteName(midi), string, fret });
  }
  return (
    lastCommand && t("panel.capture.command", { name: executedCommandLabel(translator, lastCommand.item) })
  );
}
