import { isActionAllowed, type MenuActionId } from "@quavrelle/bridge";
import { collapseTo, isCollapsed } from "@quavrelle/model";
import { useEffect, useEffectEvent } from "react";
import { MENU_COMMANDS } from "../actions/commands.ts";
import { currentInputDuration } from "../input-value.ts";
import { setFret } from "../notes/index.ts";
import { stringNoteAtCursor } from "../notes/places.ts";
import { playbackStore } from "../playback-store.ts";
import { scoreStore } from "../score-store.ts";
import type { KeyAction } from "./bindings.ts";
import { comboFromEvent } from "./combos.ts";
import { createFretEntry, type FretEntry } from "./fret-entry.ts";
import { handBackFocus } from "./hand-back-focus.ts";
import { backToScore, moveToRegion, moveWithinRegion, regionOf } from "./regions.ts";
import { type ResolvedBinding, resolveBinding } from "./resolve-binding.ts";
import { isTextContext } from "./text-context.ts";

interface KeyboardControllerProps {
  /** Any dialog or other overlay that keys belong to. */
  readonly isDialogOpen: boolean;
  /** Everything that is neither a move nor an edit. */
  readonly onAppAction: (id: MenuActionId) => void;
  /** The menu key, or Shift+F10. */
  readonly onMenuKey: () => void;
  /** The first digit of a fret while a second one may follow, for the score to show; else null. */
  readonly onFretBufferChange: (digits: string | null) => void;
}

/** Menus, and whatever else of the page answers keys itself: it carries the attribute `data-keeps-keys`. */
const KEY_OWNERS = '[role="menu"], [data-keeps-keys]';

/** Some input methods tell of a composition by this alone. */
const COMPOSING_KEY_CODE = 229;

/** Turns the keys of the window into edits of the score, while it is mounted. Draws nothing. */
export function KeyboardController({
  isDialogOpen,
  onAppAction,
  onMenuKey,
  onFretBufferChange,
}: KeyboardControllerProps): null {
  const reportFretBuffer = useEffectEvent(onFretBufferChange);

  const answerKey = useEffectEvent((event: KeyboardEvent, frets: FretEntry) => {
    if (isDialogOpen || isForOthers(event)) return;
    const combo = comboFromEvent(event);
    if (moveFocus(combo)) return event.preventDefault();
    if (isForFocusedControl(event.target, combo)) return;
    if (combo === "ContextMenu" || combo === "Shift+F10") {
      event.preventDefault();
      onMenuKey();
      return;
    }
    if (/^\d$/.test(event.key) && !event.metaKey && !event.ctrlKey && !event.altKey) {
      event.preventDefault();
      if (!playbackStore.getState().isPlaying) frets.type(event.key);
      return;
    }
    const resolved = resolveBinding("grid", combo);
    if (!resolved) return;
    event.preventDefault();
    frets.clear();
    run(resolved, onAppAction);
  });

  useEffect(() => {
    const frets = createFretEntry(
      (fret) => scoreStore.apply(setFret(fret, currentInputDuration())) || isFretAtCursor(fret),
      (digits) => reportFretBuffer(digits),
    );
    const listener = (event: KeyboardEvent) => answerKey(event, frets);
    window.addEventListener("keydown", listener);
    const endHandingBack = handBackFocus();
    const unsubscribe = scoreStore.subscribe((state, previous) => {
      if (state.selection !== previous.selection) frets.clear();
    });
    return () => {
      window.removeEventListener("keydown", listener);
      endHandingBack();
      unsubscribe();
      frets.clear();
    };
  }, []);

  return null;
}

function isFretAtCursor(fret: number): boolean {
  const { model, selection } = scoreStore.getState();
  return stringNoteAtCursor(model, selection)?.fret === fret;
}

/** Keys of a text composition, handled keys, and those typed into what answers all keys itself. */
function isForOthers({ isComposing, keyCode, defaultPrevented, target }: KeyboardEvent): boolean {
  return (
    isComposing ||
    keyCode === COMPOSING_KEY_CODE ||
    defaultPrevented ||
    (target instanceof Element && target.closest(KEY_OWNERS) !== null)
  );
}

/** What a control that has the focus answers itself. It can only have got it by keyboard. */
const CONTROL_KEYS = /^(Shift\+)?(Space|Enter|Home|End|PageUp|PageDown|Arrow(Left|Right|Up|Down))$/;

/**
 * A text field needs all keys but those of the File menu, which save what it holds as well; any other control only a
 * few, so that the rest goes on writing.
 */
function isForFocusedControl(target: EventTarget | null, combo: string): boolean {
  if (!isTextContext(target))
    return target instanceof Element && regionOf(target) ? CONTROL_KEYS.test(combo) : false;
  const action = resolveBinding("grid", combo)?.binding.action;
  return !(action?.kind === "app" && action.id.startsWith("file."));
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

function run({ binding, extend }: ResolvedBinding, onAppAction: (id: MenuActionId) => void): void {
  const { action } = binding;
  const { isPlaying } = playbackStore.getState();
  if (action.kind === "nav") moveCursor(action, extend, isPlaying);
  else if (!isActionAllowed(action.id, { isPlaying })) return;
  else if (action.kind === "app") onAppAction(action.id);
  else scoreStore.apply(MENU_COMMANDS[action.id]!());
}

function moveCursor(
  { move, appendOnBlocked }: Extract<KeyAction, { kind: "nav" }>,
  extend: boolean,
  isPlaying: boolean,
): void {
  const { model, selection } = scoreStore.getState();
  const moved = move(model, selection, extend);
  if (moved) scoreStore.setSelection(moved);
  else if (extend) return;
  else if (appendOnBlocked) {
    if (!isPlaying) scoreStore.apply(appendOnBlocked());
  }
  // Whoever can go no further still lets go of what was selected.
  else if (!isCollapsed(selection)) scoreStore.setSelection(collapseTo(selection.focus));
}
