/*
 * Listens while the dialog is open and draws what is heard. `hearStrings` turns sound into a
 * reading and marks of tuned strings and puts both into `tunerStore`; the components only read
 * them from there, so drawing never touches the analyzer. The tuning comes from the track at the
 * cursor, and both sides take it through `focusedTuning`, so that string indexes mean the same to
 * each. Spoken output is slowed down separately from the display.
 */
import type { TrackModel } from "@quavrelle/model";
import { useEffect, useEffectEvent, useState } from "react";
import { useStore } from "zustand";
import { CloseButton, DialogShell, Tooltip } from "../../controls/index.ts";
import { type ScoreFields, scoreStore } from "../../editing/index.ts";
import { closeDialog, noteName, toneName, useT } from "../../state/index.ts";
import type { PitchReading } from "../analysis/pitch.ts";
import type { AnalysisInput } from "../analysis/sound-tap.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { InputOff, InputTrouble } from "../input-section.tsx";
import { tunerStore } from "../input-stores.ts";
import { type Ear, frameModeForTrack, type InputEngine, listen } from "../listen.ts";
import {
  createTunedHold,
  LEDS,
  ledIndex,
  nearestStringIndex,
  stringsInTune,
  TunerAnalyzer,
  tuneZone,
} from "./tuner-analyzer.ts";

