/*
 * Runs the calibration of a guitar from the first pluck to the saved profile. The dialog settles
 * on one track when it opens and, if that has strings, hands it to a component that listens to the
 * input for as long as it is shown. Notes heard go through `addCalibrationNote`, which returns the
 * next session and an outcome; the board, the ledger, the summary and the save button are worked
 * out from these on each render. Nothing reaches the audio input store until the user saves.
 */
import { isStringsTrack, type TrackModel } from "@quavrelle/model";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { DialogShell } from "../../controls/index.ts";
import { closeDialog, tuningToLabel, useT } from "../../state/index.ts";
import { CaptureAnalyzer } from "../analysis/capture-analyzer.ts";
import { pitchReadingOf } from "../analysis/pitch.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { stringSetupOf } from "../guitars.ts";
import { type FocusedTrack, InputOff, InputTrouble, TrackName, useFocusedTrack } from "../input-section.tsx";
import { captureOptionsForTrack, type InputEngine, listen } from "../listen.ts";
import {
  addCalibrationNote,
  buildGuitarProfile,
  type CalibrationOutcome,
  type CalibrationResult,
  type CalibrationSession,
  type CalibrationString,
  calibrationResultOf,
  MAX_CENTS,
  resetCalibrationString,
  SAMPLES_PER_STRING,
  startCalibration,
  stringOfMidi,
} from "./calibration.ts";
import {
  CalibrationBoard,
  CalibrationLedger,
  calibrationOutcomeText,
  calibrationPositionText,
} from "./calibration-board.tsx";

/** Measures the strings of the user's guitar, so that played notes are written on the right ones. */
export function CalibrationDialog({ getEngine }: { getEngine: () => InputEngine }) {
  const { t } = useT();
  const current = useFocusedTrack();
  // State takes its first value only, so the dialog stays with the track it was opened for, even
  // if the focus moves. A session measured against one tuning must not go on with another.
  const [focused] = useState(current);
  // A component of its own, so that the hooks that open the input run only for a track with
  // strings. `useCalibration` relies on this check when it takes the string setup for granted.
  if (focused && isStringsTrack(focused.track))
    return <StringCalibration {...focused} getEngine={getEngine} />;
  return (
    <DialogShell
      title={t("dialog.calibration.title")}
      helpTopic="calibration"
      width={660}
      subtitle={focused && <TrackName {...focused} />}
      onClose={closeDialog}
      footer={<Buttons canSave={false} />}
    >
      <p>{t("dialog.calibration.nonString")}</p>
      {focused && (
        <p className="hint">{t("dialog.calibration.nonStringTrack", { name: focused.track.name })}</p>
      )}
    </DialogShell>
  );
}

const MAX_NAME_LENGTH = 40;

function StringCalibration({ getEngine, ...focused }: FocusedTrack & { getEngine: () => InputEngine }) {
  const translator = useT();
  const { t } = translator;
  // These stand in for fields the track lacks, and serve the subtitle only; the session gets its
  // setup from the track itself.
  const { tuning = [], capo = 0 } = focused.track;
  const { session, outcome, soundingMidi, isListening, redo } = useCalibration(getEngine, focused.track);
  const isEnabled = useStore(audioInputStore, (state) => state.isEnabled);
  // Counts on from the guitars already saved: with two of them, the new one is called number 3.
  const defaultName = useStore(audioInputStore, ({ guitars }) =>
    t("dialog.calibration.defaultName", { number: guitars.length + 1 }),
  );
  // Only the first default fills the field, so later changes to it don't overwrite what the user
  // types.
  const [name, setName] = useState(defaultName);
  const result = calibrationResultOf(session);
  // Both marks are string numbers, as the board and the ledger expect. A note that belongs to no
  // target marks nothing, and a refusal stays marked only until the next outcome or a redo
  // replaces it.
  const marked = {
    sounding: soundingMidi === null ? null : (stringOfMidi(session, soundingMidi)?.target?.string ?? null),
    rejected: outcome?.kind === "outOfTune" ? outcome.string : null,
  };
  // The places to play, read out as the label of the board. The filter is what makes the assertion
  // on `target` below hold.
  const places = session.strings
    .filter(({ target }) => target)
    .map((string) => {
      const label = t("dialog.calibration.stringLabel", { string: string.target!.string });
      return `${label} ${calibrationPositionText(translator, string)}`;
    });

  function save() {
    // A fresh id makes the store add a guitar instead of replacing one; the store then also makes
    // it the chosen one. A name of nothing but spaces falls back to the default.
    const identity = { id: crypto.randomUUID(), name: name.trim() || defaultName };
    const guitar = buildGuitarProfile(result, { ...identity, measuredAt: new Date().toISOString() });
    // Without a profile the dialog stays open, and the measurements are kept.
    if (!guitar) return;
    audioInputStore.saveGuitar(guitar);
    closeDialog();
  }

  return (
    <DialogShell
      title={t("dialog.calibration.title")}
      helpTopic="calibration"
      width={660}
      subtitle={
        <>
          <TrackName {...focused} /> · {tuningToLabel(tuning)} ·{" "}
          {capo > 0 ? (
            <b>{t("dialog.calibration.capo", { fret: capo })}</b>
          ) : (
            t("dialog.calibration.capoNone")
          )}
        </>
      }
      onClose={closeDialog}
      onSubmit={save}
      footer={<Buttons canSave={result.stiffness !== null && result.measuredCount > 0} />}
    >
      <p>
        {t(capo > 0 ? "dialog.calibration.introCapo" : "dialog.calibration.intro", {
          count: SAMPLES_PER_STRING,
        })}
        <br />
        {t("dialog.calibration.tuningGate", { cents: MAX_CENTS })}
      </p>
      <div className="calibration-stage">
        <CalibrationBoard
          track={focused.track}
          session={session}
          label={t("dialog.calibration.board", { list: places.join(", ") })}
          {...marked}
        />
        {!isEnabled && <InputOff dialog="calibration" hint={t("dialog.calibration.inputOffHint")} />}
      </div>
      <InputTrouble />
      <CalibrationLedger session={session} onRedo={redo} {...marked} />
      <Outcome outcome={outcome} isListening={isListening} />
      <div className="calibration-save">
        <label>
          {t("dialog.calibration.name")}
          <input
            type="text"
            className="field"
            maxLength={MAX_NAME_LENGTH}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        </label>
        <p className="hint">{summary()}</p>
      </div>
    </DialogShell>
  );

  // The order of the questions matters: without a stiffness nothing can be saved, whatever was
  // measured. After that, one measured string is enough, and the others are counted: 4 of 6
  // measured leaves 2 with default values.
  function summary(): string {
    const { stiffness, strings, measuredCount }: CalibrationResult = result;
    if (!stiffness) return t("dialog.calibration.needsAll");
    if (measuredCount === 0) return t("dialog.calibration.needsOne");
    const count = strings.length - measuredCount;
    return count > 0 ? t("dialog.calibration.keepsDefault", { count }) : t("dialog.calibration.allMeasured");
  }
}

