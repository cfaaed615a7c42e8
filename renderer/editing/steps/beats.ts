import {
  type BeatModel,
  beatsInRange,
  type CommandResult,
  type EditState,
  getBeat,
  invalidateBeamDirection,
  mapList,
  updateBeat,
} from "@quavrelle/model";
import { withField } from "./fields.ts";
import { type EditLabel, editResult } from "./result.ts";
import { updateVoicesInRange } from "./voices.ts";

/**
 * Changes every beat of the selection; a collapsed selection is a range of one beat.
 * `change` returns the very same beat where it has nothing to do. Null when no beat changed.
 */
export function forEachBeatInRange(
  state: EditState,
  label: EditLabel,
  change: (beat: BeatModel) => BeatModel,
): CommandResult | null {
  const changed = updateVoicesInRange(state, (voice, first, last) =>
    mapList(voice, "beats", (beat, index) => {
      const after = index < first || index > last ? beat : change(beat);
      return after === beat ? beat : invalidateBeamDirection(beat, after);
    }),
  );
  return editResult(state, changed, label);
}

/** Changes the beat under the cursor only, whatever the selection covers. Null when that changes nothing. */
export function changeFocusedBeat(
  state: EditState,
  label: EditLabel,
  change: (beat: BeatModel) => BeatModel,
): CommandResult | null {
  return editResult(state, updateBeat(state.model, state.selection.focus, change), label);
}

/** Gives every beat of the selection the value, or removes the field when it is null. */
export function setOnBeats<Field extends keyof BeatModel>(
  state: EditState,
  field: Field,
  value: NonNullable<BeatModel[Field]> | null,
  label: EditLabel,
): CommandResult | null {
  return forEachBeatInRange(state, label, (beat) => withField(beat, field, value));
}

/** Removes the value from every beat of the selection when all have it; else gives it to those that lack it. */
export function toggleOnBeats<Field extends keyof BeatModel>(
  state: EditState,
  field: Field,
  value: NonNullable<BeatModel[Field]>,
  label: EditLabel,
): CommandResult | null {
  const allHaveIt = beatsInRange(state.model, state.selection).every(
    (address) => getBeat(state.model, address)?.[field] === value,
  );
  return setOnBeats(state, field, allHaveIt ? null : value, label);
}
