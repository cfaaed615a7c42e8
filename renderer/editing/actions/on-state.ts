/*
 * Works out which menu actions show as checked, from the song, the selection and a few optional
 * view settings. A table maps action ids to rules, and small builders turn a test of one beat, bar
 * or note into a rule that first finds its target through the selection. The lookup at the end
 * runs the rule for an id; an action without one reads as off.
 */
import type { MenuActionId } from "@quavrelle/bridge";
import {
  type BeatModel,
  type EditState,
  getBeat,
  hasSystemBreak,
  isStringNote,
  type MasterBarModel,
  type NoteModel,
} from "@quavrelle/model";
import { whammyEditorTarget } from "../beats/index.ts";
import { bendEditorTarget } from "../notes/index.ts";
import { selectionNoteTargets } from "../steps/index.ts";
import type { ActionContext } from "./action-context.ts";
import { NOTE_VALUE_ACTIONS } from "./note-values.ts";

/** Without the loop switch and a scope, looping and system breaks read as off. */
export type OnStateContext = EditState & Partial<ActionContext>;

/**
 * Settings may be missing from the context, so a rule that reads one must turn undefined into
 * false.
 */
type Rule = (context: OnStateContext) => boolean;

/**
 * Looks at the focused beat alone, while the note rules below test all the notes that the
 * selection targets.
 */
const ofBeat =
  (test: (beat: BeatModel) => boolean): Rule =>
  ({ model, selection }) => {
    const beat = getBeat(model, selection.focus);
    return beat !== undefined && test(beat);
  };

const ofMasterBar =
  (test: (masterBar: MasterBarModel) => boolean): Rule =>
  ({ model, selection }) => {
    // The focus may point at no bar; the action then reads as off.
    const masterBar = model.masterBars[selection.focus.barIndex];
    return masterBar !== undefined && test(masterBar);
  };

/**
 * `every` is true of an empty list, so without the length check a selection with no notes would
 * show these actions as checked.
 */
const areAll = (notes: readonly NoteModel[], test: (note: NoteModel) => boolean): boolean =>
  notes.length > 0 && notes.every(test);

/** True of all the notes that an edit would change, and of at least one. */
const ofNotes =
  (test: (note: NoteModel) => boolean): Rule =>
  ({ model, selection }) =>
    areAll(selectionNoteTargets(model, selection), test);

/**
 * Other notes are dropped before the test, so they can't hold the mark back: two string notes that
 * slide out and one other note still give true.
 */
const ofStringNotes =
  (test: (note: NoteModel) => boolean): Rule =>
  ({ model, selection }) =>
    areAll(selectionNoteTargets(model, selection).filter(isStringNote), test);

/**
 * Dots are compared exactly: a quarter with two dots checks "note.durQuarter" and
 * "note.doubleDot", but not "note.dot".
 */
const RULES: Partial<Readonly<Record<MenuActionId, Rule>>> = {
  ...Object.fromEntries(
    NOTE_VALUE_ACTIONS.map(({ id, value }) => [id, ofBeat((beat) => beat.duration === value)]),
  ),
  "note.dot": ofBeat((beat) => beat.dots === 1),
  "note.doubleDot": ofBeat((beat) => beat.dots === 2),
  "note.tuplet": ofBeat((beat) => beat.tuplet !== undefined),
  "note.rest": ofBeat((beat) => beat.isRest === true),
  "note.grace": ({ selection }) => selection.focus.isGrace === true,

  "note.tie": ofNotes((note) => note.tiedToPrevious === true),
  "note.hammerPull": ofStringNotes((note) => note.hammerPullToNext === true),
  "note.slide": ofStringNotes((note) => note.slide?.out !== undefined),
  "note.vibrato": ofNotes((note) => note.vibrato !== undefined),
  "note.bend": ({ model, selection }) => bendEditorTarget(model, selection)?.bend !== undefined,
  "note.whammy": ({ model, selection }) => whammyEditorTarget(model, selection)?.whammy !== undefined,
  "note.palmMute": ofNotes((note) => note.isPalmMute === true),
  "note.letRing": ofNotes((note) => note.isLetRing === true),
  "note.dead": ofNotes((note) => note.isDead === true),
  "note.ghost": ofNotes((note) => note.isGhost === true),
  "note.staccato": ofNotes((note) => note.isStaccato === true),
  "note.tapping": ofNotes((note) => note.isTapping === true),
  "note.accent": ofNotes((note) => note.accent !== undefined),
  "note.harmonic": ofStringNotes((note) => note.harmonic !== undefined),
  "note.ornament": ofNotes((note) => note.ornament !== undefined),

  "bar.repeatStart": ofMasterBar((bar) => bar.repeatStart === true),
  "bar.repeatEnd": ofMasterBar((bar) => bar.repeatEnd !== undefined),
  "bar.systemBreak": ({ model, selection, systemBreakScope }) =>
    systemBreakScope !== undefined && hasSystemBreak(model, systemBreakScope, selection.focus.barIndex),
  "play.loop": ({ isLoopEnabled }) => isLoopEnabled === true,
};

/** Whether a menu shows the action as checked. */
export const isActionOn = (id: MenuActionId, context: OnStateContext): boolean =>
  RULES[id]?.(context) ?? false;
