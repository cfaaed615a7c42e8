import {
  type Barre,
  type BeatModel,
  clampIndex,
  DYNAMICS,
  type Dynamics,
  type EditCommand,
  getBeat,
  isIntegerInRange,
  MAX_FRET,
  type NoteValue,
  type Strum,
} from "@quavrelle/model";
import { type EditLabel, forEachBeatInRange, setOnBeats, toggleOnBeats, withField } from "../steps/index.ts";

/*
 * What is played or written at every selected beat. Null removes it, as does "f" for the dynamics: that is
 * how a song starts.
 */

const setBeatField =
  <Field extends keyof BeatModel>(field: Field, label: EditLabel) =>
  (value: NonNullable<BeatModel[Field]> | null): EditCommand =>
  (state) =>
    setOnBeats(state, field, value, label);

export const setPickStroke = setBeatField("pickStroke", "command.pickStroke");
export const setOttava = setBeatField("ottava", "command.ottava");
export const setFade = setBeatField("fade", "command.fade");
export const setCrescendo = setBeatField("crescendo", "command.crescendo");
export const setWah = setBeatField("wah", "command.wah");
export const setGolpe = setBeatField("golpe", "command.golpe");
export const setRasgueado = setBeatField("rasgueado", "command.rasgueado");

const toggleBeatFlag =
  (field: "slap" | "pop" | "tap" | "slashed", label: EditLabel) => (): EditCommand => (state) =>
    toggleOnBeats(state, field, true, label);

export const toggleSlap = toggleBeatFlag("slap", "command.slap");
export const togglePop = toggleBeatFlag("pop", "command.pop");
export const toggleTap = toggleBeatFlag("tap", "command.tap");
export const toggleSlashed = toggleBeatFlag("slashed", "command.slashed");

const withDynamics = (beat: BeatModel, level: Dynamics): BeatModel =>
  withField(beat, "dynamics", level === "f" ? null : level);

export const setDynamics =
  (level: Dynamics): EditCommand =>
  (state) =>
    forEachBeatInRange(state, "command.dynamics", (beat) => withDynamics(beat, level));

/** One level louder (1) or softer (−1), each beat from its own. */
export const cycleDynamics =
  (step: 1 | -1): EditCommand =>
  (state) =>
    forEachBeatInRange(state, "command.dynamics", (beat) => {
      const next = DYNAMICS.indexOf(beat.dynamics ?? "f") + step;
      return withDynamics(beat, DYNAMICS[clampIndex(next, DYNAMICS.length)]!);
    });

/** Does nothing when the cursor stands on no beat. */
export const setTremolo =
  (value: NoteValue | null): EditCommand =>
  (state) =>
    getBeat(state.model, state.selection.focus)
      ? setOnBeats(state, "tremoloPicking", value, "command.tremoloPicking")
      : null;

export const setStrum =
  (strum: Strum | null): EditCommand =>
  (state) =>
    forEachBeatInRange(state, "command.strum", (beat) => withField(beat, "strum", strum && { ...strum }));

/** Any shape but "half" is a full barre. */
export const setBarre =
  (barre: { readonly fret: number; readonly shape?: "half" | "full" } | null): EditCommand =>
  (state) => {
    if (barre && !isIntegerInRange(barre.fret, 0, MAX_FRET)) return null;
    return forEachBeatInRange(state, "command.barre", (beat) =>
      withField(beat, "barre", barre && barreOf(barre.fret, barre.shape)),
    );
  };

const barreOf = (fret: number, shape?: "half" | "full"): Barre =>
  shape === "half" ? { fret, shape } : { fret };
