import { type BarLineStyle, compact, type EditCommand, type MasterBarModel } from "@quavrelle/model";
import { type EditLabel, withField } from "../steps/index.ts";
import { changeFocusedMasterBar, setMasterBarField } from "./focused-master-bar.ts";

const toggleMasterBarFlag =
  (field: "isFreeTime" | "isAnacrusis" | "timeSignatureCommon", label: EditLabel) =>
  (): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, label, (masterBar) =>
      withField(masterBar, field, masterBar[field] ? null : true),
    );

export const toggleFreeTime = toggleMasterBarFlag("isFreeTime", "command.freeTime");
export const toggleAnacrusis = toggleMasterBarFlag("isAnacrusis", "command.anacrusis");
export const toggleTimeSignatureCommon = toggleMasterBarFlag(
  "timeSignatureCommon",
  "command.commonTimeSignature",
);

/** Starts a section with this name, its letter in a box; one of them is enough. Neither takes the section away. */
export const setSection = (text: string | null, marker?: string): EditCommand =>
  setMasterBarField(
    "section",
    text || marker ? { text: text ?? "", ...(marker && { marker }) } : null,
    "command.section",
  );

/** Null lets the bar line follow from the music. A light double line at the right is a double bar instead. */
export const setBarLine =
  (side: "left" | "right", style: BarLineStyle | null): EditCommand =>
  (state) => {
    if (side === "right" && style === "lightLight") return null;
    return changeFocusedMasterBar(state, "command.barLine", (masterBar) => {
      if (side === "left") return withField(masterBar, "barLineLeft", style);
      const changed = withField(masterBar, "barLineRight", style);
      if (changed === masterBar || style === null) return changed;
      return compact<MasterBarModel>({ ...changed, isDoubleBar: undefined });
    });
  };
