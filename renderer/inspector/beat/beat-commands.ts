/*
 * Builds commands that change one part of a strum, a barre or the lyrics. They read the focused
 * beat from the state they are run on, not when they are built, so the kept part is current.
 */
import {
  type Barre,
  type EditCommand,
  getBeat,
  type StrumDirection,
  type StrumSpeed,
} from "@quavrelle/model";
import { setBarre, setLyrics, setStrum } from "../../editing/index.ts";

/*
 * Edits of one half of a value. The other half is that of the beat under the cursor.
 */

/** Whoever rolls a chord takes their time. */
export const defaultStrumSpeed = (direction: StrumDirection): StrumSpeed =>
  direction.startsWith("arpeggio") ? "slow" : "fast";

export const setStrumDirection =
  (direction: StrumDirection | null): EditCommand =>
  (state) => {
    const speed = getBeat(state.model, state.selection.focus)?.strum?.speed;
    // A null direction is passed on and skips the speed. Otherwise an existing speed survives a
    // change of direction, and the default fills in only for a new strum.
    return setStrum(direction && { direction, speed: speed ?? defaultStrumSpeed(direction) })(state);
  };

export const setStrumSpeed =
  (speed: StrumSpeed): EditCommand =>
  (state) => {
    const strum = getBeat(state.model, state.selection.focus)?.strum;
    // Without a strum there is nothing to give a speed to, so the result is null.
    return strum ? setStrum({ ...strum, speed })(state) : null;
  };

export const toggleBarre = (on: boolean): EditCommand => setBarre(on ? { fret: 1 } : null);

const changeBarre =
  (change: { readonly fret?: number; readonly shape?: "full" | "half" }): EditCommand =>
  (state) => {
    const barre: Barre | undefined = getBeat(state.model, state.selection.focus)?.barre;
    return barre ? setBarre({ ...barre, ...change })(state) : null;
  };

export const setBarreFret = (fret: number): EditCommand => changeBarre({ fret });
export const setBarreShape = (shape: "full" | "half"): EditCommand => changeBarre({ shape });

export const setFirstLyricsLine =
  (text: string): EditCommand =>
  (state) => {
    // Later lines are kept; a beat without lyrics ends up with `text` alone.
    const [, ...others] = getBeat(state.model, state.selection.focus)?.lyrics ?? [];
    return setLyrics([text, ...others])(state);
  };
