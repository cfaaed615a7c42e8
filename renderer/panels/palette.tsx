import { actionShortcut } from "@quavrelle/bridge";
import type { MessageKey, Translator } from "@quavrelle/i18n";
import {
  type BarFillMeter,
  barFillMeter,
  type CursorPosition,
  formatBarFillMeter,
  getBeat,
  isStringsTrack,
  type MasterBarModel,
  type SongModel,
  voiceAt,
} from "@quavrelle/model";
import { memo, type ReactNode, useMemo } from "react";
import { useStore } from "zustand";
import { isActionAvailable, isActionOn, runAction } from "../actions/index.ts";
import { type CaptureRejection, useNoteCapture } from "../audio-input/index.ts";
import {
  IconAudioNoteInput,
  IconBend,
  IconRealtimeRecord,
  IconStringCalibration,
  IconTuner,
  NoteValueControl,
  SplitButton,
  ToolButton,
  Tooltip,
} from "../controls/index.ts";
import { applyInputDuration, fillBarWithRests, scoreStore, trailingScore } from "../editing/index.ts";
import { playbackStore, useT } from "../state/index.ts";
import * as tools from "./tools.tsx";
import { type KindTool, type PaletteState, readPaletteState, type ToggleTool } from "./tools.tsx";
import { describeDelta } from "./warnings.tsx";

/** The note-entry toolbar under the main one. */
export function InputPalette() {
  const { t } = useT();
  const { model, selection, inputLength } = useStore(trailingScore);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const state = useMemo(
    () => readPaletteState({ model, selection, inputLength, isPlaying }),
    [model, selection, inputLength, isPlaying],
  );
  const track = model.tracks[selection.focus.trackIndex];

  return (
    <div className="palette" role="toolbar" aria-label={t("panel.palette.a11y")}>
      <div className="palette-tools">
        <NoteValueControl
          value={inputLength.duration}
          disabled={isPlaying}
          onChange={(value) => scoreStore.apply(applyInputDuration(value))}
        />
        <Toggle tool={tools.dot} state={state} />
        <Toggle tool={tools.doubleDot} state={state} />
        <ToolButton
          label={t("panel.palette.tupletTooltip")}
          aria-label={t("music.tuplet")}
          action="note.tuplet"
          className="tuplet"
          aria-haspopup="dialog"
          pressed={isActionOn("note.tuplet", state)}
          disabled={!isActionAvailable("note.tuplet", state)}
          onClick={() => runAction("note.tuplet")}
        >
          {getBeat(model, selection.focus)?.tuplet?.numerator ?? 3}
        </ToolButton>
        <Toggle tool={tools.grace} state={state} />
        <Gap />
        <Toggle tool={tools.tie} state={state} />
        <Toggle tool={tools.hammerPull} state={state} />
        <Kinds tool={tools.slide} state={state} />
        <Kinds tool={tools.vibrato} state={state} />
        <Gap />
        <Toggle tool={tools.palmMute} state={state} />
        <Toggle tool={tools.letRing} state={state} />
        <Toggle tool={tools.dead} state={state} />
        <Toggle tool={tools.ghost} state={state} />
        <Kinds tool={tools.accent} state={state} />
        <Toggle tool={tools.staccato} state={state} />
        <Gap />
        <Toggle tool={tools.tapping} state={state} />
        <Kinds tool={tools.harmonic} state={state} />
        <Toggle tool={tools.trill} state={state} />
        <Kinds tool={tools.ornament} state={state} />
        <ToolButton
          label={t("panel.palette.bend")}
          action="note.bend"
          aria-haspopup="dialog"
          pressed={isActionOn("note.bend", state)}
          disabled={!isActionAvailable("note.bend", state)}
          onClick={() => runAction("note.bend")}
        >
          <IconBend />
        </ToolButton>
        <Gap />
        <AudioTools isOnStrings={track !== undefined && isStringsTrack(track)} />
      </div>
      <BarFillMeterView
        song={model}
        focus={selection.focus}
        onFill={isPlaying ? undefined : () => scoreStore.apply(fillBarWithRests())}
      />
    </div>
  );
}

const Gap = () => <span className="gap" />;

/*
 * Every key press draws the palette again. The buttons take plain values, so that only those that change are
 * drawn anew.
 */

const Toggle = ({ tool, state }: { tool: ToggleTool; state: PaletteState }) => (
  <PlainToggle tool={tool} isOn={tool.isOn(state)} isDisabled={!tool.isAvailable(state)} />
);

const PlainToggle = memo((props: { tool: ToggleTool; isOn: boolean; isDisabled: boolean }) => {
  const { t } = useT();
  const { action, label, run, icon } = props.tool;
  return (
    <ToolButton
      label={t(label)}
      action={action}
      pressed={props.isOn}
      disabled={props.isDisabled}
      onClick={run}
    >
      {icon}
    </ToolButton>
  );
});

