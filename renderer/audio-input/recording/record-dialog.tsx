import { formatCombo } from "@quavrelle/bridge";
import { isStringsTrack, type TrackModel } from "@quavrelle/model";
import { tempoAtBarStart } from "@quavrelle/sequence";
import { useEffect, useEffectEvent } from "react";
import { useStore } from "zustand";
import {
  CloseButton,
  comboFromEvent,
  DialogShell,
  listen,
  NumberField,
  SegmentedControl,
  Setting,
} from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { StillNeck } from "../../score/index.ts";
import { closeDialog, noteName, playbackStore, uiSettingsStore, useT } from "../../state/index.ts";
import {
  audioInputStore,
  MAX_RECORDING_OFFSET_MS,
  RECORDING_GRIDS,
  RECORDING_SPEEDS,
} from "../audio-input-store.ts";
import { InputOff, InputTrouble, TrackName, useFocusedTrack } from "../input-section.tsx";
import type { RecordingEngine, RecordingPosition, RecordingReadout, TakeRequest } from "./take.ts";
import { hearableSpeed } from "./take-bars.ts";
import { type TakeResult, useRecording } from "./use-recording.ts";

interface RecordDialogProps {
  readonly getEngine: () => RecordingEngine;
  readonly stopPlayback: () => void;
}

