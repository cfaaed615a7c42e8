import type { MenuActionId } from "@quavrelle/bridge";
import type { NoteValue } from "@quavrelle/model";

/** The actions that choose a note value, longest first. */
export const NOTE_VALUE_ACTIONS: readonly { readonly id: MenuActionId; readonly value: NoteValue }[] = [
  { id: "note.durWhole", value: "whole" },
  { id: "note.durHalf", value: "half" },
  { id: "note.durQuarter", value: "quarter" },
  { id: "note.durEighth", value: "eighth" },
  { id: "note.dur16", value: "sixteenth" },
  { id: "note.dur32", value: "thirtySecond" },
  { id: "note.dur64", value: "sixtyFourth" },
];
