import {
  isActionAllowed,
  isApplePlatform,
  isRepeated,
  type MenuActionId,
  runtimePlatform,
} from "@quavrelle/bridge";
import { collapseTo, getBeat, isCollapsed, isSameValue, MAX_FRET, selectionAfter } from "@quavrelle/model";
import { useEffect, useEffectEvent, useRef } from "react";
import { flushSync } from "react-dom";
import { useStore } from "zustand";
import {
  backToScore,
  comboFromEvent,
  focusedElement,
  handBackFocus,
  isComposing,
  isTextContext,
  moveToRegion,
  moveWithinRegion,
  regionOf,
} from "../controls/index.ts";
import {
  catchUpWithScore,
  enterFret,
  scoreStore,
  stringNoteAtCursor,
  typeInScore,
} from "../editing/index.ts";
import { dialogStore, isDialogOpen, playbackStore, windowStore } from "../state/index.ts";
import { isOnStrings, runAction } from "./actions.ts";
import { chooseBottomPanelTab } from "./bottom-panel-state.ts";
import { type KeyAction, resolveBinding } from "./keymap.ts";

/** The keys of the score. They work from the moment a document is open, also while its view is still loading. */
export function Keyboard() {
  const isBlocked = useStore(dialogStore, isDialogOpen);
  return (
    <KeyboardController
      isDialogOpen={isBlocked}
      onAppAction={runAction}
      onMenuKey={openMenuAtCursor}
      onFretBufferChange={(fretBuffer) => windowStore.setState({ fretBuffer })}
    />
  );
}

/** As a right click there would. Nothing happens while the cursor is out of sight. */
function openMenuAtCursor(): void {
  const cursor = document.querySelector(".edit-cursor")?.getBoundingClientRect();
  if (cursor) windowStore.setState({ scoreMenuAt: { x: cursor.right, y: cursor.bottom, pasteAt: null } });
}

interface KeyboardControllerProps {
  /** Any dialog or other overlay that keys belong to. */
  readonly isDialogOpen: boolean;
  /** Everything but moves and frets. May give a promise of when it is done. */
  readonly onAppAction: (id: MenuActionId) => unknown;
  /** The menu key, or Shift+F10, where no control has a menu of its own. */
  readonly onMenuKey: () => void;
  /** The first digit of a fret while a second one may follow, for the score to show; else null. */
  readonly onFretBufferChange: (digits: string | null) => void;
}

/** Menus, and whatever else of the page answers keys itself: it carries the attribute `data-keeps-keys`. */
const KEY_OWNERS = '[role="menu"], [data-keeps-keys]';

/** Turns the keys of the window into edits of the score, while it is mounted. Draws nothing. */
export function KeyboardController({
  isDialogOpen,
  onAppAction,
  onMenuKey,
  onFretBufferChange,
}: KeyboardControllerProps): null {
  const reportFretBuffer = useEffectEvent(onFretBufferChange);
  /** The bar in which the key went down that is held now, if that was at a rest. */
  const restsOf = useRef<number | null>(null);
  /**
   * The Shift that is held has typed a digit, as French and Czech keyboards want it. The arrows of whoever is slow to
   * release it select nothing.
   */
  const isShiftSpent = useRef(false);

  const answerKey = useEffectEvent((event: KeyboardEvent, frets: FretEntry, inTurn: Queue) => {
    if (!event.shiftKey || (event.key === "Shift" && !event.repeat)) isShiftSpent.current = false;
    if (isDialogOpen || isForOthers(event)) return;
    const combo = comboFromEvent(event);
    if (moveFocus(combo)) return event.preventDefault();
    if (isForFocusedControl(event, combo)) return;
    if (combo === "ContextMenu" || combo === "Shift+F10") {
      event.preventDefault();
      inTurn(() => openOwnMenu() || onMenuKey());
      return;
    }
    if (/^\d$/.test(event.key) && !event.metaKey && !event.ctrlKey && !event.altKey) {
      event.preventDefault();
      isShiftSpent.current = event.shiftKey;
      if (event.repeat) return;
      inTurn(() => {
        if (playbackStore.getState().isPlaying) return;
        if (isOnStrings()) writeFirst(event, () => frets.type(event.key));
        // Whoever types them to a piano or drums finds there what its notes are written with.
        else chooseBottomPanelTab("fretboard");
      });
      return;
    }
    const isPlainArrow = isShiftSpent.current && event.key.startsWith("Arrow");
    const resolved = (isPlainArrow && resolveBinding(combo.replace("Shift+", ""))) || resolveBinding(combo);
    if (!resolved) return;
    event.preventDefault();
    const { action } = resolved.binding;
    if (event.repeat && action.kind !== "nav" && !isRepeated(action.id)) return;
    inTurn(() => {
      const restAt = barOfRestAtCursor();
      if (!event.repeat) restsOf.current = restAt;
      // Whoever clears the rests of a bar loses no notes by holding the key too long.
      else if (isDeletingBeats(action) && restsOf.current !== null && restAt !== restsOf.current) return;
      frets.clear();
      return action.kind === "nav"
        ? writeFirst(event, () => moveCursor(action, resolved.extend, event.repeat))
        : run(action, onAppAction);
    });
  });

  useEffect(() => {
    const frets = createFretEntry(
      (fret) => scoreStore.apply(enterFret(fret)) || isFretAtCursor(fret),
      (digits) => reportFretBuffer(digits),
    );
    const inTurn = createQueue();
    const listener = (event: KeyboardEvent) => answerKey(event, frets, inTurn);
    window.addEventListener("keydown", listener);
    for (const type of PANEL_USES) window.addEventListener(type, bringPanelsUpToDate, true);
    const endHandingBack = handBackFocus();
    const unsubscribe = scoreStore.subscribe(({ model, selection, changes }, previous) => {
      // An AI client may edit the song between two digits.
      const same =
        model === previous.model ? previous.selection : selectionAfter(changes, previous.selection);
      if (!isSameValue(selection, same)) frets.clear();
    });
    return () => {
      window.removeEventListener("keydown", listener);
      for (const type of PANEL_USES) window.removeEventListener(type, bringPanelsUpToDate, true);
      endHandingBack();
      unsubscribe();
      frets.clear();
    };
  }, []);

  return null;
}

