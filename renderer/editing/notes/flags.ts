import type { EditCommand, EditState, NoteModel } from "@quavrelle/model";
import {
  collectStringNoteTargets,
  collectTargetNotes,
  type EditLabel,
  setOnNotes,
  toggleOnNotes,
} from "../steps/index.ts";
import { setTie, toggleTie } from "../ties/index.ts";

interface FlagRow {
  readonly field: keyof NoteModel;
  readonly label: EditLabel;
  readonly targets: (state: EditState) => readonly NoteModel[];
}

/** The techniques that a note has or has not, in the order in which they are offered. */
export const NOTE_FLAGS = {
  tie: { field: "tiedToPrevious", label: "command.tie", targets: collectTargetNotes },
  hammerPull: {
    field: "hammerPullToNext",
    label: "command.hammerPull",
    targets: collectStringNoteTargets,
  },
  palmMute: { field: "isPalmMute", label: "command.palmMute", targets: collectTargetNotes },
  letRing: { field: "isLetRing", label: "command.letRing", targets: collectTargetNotes },
  dead: { field: "isDead", label: "command.dead", targets: collectTargetNotes },
  ghost: { field: "isGhost", label: "command.ghost", targets: collectTargetNotes },
  staccato: { field: "isStaccato", label: "command.staccato", targets: collectTargetNotes },
  tapping: { field: "isTapping", label: "command.tapping", targets: collectTargetNotes },
} as const satisfies Readonly<Record<string, FlagRow>>;

export type NoteFlag = keyof typeof NOTE_FLAGS;

/** Takes the technique from the selected notes when all have it; else gives it to those that lack it. */
export const toggleFlag = (flag: NoteFlag): EditCommand => {
  if (flag === "tie") return toggleTie();
  const { field, label, targets } = NOTE_FLAGS[flag];
  return (state) => toggleOnNotes(state, targets(state), field, true, label);
};

export const toggleHammerPull = () => toggleFlag("hammerPull");
export const togglePalmMute = () => toggleFlag("palmMute");
export const toggleLetRing = () => toggleFlag("letRing");
export const toggleDead = () => toggleFlag("dead");
export const toggleGhost = () => toggleFlag("ghost");
export const toggleStaccato = () => toggleFlag("staccato");
export const toggleTapping = () => toggleFlag("tapping");

/** Gives the technique to all selected notes, or takes it from them, whatever they had. */
export const setNoteFlagEffect = (flag: NoteFlag, on: boolean): EditCommand => {
  if (flag === "tie") return setTie(on);
  const { field, label, targets } = NOTE_FLAGS[flag];
  return (state) => setOnNotes(state, targets(state), field, on || null, label);
};
