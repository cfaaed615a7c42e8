/*
 * Turns what a string stands for into an icon. Actions are looked up in a table that the compiler
 * keeps complete, and note values take their glyph from the same options that the controls offer.
 * A missing item gives a dash, so callers can pass null for an unassigned string.
 */
import type { ReactNode } from "react";
import type { AudioCommandAction, DialItem } from "../../contracts/index.ts";
import { NOTE_VALUE_OPTIONS } from "../../controls/index.ts";
import {
  IconChevronLeft,
  IconChevronRight,
  IconDash,
  IconNoteValue,
  IconRedo,
  IconRestAdvance,
  IconTrash,
  IconUndo,
} from "../../icons/index.ts";

const ACTION_ICONS: Readonly<Record<AudioCommandAction, (size: number) => ReactNode>> = {
  undo: (size) => <IconUndo size={size} />,
  redo: (size) => <IconRedo size={size} />,
  rest: (size) => <IconRestAdvance size={size} />,
  durationMenu: (size) => <IconNoteValue value={8} size={size} />,
  dot: (size) => <IconNoteValue value={4} dotted size={size} />,
  prevBeat: (size) => <IconChevronLeft size={size} />,
  nextBeat: (size) => <IconChevronRight size={size} />,
  prevBar: (size) => <IconChevronLeft size={size} />,
  nextBar: (size) => <IconChevronRight size={size} />,
  deleteNote: (size) => <IconTrash size={size} />,
};

/** The pictogram of what a string stands for; a dash for nothing. */
export function dialItemIcon(item: DialItem | null, size = 16): ReactNode {
  if (!item) return <IconDash size={size} />;
  if (item.kind === "action") return ACTION_ICONS[item.action](size);
  // Every duration must be among the options; otherwise `option` is undefined and the next line
  // throws.
  const option = NOTE_VALUE_OPTIONS.find(({ value }) => value === item.duration)!;
  return <IconNoteValue value={option.glyph} size={size} />;
}
