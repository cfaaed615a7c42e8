import { fillBarWithRests } from "@quavrelle/model";
import { useMemo } from "react";
import { useStore } from "zustand";
import type { CaptureRejection } from "../../contracts/index.ts";
import { NoteValueControl } from "../../controls/index.ts";
import { applyInputDuration, isActionOn, playbackStore, scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconBend } from "../../icons/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { ToolButton } from "../tool-button.tsx";
import { AudioTools } from "./audio-tools.tsx";
import { BarFillMeterView } from "./bar-fill-meter.tsx";
import { readPaletteState } from "./palette-state.ts";
import { Kinds, Toggle } from "./tool-buttons.tsx";
import * as tools from "./tools.tsx";

/** Entering notes by playing, as its switch shows it. */
export interface NoteCapture {
  /** Audio input is on in the settings. */
  readonly isInputEnabled: boolean;
  readonly isOn: boolean;
  readonly rejection: CaptureRejection | null;
  readonly onToggle: () => void;
}

export interface InputPaletteProps {
  readonly noteCapture: NoteCapture;
  readonly onOpenTuplet: () => void;
  readonly onOpenBendEditor: () => void;
  readonly onOpenTuner: () => void;
  readonly onOpenCalibration: () => void;
  readonly onOpenRecord: () => void;
}

/** The note-entry toolbar under the main one. */
export function InputPalette({ onOpenTuplet, onOpenBendEditor, ...audio }: InputPaletteProps) {
  const { t } = useT();
  const model = useStore(scoreStore, (state) => state.model);
  const selection = useStore(scoreStore, (state) => state.selection);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const state = useMemo(
    () => readPaletteState({ model, selection }, isPlaying),
    [model, selection, isPlaying],
  );
  const inputDuration = useStore(uiSettingsStore, (settings) => settings.inputDuration);

  return (
    <div className="palette" role="toolbar" aria-label={t("panel.palette.a11y")}>
      <div className="palette-tools">
        <NoteValueControl
          value={inputDuration}
          disabled={isPlaying}
          onChange={(value) => scoreStore.apply(applyInputDuration(value))}
        />
        <Toggle tool={tools.dot} state={state} />
        <Toggle tool={tools.doubleDot} state={state} />
        <ToolButton
          label={t("music.tuplet")}
          action="note.tuplet"
          className="tuplet"
          aria-haspopup="dialog"
          pressed={isActionOn("note.tuplet", state)}
          disabled={!state.has.beat}
          onClick={onOpenTuplet}
        >
          {state.beat?.tuplet?.numerator ?? 3}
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
          disabled={!state.has.bend}
          onClick={onOpenBendEditor}
        >
          <IconBend />
        </ToolButton>
        <Gap />
        <AudioTools isOnStrings={state.isOnStrings} {...audio} />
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