/** Shows how far a string is out of tune, and which strings of the track at the cursor are done. */
export function TunerDialog({ getEngine }: { getEngine: () => InputEngine }) {
  const { t } = useT();
  const tuning = useStore(scoreStore, focusedTuning);
  useEffect(() => tunerStore.syncTunedFor(tuning), [tuning]);
  // `end` is the effect's cleanup, so closing the dialog stops the listening. A `getEngine` with a
  // new identity on each render would stop and restart it each time.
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

/**
 * The reference pitch and the frame mode are read once and hold for the life of this `Ear`. The
 * tuning is read anew at each `hear`.
 */
function hearStrings(input: AnalysisInput): Ear {
  const { a4Hz } = audioInputStore.getState();
  const analyzer = new TunerAnalyzer(input, frameModeForTrack(focusedTrack(scoreStore.getState())), a4Hz);
  // The hold remembers what it heard last and since when, so it must be made once here and not
  // inside `hear`.
  const hold = createTunedHold();
  return {
    hear: () => {
      const analysis = analyzer.analyze();
      const { reading } = analysis;
      tunerStore.setState({ ...analysis, isListening: true });
      const tuning = focusedTuning(scoreStore.getState());
      // No reading gives an empty list, which the hold takes as a change. A string in tune for 400
      // ms, then lost, then in tune for 400 ms more therefore isn't marked: the 600 ms must be
      // unbroken.
      const strings = reading ? stringsInTune(reading.hz, tuning, a4Hz) : [];
      tunerStore.markTuned(hold(strings, performance.now()));
    },
    dispose: () => {
      analyzer.dispose();
      tunerStore.clear();
    },
  };
}

/**
 * One shared array, because `useStore` compares what its selector returns by identity. A fresh
 * `[]` each time would look like a change on every read and could render without end.
 */
const NO_STRINGS: readonly number[] = [];

/**
 * Falls back both when there is no track at the cursor and when the track has no tuning.
 */
const focusedTuning = (score: ScoreFields): readonly number[] => focusedTrack(score)?.tuning ?? NO_STRINGS;

const focusedTrack = ({ model, selection }: ScoreFields): TrackModel | undefined =>
  model.tracks[selection.focus.trackIndex];

/** The tuner itself: a display with lights on its edge, and the strings that it is for. */
function TunerFace({ tuning }: { tuning: readonly number[] }) {
  const { t } = useT();
  const a4Hz = useStore(audioInputStore, (state) => state.a4Hz);
  const reading = useStore(tunerStore, (state) => state.reading);
  const zone = reading && tuneZone(reading.cents);
  return (
    <div className="tuner" data-zone={zone ?? undefined}>
      <div
        className="tuner-display"
        data-midi={reading?.midi}
        data-cents={reading && Math.round(reading.cents)}
      >
        <header>
          <span>TUNER</span>
          <span className="num">{t("dialog.tuner.reference", { hz: a4Hz })}</span>
        </header>
        <TunerWindow reading={reading} />
        <Leds lit={reading && ledIndex(reading.cents)} />
        <div className="tuner-scale num" aria-hidden="true">
          <span>−50</span>
          <span>0</span>
          <span>+50</span>
        </div>
      </div>
      <Strings tuning={tuning} nearest={reading && nearestStringIndex(reading.hz, tuning, a4Hz)} />
    </div>
  );
}

function TunerWindow({ reading }: { reading: PitchReading | null }) {
  const { t } = useT();
  const isEnabled = useStore(audioInputStore, (state) => state.isEnabled);
  const error = useStore(audioInputStore, (state) => state.error);
  const isListening = useStore(tunerStore, (state) => state.isListening);
  // These returns must stay below the hooks, which React needs in the same order on each render.
  // Being switched off is told before an error is.
  if (!isEnabled) return <InputOff />;
  if (error) return <InputTrouble />;
  const zone = reading && tuneZone(reading.cents);
  // Within 3 cents neither lamp is lit, though the number may still read −3.
  const isOut = reading !== null && zone !== "in";
  const name = reading ? noteName(reading.midi) : "—";
  // "E1" splits into "E", "" and "1"; the dash for no reading gives only a letter. The pattern
  // matches any name on one line with at least one character, which is why the `!` holds.
  const [, letter, accidental, octave] = /^(.)(♯?)(.*)$/.exec(name)!;
  // Called for both the visible line and the spoken one, so the two agree.
  const status = () => {
    if (!reading) return t(isListening ? "dialog.tuner.listening" : "dialog.tuner.waiting");
    if (zone === "in") return t("dialog.tuner.inTune");
    return t(reading.cents < 0 ? "dialog.tuner.flat" : "dialog.tuner.sharp");
  };
  return (
    <div className="tuner-window">
      <span className={isOut && reading.cents < 0 ? "tuner-lamp is-lit" : "tuner-lamp"}>♭</span>
      <p className="tuner-note">
        {letter}
        <sup>{accidental}</sup>
        <sub>{octave}</sub>
      </p>
      <span className={isOut && reading.cents > 0 ? "tuner-lamp is-lit" : "tuner-lamp"}>♯</span>
      <p className="tuner-cents">
        <b className="num">{reading ? formatCents(reading.cents) : "—"}</b> {t("dialog.tuner.centsUnit")} ·{" "}
        <span>{status()}</span>
      </p>
      <Spoken>
        {reading && `${name} ${formatCents(reading.cents)} ${t("dialog.tuner.centsUnit")}. ${status()}`}
      </Spoken>
    </div>
  );
}

const SPEECH_INTERVAL_MS = 1500;

/** Tells screen readers what is read, no faster than they can say it. */
function Spoken({ children: reading }: { children: string | null }) {
  // Kept apart from `reading` so that the live region changes at most once per interval, while the
  // display follows each reading.
  const [said, setSaid] = useState("");
  // In the pause between two strings it stands.
  const say = useEffectEvent(() => setSaid(reading ?? said));
  // The effect has no dependencies, and `say` still sees the latest reading. If the timer depended
  // on `reading`, each new reading would restart it, and a lively needle would keep it from ever
  // firing.
  useEffect(() => {
    const timer = setInterval(() => say(), SPEECH_INTERVAL_MS);
    return () => clearInterval(timer);
  }, []);
  return (
    <span role="status" className="visually-hidden">
      {said}
    </span>
  );
}

function formatCents(cents: number): string {
  // Rounding comes before the sign is chosen, so −0.4 becomes "±0" and not "−0", and −19.6 becomes
  // "−20".
  const whole = Math.round(cents);
  if (whole === 0) return "±0";
  return `${whole > 0 ? "+" : "−"}${Math.abs(whole)}`;
}

/**
 * The 21 places from −10 to 10, on the same scale as `ledIndex`, so the two can be compared
 * directly.
 */
const LED_PLACES = Array.from({ length: 2 * LEDS + 1 }, (_, index) => index - LEDS);

/** The lit one shows the offset; those between it and the middle glow along. */
const Leds = ({ lit }: { lit: number | null }) => (
  <div className="tuner-leds" aria-hidden="true">
    {LED_PLACES.map((place) => {
      // The product is positive only on the lit side, and zero for the middle. At 15 cents sharp,
      // `ledIndex` gives ceil(12 / 4.7) = 3, so place 3 is lit and 1 and 2 glow.
      const isTrail = lit !== null && place * lit > 0 && Math.abs(place) < Math.abs(lit);
      return <i key={place} className={place === lit ? "is-lit" : isTrail ? "is-trail" : undefined} />;
    })}
  </div>
);

function Strings({ tuning, nearest }: { tuning: readonly number[]; nearest: number | null }) {
  const { t } = useT();
  const tuned = useStore(tunerStore, (state) => state.tunedStrings);
  // Only dims the list: the lamps of tuned strings still show when the input is off or in trouble.
  const isHeard = useStore(audioInputStore, (state) => state.isEnabled && !state.error);
  if (tuning.length === 0) return <p className="hint">{t("dialog.tuner.noStrings")}</p>;
  return (
    <ul
      className={isHeard ? "tuner-strings" : "tuner-strings is-dimmed"}
      aria-label={t("dialog.tuner.strings")}
    >
      {tuning.map((midi, index) => {
        // Players count from the other end: of six strings, index 0 is string 6 and index 5 is
        // string 1. Lamps and `nearest` go by the index, not by this number.
        const string = tuning.length - index;
        const isTuned = tuned.includes(index);
        const title = t("dialog.tuner.stringTitle", { string, note: noteName(midi) });
        return (
          <Tooltip key={index} label={isTuned ? `${title} · ${t("dialog.tuner.tuned")}` : title}>
            <li className={index === nearest ? "is-nearest" : undefined}>
              <i className={isTuned ? "lamp is-on" : "lamp"} />
              <b>{toneName(midi)}</b>
              <small className="num">{string}</small>
            </li>
          </Tooltip>
        );
      })}
    </ul>
  );
}