/** Writes what is played to a click. */
export function RecordDialog({ getEngine, stopPlayback }: RecordDialogProps) {
  const { t } = useT();
  const { phase, readout, startBar, start, write, discard, undo } = useRecording(getEngine, stopPlayback);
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
      {phase.kind === "ready" && phase.missed !== null && (
        <p className="record-band" role="alert">
          {phase.missed > 0
            ? t("dialog.record.outOfRange", { count: phase.missed })
            : t("dialog.record.empty")}
          <br />
          {t("dialog.record.oneByOne")}
        </p>
      )}
      {phase.kind === "ready" && isEnabled && <RecordSetup startBar={startBar} />}
      {phase.kind === "recording" && (
        <>
          <LiveDisplay request={phase.request} readout={readout} />
          <Neck track={phase.request.song.tracks[phase.request.cursor.trackIndex]!} flash={readout.flash} />
        </>
      )}
      {phase.kind === "done" && <Result {...phase.result} onUndo={undo} />}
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

/** How the next take is to be played and written. */
function RecordSetup({ startBar }: { startBar: number }) {
  const { t } = useT();
  const base = useStore(scoreStore, ({ model }) => tempoAtBarStart(model, startBar));
  const nextTempoBar = useStore(scoreStore, ({ model }) =>
    model.masterBars.findIndex(
      ({ tempoChanges = [] }, bar) =>
        bar >= startBar &&
        tempoChanges.some(({ bpm, position }) => bpm !== base && bar + position > startBar),
    ),
  );
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const { recordingGrid, recordingSpeed, recordingOffsetMs } = useStore(audioInputStore);
  const percentOf = (speed: number) => Math.round(speed * 100);
  return (
    <>
      <Setting label={t("dialog.record.tempo")}>
        <span className="num">
          {t("dialog.record.tempoValue", { bpm: Math.round(base * recordingSpeed) })}
        </span>
        {recordingSpeed !== 1 && (
          <span className="num hint">
            {t("dialog.record.tempoBase", { bpm: Math.round(base), percent: percentOf(recordingSpeed) })}
          </span>
        )}
      </Setting>
      <Setting label={t("dialog.record.speed")}>
        <SegmentedControl
          ariaLabel={t("dialog.record.speedA11y")}
          value={recordingSpeed}
          options={RECORDING_SPEEDS.map((value) => ({
            value,
            label: t("dialog.record.speedOption", { percent: percentOf(value) }),
          }))}
          onChange={audioInputStore.setRecordingSpeed}
        />
      </Setting>
      <Setting label={t("dialog.record.grid")}>
        <SegmentedControl
          ariaLabel={t("dialog.record.gridA11y")}
          value={recordingGrid}
          options={RECORDING_GRIDS.map((value) => ({ value, label: t(`music.duration.${value}`) }))}
          onChange={audioInputStore.setRecordingGrid}
        />
      </Setting>
      <Setting label={t("dialog.record.offset")} hint={t("dialog.record.offsetHint")}>
        <NumberField
          ariaLabel={t("dialog.record.offsetA11y")}
          value={recordingOffsetMs}
          min={-MAX_RECORDING_OFFSET_MS}
          max={MAX_RECORDING_OFFSET_MS}
          step={5}
          width={88}
          suffix={t("dialog.record.offsetUnit")}
          onCommit={audioInputStore.setRecordingOffsetMs}
        />
      </Setting>
      {isPlaying && (
        <p className="record-band" role="status">
          {t("dialog.record.playing")}
        </p>
      )}
      <SpeedAdvice startBar={startBar} />
      {nextTempoBar >= 0 && (
        <p className="hint input-note">{t("dialog.record.steadyTempo", { bar: nextTempoBar + 1 })}</p>
      )}
      <p className="hint input-note">
        {t("dialog.record.oneByOne")}
        <br />
        {t("dialog.record.hint")}
      </p>
      <p className="hint">{t("dialog.record.overwrite")}</p>
    </>
  );
}

/** What to do where the notes of the grid come faster than they can be heard. */
function SpeedAdvice({ startBar }: { startBar: number }) {
  const { t } = useT();
  const bpm = useStore(scoreStore, ({ model }) => tempoAtBarStart(model, startBar));
  const { recordingGrid, recordingSpeed } = useStore(audioInputStore);
  const speed = hearableSpeed(bpm, recordingGrid);
  if (recordingSpeed <= speed) return null;
  return (
    <p className="record-band" role="status">
      {t("dialog.record.tooFast", { percent: Math.round(speed * 100) })}
    </p>
  );
}

/** Put around the numbers of a text, so that they can be shown larger wherever a language has them. */
const [OPEN, CLOSE] = ["\uE000", "\uE001"];

interface LiveDisplayProps {
  readonly request: TakeRequest;
  readonly readout: RecordingReadout;
}

/** A running take: the beat, and what was heard last. */
function LiveDisplay({ request, readout }: LiveDisplayProps) {
  const { t } = useT();
  const { position, noteCount, lastMidi } = readout;
  const startBar = request.cursor.barIndex + 1;
  const tempo = t("dialog.record.tempoValue", { bpm: Math.round(60 / request.secondsPerQuarter) });
  return (
    <div className="record-live" data-phase={position?.kind ?? "preparing"}>
      <header>
        <span className="record-state">
          <i className="lamp" />
          {t(stateKey(position))}
        </span>
        {position && (
          <span className="num">
            {position.kind === "countIn"
              ? t("dialog.record.countInFrom", { bar: startBar })
              : `${tempo} · ${t(`music.duration.${request.grid}`)}`}
          </span>
        )}
      </header>
      <p className="record-place num">
        {!position && t("dialog.record.preparing")}
        {position?.kind === "countIn" && <b>{position.remaining}</b>}
        {position?.kind === "recording" && <Place bar={position.bar} beat={position.beat} />}
      </p>
      <Beats position={position} />
      <p className="record-heard">
        <span>{t("dialog.record.lastNoteLabel")}</span>
        <b>{lastMidi === null ? "—" : noteName(lastMidi)}</b>
        <span className="num">{t("dialog.record.noteCount", { count: noteCount })}</span>
      </p>
      <p className="visually-hidden" role="status">
        {spoken(position)}
      </p>
    </div>
  );

  function spoken(at: RecordingPosition | null): string {
    if (!at) return "";
    if (at.kind === "countIn") return t("dialog.record.countIn", { count: at.remaining });
    return at.bar === startBar ? t("dialog.record.recording") : t("dialog.record.spokenBar", { bar: at.bar });
  }
}

const stateKey = (position: RecordingPosition | null) => {
  if (!position) return "dialog.record.preparing";
  return position.kind === "countIn" ? "dialog.record.countInLabel" : "dialog.record.recording";
};

function Place({ bar, beat }: { bar: number; beat: number }) {
  const { t } = useT();
  const marked = (value: number) => `${OPEN}${value}${CLOSE}`;
  const pieces = t("dialog.record.position", { bar: marked(bar), beat: marked(beat) }).split(
    /[\uE000\uE001]/,
  );
  // Every other piece stood between two marks.
  return pieces.map((piece, index) => (index % 2 === 1 ? <b key={index}>{piece}</b> : piece));
}

/** One cell for each click of the bar. */
function Beats({ position }: { position: RecordingPosition | null }) {
  if (!position) return null;
  const { beats } = position;
  const isCountIn = position.kind === "countIn";
  const now = isCountIn ? beats - position.remaining + 1 : position.beat;
  return (
    <ol className="record-beats num" aria-hidden="true">
      {Array.from({ length: beats }, (_, index) => {
        const beat = index + 1;
        const className = beat === now ? "is-now" : beat < now ? "is-past" : undefined;
        return (
          <li key={beat} className={className}>
            {isCountIn ? beats - index : beat}
          </li>
        );
      })}
    </ol>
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

const UNDO_KEY = "Mod+z";

function Result({ written, skipped, fromBar, toBar, onUndo }: TakeResult & { readonly onUndo: () => void }) {
  const { t } = useT();
  // The score doesn't hear its keys while a dialog is open.
  const undoByKey = useEffectEvent((event: KeyboardEvent) => {
    if (comboFromEvent(event) === UNDO_KEY) onUndo();
  });
  useEffect(() => listen({ keydown: (event) => undoByKey(event) }), []);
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
      <SpeedAdvice startBar={fromBar} />
      <p className="hint">{t("dialog.record.undoHint", { shortcut: formatCombo(UNDO_KEY) })}</p>
      <p className="hint">{t("dialog.record.againFrom", { bar: to + 1 })}</p>
    </div>
  );
}
