import { formatCombo } from "@quavrelle/bridge";
import { isStringsTrack, type TrackModel } from "@quavrelle/model";
import { useStore } from "zustand";
import { StillNeck } from "../../boards/index.ts";
import { CloseButton, closeDialog, DialogShell } from "../../dialogs/frame/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { TrackName, useFocusedTrack } from "../focused-track.tsx";
import { InputOff } from "../input-off.tsx";
import { InputTrouble } from "../input-trouble.tsx";
import { audioInputStore } from "../store/audio-input-store.ts";
import { LiveDisplay } from "./live-display.tsx";
import { RecordSetup } from "./record-setup.tsx";
import type { RecordingEngine, RecordingReadout } from "./run-take.ts";
import { type TakeResult, useRecording } from "./use-recording.ts";

interface RecordDialogProps {
  readonly getEngine: () => RecordingEngine;
  readonly stopPlayback: () => void;
}

/** Writes what is played to a click. */
export function RecordDialog({ getEngine, stopPlayback }: RecordDialogProps) {
  const { t } = useT();
  const { phase, readout, startBar, start, write, discard } = useRecording(getEngine, stopPlayback);
  const isEnabled = useStore(audioInputStore, (state) => state.isEnabled);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const focused = useFocusedTrack();
  const canStart = isEnabled && !isPlaying && focused !== null && isStringsTrack(focused.track);

  const buttons = {
    ready: (
      <>
        <button type="button" className="btn" onClick={closeDialog}>
          {t("common.cancel")}
        </button>
        {/* biome-ignore lint/a11y/noAutofocus: the natural answer */}
        <button type="button" className="btn-primary" autoFocus disabled={!canStart} onClick={start}>
          {t("dialog.record.start")}
        </button>
      </>
    ),
    recording: (
      <>
        <button type="button" className="btn-danger" onClick={discard}>
          {t("dialog.record.discard")}
        </button>
        <span className="spacer" />
        {/* biome-ignore lint/a11y/noAutofocus: the natural answer */}
        <button type="button" className="btn-primary" autoFocus onClick={write}>
          {t("dialog.record.stop")}
        </button>
      </>
    ),
    done: (
      <>
        <button type="button" className="btn" disabled={!canStart} onClick={start}>
          {t("dialog.record.again")}
        </button>
        <CloseButton autoFocus />
      </>
    ),
  };
  return (
    <DialogShell
      title={t("dialog.record.title")}
      helpTopic="record"
      width={560}
      subtitle={focused && <Target startBar={startBar} />}
      // A slip beside the box must not cost a take.
      onClose={phase.kind === "recording" ? write : closeDialog}
      footer={buttons[phase.kind]}
    >
      {!isEnabled && <InputOff hint={t("dialog.record.inputOffHint")} />}
      <InputTrouble />
      {phase.kind === "ready" && phase.isEmpty && (
        <p className="record-band" role="alert">
          {t("dialog.record.empty")}
        </p>
      )}
      {phase.kind === "ready" && isEnabled && <RecordSetup startBar={startBar} />}
      {phase.kind === "recording" && (
        <>
          <LiveDisplay request={phase.request} readout={readout} />
          <Neck track={phase.request.song.tracks[phase.request.cursor.trackIndex]!} flash={readout.flash} />
        </>
      )}
      {phase.kind === "done" && <Result {...phase.result} />}
    </DialogShell>
  );
}

function Target({ startBar }: { startBar: number }) {
  const { t } = useT();
  const focused = useFocusedTrack();
  const voiceIndex = useStore(scoreStore, (state) => state.selection.focus.voiceIndex);
  return (
    <>
      {focused && <TrackName {...focused} />} · {t("dialog.record.targetVoice", { voice: voiceIndex + 1 })} ·{" "}
      {t("dialog.record.targetFrom", { bar: startBar + 1 })}
    </>
  );
}

/** Where on the neck each note was played. */
function Neck({ track, flash }: { track: TrackModel; flash: RecordingReadout["flash"] }) {
  const visibleFrets = useStore(uiSettingsStore, (state) => state.visibleFrets);
  const spacingMode = useStore(uiSettingsStore, (state) => state.fretSpacingMode);
  return (
    <div className="record-neck">
      <StillNeck
        pitchSource={track}
        visibleFrets={visibleFrets}
        totalFrets={24}
        spacingMode={spacingMode}
        flash={flash}
      />
    </div>
  );
}

function Result({ written, skipped, fromBar, toBar }: TakeResult) {
  const { t } = useT();
  const [from, to] = [fromBar + 1, toBar + 1];
  return (
    <div className="record-result">
      <p role="status">
        <b>{t("dialog.record.written", { count: written })}</b>
        <span className="num">
          {from === to
            ? t("dialog.record.writtenBar", { bar: from })
            : t("dialog.record.writtenRange", { from, to })}
        </span>
      </p>
      {skipped > 0 && <p>{t("dialog.record.skipped", { count: skipped })}</p>}
      <p className="hint">{t("dialog.record.undoHint", { shortcut: formatCombo("Mod+z") })}</p>
      <p className="hint">{t("dialog.record.againFrom", { bar: to + 1 })}</p>
    </div>
  );
}
