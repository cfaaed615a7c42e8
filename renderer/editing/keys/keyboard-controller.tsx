import type { AppActionId } from "@quavrelle/bridge";
import { useEffect, useEffectEvent } from "react";
import { currentInputDuration } from "../input-value.ts";
import { setFret } from "../notes/index.ts";
import { playbackStore } from "../playback-store.ts";
import { scoreStore } from "../score-store.ts";
import type { KeyAction } from "./bindings.ts";
import { comboFromEvent } from "./combos.ts";
import { createFretEntry, type FretEntry } from "./fret-entry.ts";
import { type ResolvedBinding, resolveBinding } from "./resolve-binding.ts";
import { isTextContext } from "./text-context.ts";

interface KeyboardControllerProps {
  /** Any dialog or other overlay that keys belong to. */
  readonly isDialogOpen: boolean;
  readonly onAppAction: (id: AppActionId) => void;
  /** The first digit of a fret while a second one may follow, for the score to show; else null. */
  readonly onFretBufferChange: (digits: string | null) => void;
}

/** Menus, and whatever else of the page answers keys itself: it carries the attribute `data-keeps-keys`. */
const KEY_OWNERS = '[role="menu"], [data-keeps-keys]';

/** Some input methods tell of a composition by this alone. */
const COMPOSING_KEY_CODE = 229;

/** What keys don't do while the song plays. */
const STOPPED_ONLY: ReadonlySet<AppActionId> = new Set<AppActionId>([
  "undo",
  "redo",
  "cut",
  "paste",
  "openBendEditor",
  "openTupletDialog",
  "openSectionDialog",
  "toggleSystemBreak",
]);

/** Turns the keys of the window into edits of the score, while it is mounted. Draws nothing. */
export function KeyboardController({
  isDialogOpen,
  onAppAction,
  onFretBufferChange,
}: KeyboardControllerProps): null {
  const reportFretBuffer = useEffectEvent(onFretBufferChange);

  const answerKey = useEffectEvent((event: KeyboardEvent, frets: FretEntry) => {
    if (isDialogOpen || isForOthers(event)) return;
    if (/^\d$/.test(event.key) && !event.metaKey && !event.ctrlKey && !event.altKey) {
      event.preventDefault();
      if (!playbackStore.getState().isPlaying) frets.type(event.key);
      return;
    }
    const resolved = resolveBinding("grid", comboFromEvent(event));
    if (!resolved) return;
    event.preventDefault();
    frets.clear();
    run(resolved, onAppAction);
  });

  useEffect(() => {
    const frets = createFretEntry(
      (fret) => scoreStore.apply(setFret(fret, currentInputDuration())),
      (digits) => reportFretBuffer(digits),
    );
    const listener = (event: KeyboardEvent) => answerKey(event, frets);
    window.addEventListener("keydown", listener);
    const unsubscribe = scoreStore.subscribe((state, previous) => {
      if (state.selection !== previous.selection) frets.clear();
    });
    return () => {
      window.removeEventListener("keydown", listener);
      unsubscribe();
      frets.clear();
    };
  }, []);

  return null;
}

/** Keys of a text composition, handled keys, and those typed into something that needs them itself. */
function isForOthers(event: KeyboardEvent): boolean {
  const { target, keyCode } = event;
  return (
    event.isComposing ||
    keyCode === COMPOSING_KEY_CODE ||
    event.defaultPrevented ||
    (target instanceof Element && target.closest(KEY_OWNERS) !== null) ||
    isTextContext(target)
  );
}

function run({ binding, extend }: ResolvedBinding, onAppAction: (id: AppActionId) => void): void {
  const { action } = binding;
  const { isPlaying } = playbackStore.getState();
  if (action.kind === "nav") moveCursor(action, extend, isPlaying);
  else if (action.kind === "app") {
    if (!(isPlaying && STOPPED_ONLY.has(action.id))) onAppAction(action.id);
  } else if (!isPlaying) scoreStore.apply(action.create());
}

function moveCursor(
  { move, appendOnBlocked }: Extract<KeyAction, { kind: "nav" }>,
  extend: boolean,
  isPlaying: boolean,
): void {
  const { model, selection } = scoreStore.getState();
  const moved = move(model, selection, extend);
  if (moved) scoreStore.setSelection(moved);
  else if (appendOnBlocked && !extend && !isPlaying) scoreStore.apply(appendOnBlocked());
}
