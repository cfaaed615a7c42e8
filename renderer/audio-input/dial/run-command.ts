import { type EditState, getBeat, isStringsTrack, type NoteValue } from "@quavrelle/model";
import { type RefObject, useEffect } from "react";
import { isComposing } from "../../controls/index.ts";
import {
  currentInputDots,
  currentInputDuration,
  deleteNote,
  moveBar,
  moveHorizontal,
  type ScoreFields,
  scoreStore,
  setNoteBeatRhythm,
  setRest,
} from "../../editing/index.ts";
import { dialogStore, isDialogOpen, playbackStore, uiSettingsStore } from "../../state/index.ts";
import { type AudioCommandAction, audioInputStore } from "../audio-input-store.ts";
import { advanceFromCursor, captureStore } from "../input-stores.ts";
import { audioDialStore, dialEntries, isAudioDialAccepting } from "./dial.ts";

type Score = Pick<ScoreFields, "model" | "selection" | "undoStack" | "redoStack">;

interface Command {
  /** Whether there is anything to do; always, if it isn't given. */
  readonly isAvailable?: (score: Score) => boolean;
  readonly run: () => void;
}

const previousBeat = ({ model, selection }: EditState) => moveHorizontal(model, selection, -1);
const barBeside =
  (delta: -1 | 1) =>
  ({ model, selection }: EditState) =>
    moveBar(model, selection, delta);

const go = (find: typeof previousBeat): Command => ({
  isAvailable: (score) => find(score) !== null,
  run: () => {
    const selection = find(scoreStore.getState());
    if (selection) scoreStore.setSelection(selection);
  },
});

const COMMANDS: Readonly<Record<Exclude<AudioCommandAction, "durationMenu">, Command>> = {
  undo: { isAvailable: ({ undoStack }) => undoStack.length > 0, run: () => scoreStore.undo() },
  redo: { isAvailable: ({ redoStack }) => redoStack.length > 0, run: () => scoreStore.redo() },
  rest: {
    isAvailable: ({ model, selection: { focus } }) => !focus.isGrace && getBeat(model, focus) !== undefined,
    run: () =>
      scoreStore.group(() => {
        scoreStore.apply(setRest(currentInputDuration(), currentInputDots()));
        advanceFromCursor();
      }),
  },
  dot: { run: toggleInputDot },
  prevBeat: go(previousBeat),
  nextBeat: { run: advanceFromCursor },
  prevBar: go(barBeside(-1)),
  nextBar: go(barBeside(1)),
  deleteNote: {
    isAvailable: (score) => deleteNote()(score) !== null,
    run: () => scoreStore.apply(deleteNote()),
  },
};

export const isAudioCommandAvailable = (action: AudioCommandAction, score: Score): boolean =>
  action === "durationMenu" || (COMMANDS[action].isAvailable?.(score) ?? true);

/** Does what the open string stands for, as if it had been played. Nothing happens where that can't be done. */
export function selectDialString(string: number, now = performance.now()): void {
  const { dial } = audioDialStore.getState();
  const score = scoreStore.getState();
  const track = score.model.tracks[score.selection.focus.trackIndex];
  if (!track || !isAudioDialAccepting(dial)) return;
  const { commandLayout } = audioInputStore.getState();
  const entry = dialEntries(track, dial.layer, commandLayout)[string - 1];
  if (!entry?.item || entry.shadowedBy) return;
  const { item } = entry;
  if (item.kind === "duration") selectInputDuration(item.duration);
  else if (item.action === "durationMenu") {
    audioDialStore.openDurations(now);
    return;
  } else if (isAudioCommandAvailable(item.action, score)) COMMANDS[item.action].run();
  else return;
  audioDialStore.fire(string, item, now);
  captureStore.commandExecuted({ item, at: now / 1000 });
}

/** Chooses the length of the next notes, and of the notes under the cursor. */
function selectInputDuration(duration: NoteValue): void {
  uiSettingsStore.setInputDuration(duration);
  scoreStore.apply(setNoteBeatRhythm({ duration }));
}

function toggleInputDot(): void {
  const dots = currentInputDots() === 1 ? 0 : 1;
  uiSettingsStore.setInputDots(dots);
  scoreStore.apply(setNoteBeatRhythm({ dots }));
}

const TICK_MS = 100;

/** Closes the dial when its time is over, and when what was played to open it no longer holds. */
export function watchAudioDial(): () => void {
  let strings: string | null = null;
  const check = () => {
    const { dial } = audioDialStore.getState();
    const before = strings;
    strings = dial && stringsOfDial();
    if (dial && (strings === null || (before !== null && strings !== before))) audioDialStore.close();
  };
  const stores = [playbackStore, dialogStore, captureStore, audioInputStore, scoreStore, audioDialStore];
  const ends = stores.map((store) => store.subscribe(check));
  const timer = setInterval(() => audioDialStore.tick(performance.now()), TICK_MS);
  return () => {
    clearInterval(timer);
    for (const end of ends) end();
  };
}

/** The open strings that the dial listens for, as a text; null while it may not be open. */
function stringsOfDial(): string | null {
  const { isOn, isListening } = captureStore.getState();
  const { model, selection } = scoreStore.getState();
  const { trackIndex } = selection.focus;
  const track = model.tracks[trackIndex];
  const isAllowed =
    isOn &&
    isListening &&
    audioInputStore.getState().isCommandsEnabled &&
    !playbackStore.getState().isPlaying &&
    !isDialogOpen();
  if (!isAllowed || !track || !isStringsTrack(track)) return null;
  return String([trackIndex, track.tuning, track.capo, track.transposition]);
}

/**
 * Lets Tab lead into the open dial, and closes it with Escape or a press beside it. What had the focus before the
 * dial has it again afterwards.
 */
export function useKeysOfDial(frame: RefObject<HTMLElement | null>, isActive: boolean): void {
  useEffect(() => {
    const dial = frame.current;
    if (!isActive || !dial) return;
    let before: Element | null = null;
    const hasFocus = () => dial.contains(document.activeElement);
    const answerKey = (event: KeyboardEvent) => {
      if (isComposing(event)) return;
      if (event.key === "Escape") audioDialStore.close();
      else if (event.key === "Tab" && !hasFocus()) {
        before = document.activeElement;
        const slots = [...dial.querySelectorAll<HTMLElement>(".dial-slot")];
        slots.at(event.shiftKey ? -1 : 0)?.focus();
      } else return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const answerPress = ({ target }: PointerEvent) => {
      if (!dial.contains(target as Node)) audioDialStore.close();
    };
    // Before everything else that listens to keys.
    window.addEventListener("keydown", answerKey, true);
    window.addEventListener("pointerdown", answerPress, true);
    return () => {
      window.removeEventListener("keydown", answerKey, true);
      window.removeEventListener("pointerdown", answerPress, true);
      if (!hasFocus()) return;
      if (before instanceof HTMLElement && before.isConnected) before.focus();
      else (document.activeElement as HTMLElement).blur();
    };
  }, [frame, isActive]);
}
