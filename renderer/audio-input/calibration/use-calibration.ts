/*
 * Runs a calibration as a React hook. An effect listens to the input, an analyzer turns what
 * arrives into notes and pitches, and each note moves the session on and leaves its outcome. The
 * caller gets that state together with the pitch heard now and a way to start one string over.
 * When listening stops, the measurements stay and only the live values are cleared.
 */
import type { TrackModel } from "@quavrelle/model";
import { useEffect, useState } from "react";
import { CaptureAnalyzer } from "../analysis/capture-analyzer.ts";
import { pitchReadingOf } from "../analysis/pitch.ts";
import { captureOptionsForTrack } from "../entry/capture-options.ts";
import { type InputEngine, listen } from "../session/listen.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { stringSetupOf } from "../strings/stiffness.ts";
import {
  addCalibrationNote,
  type CalibrationOutcome,
  type CalibrationSession,
  type CalibrationString,
  resetCalibrationString,
  startCalibration,
} from "./calibration-session.ts";

interface Calibration {
  readonly session: CalibrationSession;
  /** What the last note did; null before the first one. */
  readonly outcome: CalibrationOutcome | null;
}

/** Measures the strings of a track's instrument while they are played. */
export function useCalibration(getEngine: () => InputEngine, track: TrackModel) {
  // Built on the first render only. The track must have a string setup, since null is not handled
  // here.
  const [calibration, setCalibration] = useState<Calibration>(() => ({
    session: startCalibration(stringSetupOf(track)!),
    outcome: null,
  }));
  const [isListening, setListening] = useState(false);
  /** The note that is heard just now. */
  const [soundingMidi, setSoundingMidi] = useState<number | null>(null);

  // A new getEngine or track ends the listening and starts it again, so the caller should keep
  // getEngine the same between renders.
  useEffect(() => {
    const { end } = listen("calibration", getEngine, (input) => {
      const { a4Hz } = audioInputStore.getState();
      const analyzer = new CaptureAnalyzer(input, captureOptionsForTrack(track));
      setListening(true);
      return {
        hear: () => {
          for (const { note, pitch } of analyzer.analyze()) {
            // Null both when no pitch is heard and when the pitch has no reading, which clears the
            // sounding note.
            setSoundingMidi(pitch && (pitchReadingOf(pitch.hz, a4Hz)?.midi ?? null));
            // The updater form matters: one pass can bring several notes, and each must build on
            // the session the one before it left.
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
    return end;
  }, [getEngine, track]);

  // Expects a string object taken from the current session, as the reset finds it by identity. The
  // outcome is cleared so that it doesn't speak of forgotten plucks.
  const redo = (string: CalibrationString) =>
    setCalibration(({ session }) => ({ session: resetCalibrationString(session, string), outcome: null }));
  return { ...calibration, isListening, soundingMidi, redo };
}
