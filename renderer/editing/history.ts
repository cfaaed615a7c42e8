import {
  type CommandResult,
  type Deed,
  type EditState,
  inverseOf,
  isSameValue,
  type Selection,
  type SongChange,
  type SongModel,
  type TrackModel,
  withField,
} from "@quavrelle/model";
import type { TrackMix } from "../state/index.ts";
import type { EditLabel } from "./steps.ts";

/*
 * The history: what undo and redo go back to, and an edit that takes back the last one.
 */

/** A state to return to, and the step that led away from it. */
export interface HistoryEntry extends SongState, Step {}

type SongState = Required<Pick<EditState, "model" | "selection" | "inputLength">>;

/** An edit, or several in one. */
export interface Step extends Pick<CommandResult, "coalesceKey" | "opposite" | "lengths"> {
  readonly label: EditLabel;
  /** When it was made, in milliseconds; refreshed while edits are merged. */
  readonly at: number;
  /** What its edits moved, one after the other. */
  readonly changes: readonly SongChange[];
  /** Where it ended, even if the cursor stayed elsewhere. */
  readonly end: Selection;
  /** How the tracks were mixed that it took away. */
  readonly mixes: TrackMixes;
  /** An AI client made it, so clients may take it back. */
  readonly isByClient: boolean;
}

export type TrackMixes = ReadonlyMap<TrackModel, TrackMix>;

/** A song, and the steps that led to it, oldest first. */
export interface SongWithHistory extends SongState {
  readonly undoStack: readonly HistoryEntry[];
}

/** The edits of one `scoreStore.group`: where they began, and whether their common step stands already. */
export interface EditGroup {
  readonly start: SongState;
  hasStep: boolean;
}

const MAX_UNDO_STEPS = 200;

/** Edits of one kind that follow each other within this time make one step. */
const MERGE_WINDOW_MS = 500;

/** The undo stack after a step to another song. */
export function recordStep(
  { model, selection, inputLength, undoStack }: SongWithHistory,
  next: SongModel,
  step: Step,
  group: EditGroup | null,
): readonly HistoryEntry[] {
  const top = undoStack.at(-1);
  const { coalesceKey, at } = step;
  const isSameKind = coalesceKey !== undefined && coalesceKey === top?.coalesceKey;
  const isMerged = group ? group.hasStep : isSameKind && at - top.at <= MERGE_WINDOW_MS;
  const isBack = isMerged && top?.model === next;
  if (group) group.hasStep = !isBack;
  if (!top || !isMerged) {
    const entry = group
      ? { ...withField(step, "coalesceKey", null), ...group.start }
      : { ...step, model, selection, inputLength };
    return [...undoStack, entry].slice(-MAX_UNDO_STEPS);
  }
  const before = undoStack.slice(0, -1);
  if (isBack) return before;
  const merged = {
    ...withField(top, "lengths", null),
    changes: [...top.changes, ...step.changes],
    end: step.end,
    mixes: new Map([...top.mixes, ...step.mixes]),
  };
  return [...before, group ? withField(merged, "opposite", null) : { ...merged, at }];
}

/**
 * Goes back to the last step of one stack and leaves the way there on the other. That step takes no key
 * along, so the next edit never merges into it. Null when there is no step.
 */
export function travel(
  { model, selection, inputLength }: SongState,
  from: readonly HistoryEntry[],
  to: readonly HistoryEntry[],
  mixesOfGone: (changes: readonly SongChange[]) => TrackMixes,
) {
  const step = from.at(-1);
  if (!step) return null;
  const changes = wayBack(step);
  const mixes = mixesOfGone(changes);
  const way = { ...withField(step, "coalesceKey", null), model, selection, inputLength, changes, mixes };
  return {
    state: { model: step.model, selection: step.selection, inputLength: step.inputLength, changes },
    mixes: step.mixes,
    from: from.slice(0, -1),
    to: [...to, way],
  };
}

const wayBack = ({ changes, model }: HistoryEntry): readonly SongChange[] =>
  inverseOf(changes, model.tracks.length);

