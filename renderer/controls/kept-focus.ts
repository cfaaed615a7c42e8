import type { End } from "../state/index.ts";
import { CALM_MS } from "./calm.ts";
import { focusScore, isAtWork, isTextContext, listen, tabStopsIn, wasEntered } from "./focus.ts";

/** What keeps the focus among its own controls. */
const SCOPES = '[role="dialog"], [data-region], main';

/** They press the control that has the focus. All others may go on: arrows lead through the score from there. */
const PRESSING_KEYS = ["Enter", " "];

/** Where somebody works by keyboard. */
interface Place {
  readonly control: HTMLElement;
  /** What it stands in, from the inside out, up to its part of the window or its dialog. */
  readonly around: readonly HTMLElement[];
  /** The controls before it there. */
  readonly before: readonly HTMLElement[];
}

const scopeOf = ({ around }: Place): HTMLElement => around.at(-1)!;

/** After a click the keys write again, except in a dialog. */
const staysThere = (place: Place): boolean => isDialog(scopeOf(place)) || !wasEntered(place.control);

const isDialog = ({ role }: HTMLElement): boolean => role === "dialog";

/** The part of the window where somebody is, which may be the score, and each dialog that stands over it. */
let places: readonly Place[] = [];

/** Whoever works by keyboard goes back to the score with the next control that goes. */
export function forgetPlace(): void {
  places = [];
}

/**
 * Some controls go away or rest when they are used: the button that removes a pedal, or that undoes the last edit. Their
 * neighbour then has the focus, so that whoever works by keyboard stays there, and no key that is meant for it edits
 * the music. Where no control is left, the keys write in the score. Gives the function that ends this.
 */
export function keepFocus(): End {
  let lastKey = "";
  /**
   * What the last key pressed. Held on, it presses nothing else: neither the neighbour of what it took away, nor the answer
   * to a question that it has asked.
   */
  let pressed: Element | null = null;
  /** Until then it is no better when pressed anew: whoever undoes all edits in a row wants none of them redone. */
  let calmAt = 0;
  /** What lost the focus to nothing: it was left on purpose if it is still there a moment later. */
  let left: EventTarget | null = null;
  /** What the focus is on its way to: a field that is left may change the page before it gets there. */
  let coming: EventTarget | null = null;
  const look = () => {
    if (coming instanceof HTMLElement && isWithinReach(coming)) return;
    // A dialog of the program's own frame has the keyboard while the page is without focus.
    if (isAtWork(document.activeElement) || !document.hasFocus()) return;
    places = places.filter(
      (place) => scopeOf(place).isConnected && !(place.control === left && isWithinReach(place.control)),
    );
    const place = places.at(-1);
    // What stands over it is about to take the focus, or to give it back.
    if (place && scopeOf(place).closest("[inert]")) return;
    const next = place && staysThere(place) ? neighbourOf(place, place.control === pressed) : null;
    if (!place || !next) return focusScore();
    const { control } = place;
    const doesTheSame = next === control || (!control.isConnected && isLike(next, control));
    pressed = null;
    calmAt = doesTheSame ? 0 : performance.now() + CALM_MS;
    next.focus();
  };
  /** Menus and dialogs that close give the focus back by themselves, a moment later. */
  const lookSoon = () => queueMicrotask(() => queueMicrotask(look));

  const changes = new MutationObserver(lookSoon);
  changes.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ["disabled", "inert", "tabindex"],
  });
  const endListening = listen(
    {
      focusin: ({ target }) => {
        coming = null;
        // After a click the score has the keys again by now.
        if (document.activeElement !== target) return;
        left = null;
        const place = placeOf(target as HTMLElement);
        if (place) places = [...placesUnder(scopeOf(place)), place];
      },
      focusout: ({ target, relatedTarget }) => {
        coming = relatedTarget;
        // The control keeps the focus of this window while another one has the keyboard.
        if (relatedTarget || document.activeElement === target) return;
        left = target;
        lookSoon();
      },
      focus: ({ target }) => {
        if (target === window) lookSoon();
      },
      keydown: (event) => {
        const { key, repeat, timeStamp } = event;
        const isPressing = PRESSING_KEYS.includes(key);
        const isMeant =
          !isPressing ||
          (repeat ? document.activeElement === pressed : key !== lastKey || timeStamp >= calmAt);
        lastKey = key;
        pressed = isPressing && isMeant ? document.activeElement : null;
        if (isMeant) {
          calmAt = 0;
          return;
        }
        if (calmAt) calmAt = timeStamp + CALM_MS;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
    },
    { capture: true },
  );
  return () => {
    changes.disconnect();
    endListening();
    forgetPlace();
  };
}

/** Whoever goes to a part of the window has left all others, and is never taken back there. */
const placesUnder = (scope: HTMLElement): readonly Place[] =>
  isDialog(scope) ? places.filter((place) => scopeOf(place) !== scope) : [];

/** Null for what stands in no part of the window and in no dialog, and for these themselves. */
function placeOf(control: HTMLElement): Place | null {
  const scope = control.parentElement?.closest<HTMLElement>(SCOPES);
  if (!scope || control.matches(SCOPES)) return null;
  const around: HTMLElement[] = [];
  for (let box = control.parentElement!; around.at(-1) !== scope; box = box.parentElement!) around.push(box);
  const stops = tabStopsIn(scope);
  return { control, around, before: stops.slice(0, stops.indexOf(control)) };
}

const isWithinReach = (control: HTMLElement): boolean => isAtWork(control) && control.checkVisibility();

/** Whether both do the same, each for its own entry of a list. */
const isLike = (a: HTMLElement, b: HTMLElement): boolean => a.className === b.className;

/** How far two controls lie apart on the page. */
function distanceOf(a: HTMLElement, b: HTMLElement): number {
  const [first, second] = [a.getBoundingClientRect(), b.getBoundingClientRect()];
  return Math.hypot(
    Math.max(first.left - second.right, second.left - first.right, 0),
    Math.max(first.top - second.bottom, second.top - first.bottom, 0),
  );
}

/**
 * The control itself if it is back. Beside one that rests the nearest, of two the one before; where one is gone the next,
 * or else the one before: in the next entry of a list that of its kind, and in a new section the first value. In a dialog
 * without controls the dialog itself. A text field only for one that was pressed: whoever lost it otherwise may go on
 * typing notes.
 */
function neighbourOf({ control, around, before }: Place, wasPressed: boolean): HTMLElement | null {
  if (isWithinReach(control)) return control;
  const isBehind = (stop: HTMLElement) =>
    control.isConnected
      ? (control.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING) > 0
      : !before.includes(stop);
  for (const box of around) {
    const stops = box.isConnected ? tabStopsIn(box).filter((stop) => wasPressed || !isTextContext(stop)) : [];
    if (stops.length === 0) continue;
    const next = stops.find(isBehind);
    const last = stops.findLast((stop) => !isBehind(stop));
    if (control.isConnected && next && last)
      return distanceOf(control, last) <= distanceOf(control, next) ? last : next;
    const besides = (stop: HTMLElement | undefined) => {
      const entry = Array.from(box.children).find((child) => stop && child.contains(stop));
      return stops.filter((other) => entry?.contains(other));
    };
    const isOfItsKind = (stop: HTMLElement) => isLike(stop, control);
    const like = besides(next).find(isOfItsKind) ?? besides(last).findLast(isOfItsKind);
    return like ?? besides(next).find(isTextContext) ?? next ?? last!;
  }
  const scope = around.at(-1)!;
  return isDialog(scope) ? scope : null;
}
