import type { MessageKey } from "@quavrelle/i18n";
import { memo, type ReactNode } from "react";
import type { CaptureRejection } from "../../contracts/index.ts";
import { Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import {
  IconAudioNoteInput,
  IconRealtimeRecord,
  IconStringCalibration,
  IconTuner,
} from "../../icons/index.ts";
import { ToolButton } from "../tool-button.tsx";
import type { InputPaletteProps, NoteCapture } from "./input-palette.tsx";

interface AudioToolsProps extends Omit<InputPaletteProps, "onOpenTuplet" | "onOpenBendEditor"> {
  readonly isOnStrings: boolean;
}

/** What a connected instrument can do. */
export const AudioTools = memo(({ isOnStrings, noteCapture, ...on }: AudioToolsProps) => {
  const { t } = useT();
  return (
    <>
      <ToolButton label={t("panel.palette.tuner")} aria-haspopup="dialog" onClick={on.onOpenTuner}>
        <IconTuner />
      </ToolButton>
      <ExplainedButton
        name="panel.palette.calibrate"
        hint={isOnStrings ? "panel.palette.calibrate" : "panel.palette.calibrateNonString"}
        isDisabled={!isOnStrings}
        onClick={on.onOpenCalibration}
      >
        <IconStringCalibration />
      </ExplainedButton>
      <ExplainedButton
        name="panel.palette.record"
        hint={isOnStrings ? "panel.palette.record" : "panel.palette.recordNonString"}
        isDisabled={!isOnStrings}
        onClick={on.onOpenRecord}
      >
        <IconRealtimeRecord />
      </ExplainedButton>
      <ExplainedButton
        name="panel.capture.toggle"
        hint={captureHint(noteCapture, isOnStrings)}
        isDisabled={!noteCapture.isInputEnabled || !isOnStrings}
        isOn={noteCapture.isOn}
        onClick={noteCapture.onToggle}
      >
        <IconAudioNoteInput />
      </ExplainedButton>
    </>
  );
});

const rejectionKey = (reason: CaptureRejection): MessageKey => `panel.capture.reject.${reason}`;

function captureHint({ isInputEnabled, isOn, rejection }: NoteCapture, isOnStrings: boolean): MessageKey {
  if (!isInputEnabled) return rejectionKey("inputOff");
  if (!isOnStrings) return rejectionKey("nonString");
  return isOn && rejection ? rejectionKey(rejection) : "panel.capture.hint";
}

interface ExplainedButtonProps {
  name: MessageKey;
  hint: MessageKey;
  isDisabled: boolean;
  /** Given for a switch; the others open a dialog. */
  isOn?: boolean;
  onClick: () => void;
  children: ReactNode;
}

/** A button whose hint says why it is disabled. The pointer is seen by what is around it, as a disabled button sees none. */
function ExplainedButton({ name, hint, isDisabled, isOn, onClick, children }: ExplainedButtonProps) {
  const { t } = useT();
  return (
    <Tooltip label={t(hint)} describeOnly placement="bottom">
      <span className="explained">
        <button
          type="button"
          className={isOn ? "icon-btn is-on" : "icon-btn"}
          aria-label={t(name)}
          aria-pressed={isOn}
          aria-haspopup={isOn === undefined ? "dialog" : undefined}
          disabled={isDisabled}
          onClick={onClick}
        >
          {children}
        </button>
      </span>
    </Tooltip>
  );
}