/** Whether the step pasted beats and left the cursor there. */
export const isAtPasted = (cursor: Selection, step: Step | undefined): boolean =>
  step?.label === "command.paste" && isSameValue(step.end, cursor);

/**
 * The state before the last step, for an edit that takes that back where it was made; or before several that set the same there
 * one after the other, for one that sets it as it was at first. Null for any other.
 */
export function stateTakenBackTo(
  state: SongWithHistory,
  { deed, selection }: CommandResult,
): Pick<HistoryEntry, "model" | "selection" | "changes" | "end"> | null {
  if (!deed) return null;
  const { leaves, ...done } = deed;
  const steps = stepsTo(state).toReversed();
  const changes: SongChange[] = [];
  for (const step of steps) {
    // Nobody takes back what another did.
    if (step.isByClient !== steps[0]!.isByClient) return null;
    changes.push(...wayBack(step));
    if (isSameValue(done, step.opposite)) {
      const [cursor, end] = leaves ? [selection, leaves] : [step.selection, step.selection];
      return { model: step.model, selection: cursor, end, changes };
    }
    if (!setsTheSame(done, step.opposite)) return null;
  }
  return null;
}

/**
 * The state before the last steps, if these chose one length after the other for the selected beats, and the way back to it. On
 * which string the cursor is, makes no difference.
 */
export function stateBeforeLengths(state: SongWithHistory) {
  const steps = stepsTo(state);
  const isTried = ({ lengths, end }: HistoryEntry, index: number) => {
    const { selection } = steps[index + 1] ?? state;
    return lengths && isSameValue(onStringsOf(selection, end), selection);
  };
  const first = steps.findLastIndex((step, index) => !isTried(step, index)) + 1;
  const tried = steps.slice(first);
  const lengths = tried.at(-1)?.lengths;
  if (!lengths) return null;
  const selection = onStringsOf(state.selection, tried[0]!.selection);
  return { ...tried[0]!, selection, lengths, undoStack: steps.slice(0, first), changes: wayBackOver(tried) };
}

/** Without what one step took back of another: else the way would double with each length that is tried out. */
function wayBackOver(steps: readonly HistoryEntry[]): readonly SongChange[] {
  const way: SongChange[] = [];
  for (const change of steps.toReversed().flatMap(wayBack)) {
    if (isSameValue(inverseOf([change], 0), way.slice(-1))) way.pop();
    else way.push(change);
  }
  return way;
}

/** The other selection, on the strings of the first one. */
const onStringsOf = (selection: Selection, other: Selection): Selection => ({
  anchor: { ...other.anchor, string: selection.anchor.string },
  focus: { ...other.focus, string: selection.focus.string },
});

/** Whether both set the same thing at one place, be it to other values: see `asSetting`. */
function setsTheSame(deed: Deed, other: Deed | undefined): boolean {
  const whatOf = ({ does }: Deed) => (does as { readonly set?: string } | null)?.set;
  const what = whatOf(deed);
  return what !== undefined && other !== undefined && isSameValue([deed.at, what], [other.at, whatOf(other)]);
}

/** The steps that led to the song as it is, oldest first. Those that were taken back since then don't count. */
export function stepsTo({ model, undoStack }: SongWithHistory): readonly HistoryEntry[] {
  const later = undoStack.findIndex((step) => step.model === model);
  return later < 0 ? undoStack : undoStack.slice(0, later);
}

/** The songs before and after each of them that has the label, the last one first. */
export function songsAround(
  state: SongWithHistory,
  label: string,
): readonly (readonly [SongModel, SongModel])[] {
  const steps = stepsTo(state);
  return steps
    .flatMap((step, index) =>
      step.label === label ? [[step.model, (steps[index + 1] ?? state).model] as const] : [],
    )
    .reverse();
}

/** The last of them. */
export const lastStep = (state: SongWithHistory): HistoryEntry | undefined => stepsTo(state).at(-1);
