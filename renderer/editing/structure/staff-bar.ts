import type { BarModel, BarNumberDisplay, Clef, EditCommand, Ottava, SimileMark } from "@quavrelle/model";
import { changeFocusedBar, type EditLabel, withField } from "../steps/index.ts";

/*
 * What belongs to one staff's bar: these commands change the bar under the cursor in its track alone.
 */

const setBarField =
  <Field extends keyof BarModel>(
    field: Field,
    value: BarModel[Field] | null,
    label: EditLabel,
  ): EditCommand =>
  (state) =>
    changeFocusedBar(state, label, (bar) => withField(bar, field, value));

export const setClef = (clef: Clef): EditCommand =>
  setBarField("clef", clef === "g2" ? null : clef, "command.clef");

export const setClefOttava = (ottava: Ottava | null): EditCommand =>
  setBarField("clefOttava", ottava, "command.ottava");

export const setSimileMark = (mark: SimileMark | null): EditCommand =>
  setBarField("simileMark", mark, "command.simileMark");

/** Null goes by the song's setting. */
export const setBarNumberDisplay = (mode: BarNumberDisplay | null): EditCommand =>
  setBarField("barNumberDisplay", mode, "command.barNumberDisplay");