/** Who writes or moves in the music sees that before the panels follow, unless the key came from a control of one. */
const writeFirst = ({ target }: KeyboardEvent, write: () => unknown): unknown =>
  target instanceof Element && regionOf(target) !== undefined ? write() : typeInScore(write);

/**
 * With these begins whatever a pointer or a screen reader does with a panel. A window that gets hidden shows no next picture
 * for them to follow.
 */
const PANEL_USES = [
  "pointerdown",
  "mousedown",
  "click",
  "contextmenu",
  "focusin",
  "visibilitychange",
] as const;

/** Their controls must go on from the song as it is. Where the focus comes in, React may be at work itself. */
const bringPanelsUpToDate = ({ type }: Event): void => {
  if (type === "focusin") catchUpWithScore();
  else flushSync(catchUpWithScore);
};

/** Opens the menu that a right click on the control with the focus opens; false where there is none. */
function openOwnMenu(): boolean {
  const control = focusedElement();
  if (!control) return false;
  const { left, bottom } = control.getBoundingClientRect();
  const place = { clientX: left, clientY: bottom };
  return !control.dispatchEvent(new MouseEvent("contextmenu", { ...place, bubbles: true, cancelable: true }));
}

/** Null at a note. */
function barOfRestAtCursor(): number | null {
  const { model, selection } = scoreStore.getState();
  return getBeat(model, selection.focus)?.isRest ? selection.focus.barIndex : null;
}

const isDeletingBeats = (action: KeyAction): boolean =>
  action.kind !== "nav" && action.id === "note.deleteBeat";

function isFretAtCursor(fret: number): boolean {
  const { model, selection } = scoreStore.getState();
  return stringNoteAtCursor(model, selection)?.fret === fret;
}

/** Keys of a text composition, handled keys, and those typed into what answers all keys itself. */
function isForOthers(event: KeyboardEvent): boolean {
  const { defaultPrevented, target } = event;
  const isOwned = target instanceof Element && target.closest(KEY_OWNERS) !== null;
  return isComposing(event) || defaultPrevented || isOwned;
}

/**
 * What a control that has the focus answers by itself. It can only have got it by keyboard. Arrow keys that it has a use
 * for are handled by now; from all others, a drum pad say, they lead on through the score. Whoever presses Delete there
 * means the control, and no note.
 */
const CONTROL_KEYS = /^(Shift\+)?(Space|Enter|Home|End|PageUp|PageDown|Delete|Backspace)$/;

function isForFocusedControl(event: KeyboardEvent, combo: string): boolean {
  const { target } = event;
  if (isTextContext(target)) return isForCaret(event) || !isForProgram(combo);
  return target instanceof Element && regionOf(target) !== undefined && CONTROL_KEYS.test(combo);
}