interface Calibration {
  readonly session: CalibrationSession;
  /** What the last note did; null before the first one. */
  readonly outcome: CalibrationOutcome | null;
}

/** Measures the strings of a track's instrument while they are played. */
function useCalibration(getEngine: () => InputEngine, track: TrackModel) {
  // The function form starts the session once, not on every render. A later change of `track`
  // would not start another; the dialog prevents that by keeping its first track.
  const [calibration, setCalibration] = useState<Calibration>(() => ({
    session: startCalibration(stringSetupOf(track)!),
    outcome: null,
  }));
  // True only between the start of an analyzer and its disposal, so the dialog doesn't claim to
  // listen while no input has been handed over.
  const [isListening, setListening] = useState(false);
  /** The note that is heard just now. */
  const [soundingMidi, setSoundingMidi] = useState<number | null>(null);

  // `listen` calls back with an input, and each call makes its own analyzer, which `dispose` gives
  // up again. The session lives outside the effect, so plucks already taken survive when listening
  // starts anew. A `getEngine` that is a new function on every render would restart it each time.
  useEffect(() => {
    const { end } = listen("calibration", getEngine, (input) => {
      // Read once per analyzer, so that the note shown and the note measured are judged by the
      // same tuning pitch.
      const { a4Hz } = audioInputStore.getState();
      const analyzer = new CaptureAnalyzer(input, captureOptionsForTrack(track));
      setListening(true);
      return {
        hear: () => {
          // One call may yield several results. They are taken in order, so each finished note
          // counts, while of the pitches the last one remains.
          for (const { note, pitch } of analyzer.analyze()) {
            // Silence, or a pitch without a reading, clears the mark on the sounding string.
            setSoundingMidi(pitch && (pitchReadingOf(pitch.hz, a4Hz)?.midi ?? null));
            // The update builds on the latest session. With the one from the render, two notes in
            // the same loop would each start from the old state and the first would be lost.
            if (note) setCalibration(({ session }) => addCalibrationNote(session, note, a4Hz));
          }
        },
        dispose: () => {
          analyzer.dispose();
          setListening(false);
          setSoundingMidi(null);
        },
      };
    });
    // Ends the listening when the dialog closes or the effect runs again.
    return end;
  }, [getEngine, track]);

  // Clearing the outcome also takes away its message and the mark of a refused string, which would
  // otherwise speak of plucks that are gone.
  const redo = (string: CalibrationString) =>
    setCalibration(({ session }) => ({ session: resetCalibrationString(session, string), outcome: null }));
  return { ...calibration, isListening, soundingMidi, redo };
}

/**
 * The tick decides more than the sign: an outcome with any other mark is styled as refused. The
 * record type demands an entry for every kind, so a new one can't be forgotten.
 */
const OUTCOME_MARKS: Readonly<Record<CalibrationOutcome["kind"], string>> = {
  accepted: "✓",
  finished: "✓",
  complete: "✓",
  unstable: "!",
  unmeasured: "!",
  notTarget: "?",
  outOfTune: "¢",
};

function Outcome({ outcome, isListening }: { outcome: CalibrationOutcome | null; isListening: boolean }) {
  const translator = useT();
  // Null before the first note and after a redo; then the lamp takes the place of the mark while
  // the input is heard, and a dash stands for the text while it isn't. The mark is hidden from
  // screen readers, as the text beside it says the same.
  const mark = outcome && OUTCOME_MARKS[outcome.kind];
  return (
    <p
      className={mark && mark !== "✓" ? "calibration-outcome is-refused" : "calibration-outcome"}
      role="status"
    >
      {mark ? <b aria-hidden="true">{mark}</b> : isListening && <i className="lamp is-on" />}
      {outcome && calibrationOutcomeText(translator, outcome)}
      {!outcome && (isListening ? translator.t("dialog.calibration.listening") : "—")}
    </p>
  );
}

/**
 * Saving isn't passed in: the submit button leaves it to the `onSubmit` of the dialog around it.
 * "Cancel" has the type "button", because it would submit too without one.
 */
function Buttons({ canSave }: { canSave: boolean }) {
  const { t } = useT();
  return (
    <>
      <button type="button" className="btn" onClick={closeDialog}>
        {t("common.cancel")}
      </button>
      <button type="submit" className="btn-primary" disabled={!canSave}>
        {t("common.save")}
      </button>
    </>
  );
}
