import {
  type BeatModel,
  type EditCommand,
  getBeat,
  isWhammyCurve,
  type Selection,
  type SongModel,
  type Whammy,
} from "@quavrelle/model";
import { forEachBeatInRange, withField } from "../steps/index.ts";

/** The beat that the whammy bar editor edits: the one under the cursor, unless it is a rest. */
export function whammyEditorTarget(model: SongModel, { focus }: Selection): BeatModel | null {
  const beat = getBeat(model, focus);
  return beat && !beat.isRest && beat.notes.length > 0 ? beat : null;
}

/** Moves the whammy bar at every selected beat but rests. Null leaves it alone at all of them. */
export const setWhammy =
  (whammy: Whammy | null): EditCommand =>
  (state) => {
    if (whammy && !isValidWhammy(whammy)) return null;
    return forEachBeatInRange(state, "command.whammy", (beat) =>
      whammy && beat.isRest ? beat : withField(beat, "whammy", whammy && copyOf(whammy)),
    );
  };

/** A whammy that does nothing is none: it needs at least one point. */
export const isValidWhammy = (whammy: Whammy): boolean => whammy.points.length > 0 && isWhammyCurve(whammy);

const copyOf = ({ type, points }: Whammy): Whammy => ({
  type,
  points: points.map((point) => ({ ...point })),
});