function Kinds({ tool, state }: { tool: KindTool; state: PaletteState }) {
  const kinds = new Set(tool.kindsOf(state));
  return (
    <PlainKinds
      tool={tool}
      isOn={tool.isOn(state)}
      isDisabled={!tool.isAvailable(state)}
      common={kinds.size === 1 ? [...kinds][0] : undefined}
    />
  );
}

interface PlainKindsProps {
  tool: KindTool;
  isOn: boolean;
  isDisabled: boolean;
  /** The kind that all notes have, null when none has any, undefined when they differ. */
  common: string | null | undefined;
}

const PlainKinds = memo(({ tool, isOn, isDisabled, common }: PlainKindsProps) => {
  const { t } = useT();
  const option = (kind: string | null, label: string) => ({
    key: kind ?? "none",
    label,
    active: kind === common,
    onSelect: () => void scoreStore.apply(tool.command(kind)),
  });
  return (
    <SplitButton
      label={t(tool.label)}
      keys={tool.action && actionShortcut(tool.action)}
      icon={tool.kinds.find(({ kind }) => kind === common)?.icon ?? tool.icon}
      active={isOn}
      disabled={isDisabled}
      onMainClick={() => scoreStore.apply(tool.command(isOn ? null : tool.usual))}
      options={[
        ...tool.kinds.map(({ kind, label }) => option(kind, t(label))),
        option(null, t("common.none")),
      ]}
    />
  );
});

/** What a connected instrument can do. */
const AudioTools = memo(({ isOnStrings }: { isOnStrings: boolean }) => {
  const { t } = useT();
  const noteCapture = useNoteCapture();
  return (
    <>
      <ToolButton
        label={t("panel.palette.tuner")}
        aria-haspopup="dialog"
        onClick={() => runAction("note.tuner")}
      >
        <IconTuner />
      </ToolButton>
      <ExplainedButton
        name="panel.palette.calibrate"
        hint={isOnStrings ? "panel.palette.calibrate" : "panel.palette.calibrateNonString"}
        isDisabled={!isOnStrings}
        onClick={() => runAction("note.calibrate")}
      >
        <IconStringCalibration />
      </ExplainedButton>
      <ExplainedButton
        name="panel.palette.record"
        hint={isOnStrings ? "panel.palette.record" : "panel.palette.recordNonString"}
        isDisabled={!isOnStrings}
        onClick={() => runAction("note.record")}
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

function captureHint(
  { isInputEnabled, isOn, rejection }: ReturnType<typeof useNoteCapture>,
  isOnStrings: boolean,
): MessageKey {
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

interface BarFillMeterViewProps {
  song: SongModel;
  focus: CursorPosition;
  /** Fills a short bar with rests. Without it the meter only shows. */
  onFill: (() => void) | undefined;
}

/** How far the voice at the cursor fills its bar, if that has it. A click on a short one fills it. */
function BarFillMeterView({ song, focus, onFill }: BarFillMeterViewProps) {
  const translator = useT();
  const { t } = translator;
  const meter = barFillMeter(song, focus);
  if (!meter || !voiceAt(song, focus)) return null;

  const exemptKey = exemptKeyOf(song.masterBars[focus.barIndex]);
  const reason = exemptKey && t(exemptKey);
  const hint = tooltipOf(translator, meter, reason);
  const className = meter.status === "ok" ? "bar-meter" : `bar-meter is-${meter.status}`;
  const content = (
    <>
      <span>{t("panel.barFill.meterCaption")}</span>
      <b>{formatBarFillMeter(meter)}</b>
      {reason && <small>{reason}</small>}
    </>
  );
  if (meter.status !== "short" || !onFill) {
    return (
      <Tooltip label={hint} describeOnly placement="bottom">
        <span className={className}>{content}</span>
      </Tooltip>
    );
  }
  return (
    <Tooltip label={`${hint} ${t("panel.barFill.fillHint")}`} describeOnly placement="bottom">
      <button type="button" className={className} aria-label={t("menu.bar.fillRests")} onClick={onFill}>
        {content}
      </button>
    </Tooltip>
  );
}

/** Why a bar need not be filled; undefined when it must. */
function exemptKeyOf(masterBar: MasterBarModel | undefined): MessageKey | undefined {
  if (masterBar?.isAnacrusis) return "panel.barFill.exempt.anacrusis";
  return masterBar?.isFreeTime ? "panel.barFill.exempt.freeTime" : undefined;
}

function tooltipOf(translator: Translator, meter: BarFillMeter, exemptReason: string | undefined): string {
  if (exemptReason) return translator.t("panel.barFill.tooltipExempt", { reason: exemptReason });
  if (meter.status === "ok") return translator.t("panel.barFill.tooltipOk");
  return describeDelta(translator, { status: meter.status, deltaTicks: meter.deltaTicks });
}
