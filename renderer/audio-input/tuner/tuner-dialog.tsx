import type { TrackModel } from "@quavrelle/model";
import { useEffect } from "react";
import { useStore } from "zustand";
import type { ScoreFields } from "../../contracts/index.ts";
import { CloseButton, closeDialog, DialogShell } from "../../dialogs/frame/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import type { AnalysisInput } from "../analysis-input.ts";
import { frameModeForTrack } from "../entry/capture-options.ts";
import { type Ear, type InputEngine, listen } from "../session/listen.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { createTunedHold, nearestStringIndex, tuneZone } from "./in-tune.ts";
import { TunerAnalyzer } from "./tuner-analyzer.ts";
import { TunerFace } from "./tuner-face.tsx";
import { tunerStore } from "./tuner-store.ts";

/** Shows how far a string is out of tune, and which strings of the track at the cursor are done. */
export function TunerDialog({ getEngine }: { getEngine: () => InputEngine }) {
  const { t } = useT();
  const tuning = useStore(scoreStore, focusedTuning);
  useEffect(() => tunerStore.syncTunedFor(tuning), [tuning]);
  useEffect(() => listen("tuner", getEngine, hearStrings).end, [getEngine]);
  return (
    <DialogShell
      title={t("dialog.tuner.title")}
      helpTopic="tuner"
      width={420}
      onClose={closeDialog}
      footer={<CloseButton autoFocus />}
    >
      <TunerFace tuning={tuning} />
    </DialogShell>
  );
}

const NO_STRINGS: readonly number[] = [];

const focusedTrack = ({ model, selection }: ScoreFields): TrackModel | undefined =>
  model.tracks[selection.focus.trackIndex];
const focusedTuning = (score: ScoreFields): readonly number[] => focusedTrack(score)?.tuning ?? NO_STRINGS;

function hearStrings(input: AnalysisInput): Ear {
  const { a4Hz } = audioInputStore.getState();
  const analyzer = new TunerAnalyzer(input, frameModeForTrack(focusedTrack(scoreStore.getState())), a4Hz);
  const hold = createTunedHold();
  return {
    hear: () => {
      const analysis = analyzer.analyze();
      const { reading } = analysis;
      tunerStore.setState({ ...analysis, isListening: true });
      const isInTune = reading && tuneZone(reading.cents) === "in";
      const tuning = focusedTuning(scoreStore.getState());
      const inTune = isInTune ? nearestStringIndex(reading.hz, tuning, a4Hz) : null;
      const tuned = hold(inTune, performance.now());
      if (tuned !== null) tunerStore.markTuned(tuned);
    },
    dispose: () => {
      analyzer.dispose();
      tunerStore.clear();
    },
  };
}