/** On a Mac, Control with a letter moves the caret in every text field: Control+N to the next line. */
const isForCaret = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean =>
  isApplePlatform(runtimePlatform()) && ctrlKey && !(metaKey || altKey || shiftKey) && /^\p{L}$/u.test(key);

/**
 * The keys with Ctrl or Cmd that a text field has no use for: those that save, open a dialog or change the view. Its own
 * are those that undo, copy and paste, and all that edit the song or move in it.
 */
function isForProgram(combo: string): boolean {
  const action = resolveBinding(combo)?.binding.action;
  return combo.startsWith("Mod+") && action?.kind === "app" && !action.id.startsWith("edit.");
}

/** Moves the focus through the window where the key asks for it. */
function moveFocus(combo: string): boolean {
  const region = regionOf(document.activeElement);
  if (combo === "F6" || combo === "Shift+F6") moveToRegion(combo === "F6" ? 1 : -1);
  else if (region && (combo === "Tab" || combo === "Shift+Tab"))
    moveWithinRegion(region, combo === "Tab" ? 1 : -1);
  else if (region && combo === "Escape") backToScore();
  else return false;
  return true;
}

/** Runs what a key asks for: at once, or behind the key before it if that is not done yet. */
type Queue = (run: () => unknown) => void;

/** How long keys wait for a clipboard that doesn't answer, in milliseconds. */
const LONGEST_WAIT = 2000;

function createQueue(): Queue {
  let last: Promise<unknown> | null = null;
  return (run) => {
    const done = last ? last.then(run, run) : run();
    if (!(done instanceof Promise)) return;
    const turn = Promise.race([done, new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT))]);
    last = turn;
    void turn.finally(() => {
      if (last === turn) last = null;
    });
  };
}

/** Gives a promise where the next key has to wait: those behind Ctrl+V mean the pasted notes. */
function run({ id }: Exclude<KeyAction, CursorKey>, onAppAction: (id: MenuActionId) => unknown): unknown {
  if (!isActionAllowed(id, { isPlaying: playbackStore.getState().isPlaying })) return undefined;
  const done = onAppAction(id);
  return id.startsWith("edit.") ? done : undefined;
}

type CursorKey = Extract<KeyAction, { kind: "nav" }>;

/** Only a key that was just pressed makes room behind the song's end: a held one stops there. */
function moveCursor({ move, appendOnBlocked }: CursorKey, extend: boolean, isHeld: boolean): void {
  const { model, selection } = scoreStore.getState();
  const moved = move(model, selection, extend);
  if (moved) scoreStore.setSelection(moved);
  else if (appendOnBlocked && !extend) {
    if (!isHeld && !playbackStore.getState().isPlaying) scoreStore.apply(appendOnBlocked());
  }
  // Whoever can go no further still lets go of what was selected.
  else if (!extend && !isCollapsed(selection)) scoreStore.setSelection(collapseTo(selection.focus));
  // And comes back to a cursor that was scrolled out of sight.
  windowStore.getState().scoreView?.scrollToAddress(scoreStore.getState().selection.focus);
}

/** How long a digit waits for a second one. */
const SECOND_DIGIT_MS = 600;

interface FretEntry {
  /** A digit from 0 to 9. */
  type(digit: string): void;
  /** Ends the number: the next digit starts a new one. */
  clear(): void;
}

/**
 * Makes fret numbers of typed digits. The first digit counts at once, a second one within a moment
 * makes it a number of two digits if there is such a fret.
 *
 * `enter` writes a fret and tells whether it stands there now. `onPending` hears of the digit that waits
 * for a second one, and null once it no longer does.
 */
function createFretEntry(
  enter: (fret: number) => boolean,
  onPending: (digit: string | null) => void,
): FretEntry {
  let pending = "";
  let timer: ReturnType<typeof setTimeout> | undefined;

  const clear = () => {
    clearTimeout(timer);
    if (pending === "") return;
    pending = "";
    onPending(null);
  };

  const type = (digit: string) => {
    const first = pending;
    if (first !== "" && Number(first + digit) <= MAX_FRET) {
      enter(Number(first + digit));
      clear();
      return;
    }
    const isEntered = enter(Number(digit));
    if (!isEntered && first === "") return;
    clearTimeout(timer);
    pending = digit;
    onPending(digit);
    timer = setTimeout(clear, SECOND_DIGIT_MS);
  };

  return { type, clear };
}
