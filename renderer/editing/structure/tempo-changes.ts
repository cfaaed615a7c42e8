import {
  compact,
  type EditCommand,
  isNumberInRange,
  removeAt,
  replaceAt,
  type TempoChange,
} from "@quavrelle/model";
import { withField } from "../steps/index.ts";
import { changeFocusedMasterBar } from "./focused-master-bar.ts";

/** A new tempo somewhere in the bar, from 0, its start, to 1, its end. It comes after others at that place. */
export const addTempoChange =
  (bpm: number, position: number): EditCommand =>
  (state) => {
    if (!isNumberInRange(bpm, Number.MIN_VALUE) || !isNumberInRange(position, 0, 1)) return null;
    return changeFocusedMasterBar(state, "command.tempoChange", (masterBar) => ({
      ...masterBar,
      tempoChanges: [...(masterBar.tempoChanges ?? []), { position, bpm }].sort(
        (a, b) => a.position - b.position,
      ),
    }));
  };

/** Lets the tempo glide to the bar's tempo change at the index, or jump there. */
export const toggleTempoChangeLinear =
  (index: number): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, "command.tempoChangeLinear", (masterBar) => {
      const { tempoChanges = [] } = masterBar;
      const change = tempoChanges[index];
      if (!change) return masterBar;
      const toggled = compact<TempoChange>({ ...change, isLinear: change.isLinear ? undefined : true });
      return { ...masterBar, tempoChanges: replaceAt(tempoChanges, index, toggled) };
    });

export const removeTempoChange =
  (index: number): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, "command.removeTempoChange", (masterBar) => {
      const { tempoChanges = [] } = masterBar;
      if (!tempoChanges[index]) return masterBar;
      return withField(
        masterBar,
        "tempoChanges",
        tempoChanges.length > 1 ? removeAt(tempoChanges, index) : null,
      );
    });
