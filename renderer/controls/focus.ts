import { isComposing } from "./keys.ts";

/**
 * The parts of the window that F6 goes through, in its order. Each element that belongs to one carries its name
 * in `data-region`. The keys write in the score; in all others they work the control that has the focus.
 */
const REGIONS = ["tools", "tracks", "score", "inspector", "bottom"] as const;

export type Region = (typeof REGIONS)[number];

const TAB_STOPS = "button, input, select, textarea, a[href], summary, [tabindex], [contenteditable]";

const OPEN_TAB = '[role="tab"][aria-selected="true"]';

/** The part of the window that the element stands in; undefined in dialogs, menus and lists. */
export const regionOf = (element: Element | null): Region | undefined =>
  element?.closest<HTMLElement>("[data-region]")?.dataset.region as Region | undefined;

/** The page of music: it has the focus while the keys write there, so that a screen reader hands them on. */
const SCORE = '[role="application"]';

/** The control of each part of the window that had the focus last. */
const lastControls = new Map<Region, WeakRef<Element>>();

/**
 * Moves the focus to the next part of the window that has something to work with, or to the previous one: back to the
 * control that had it there, else to the open tab.
 */
export function moveToRegion(step: 1 | -1): void {
  const from = REGIONS.indexOf(regionOf(document.activeElement) ?? "score");
  for (let distance = 1; distance <= REGIONS.length; distance++) {
    const region = REGIONS.at((from + step * distance) % REGIONS.length)!;
    const stops = region === "score" ? [] : tabStopsOf(region);
    if (region !== "score" && stops.length === 0) continue;
    backToScore();
    const last = lastControls.get(region)?.deref();
    const start = stops.find((stop) => stop === last && stop.role !== "tab");
    (start ?? stops.find((stop) => stop.matches(OPEN_TAB)) ?? stops[0])?.focus();
    return;
  }
}

/** How often the keys were given back to the score. */
let returnCount = 0;

/**
 * Where the focus goes from what is about to take it: back to the control that has it now, unless the keys are given back
 * to the score before that. Null while they write there.
 */
export function placeToReturn(): { readonly current: HTMLElement | null } {
  const control = focusedElement();
  const count = returnCount;
  return {
    get current() {
      return control && count !== returnCount ? document.querySelector<HTMLElement>(SCORE) : control;
    },
  };
}

/** Lets the keys write again. A field that is left this way keeps what was typed. */
export function backToScore(): void {
  // Songs are opened without a page as well, in tests.
  if (!globalThis.document) return;
  const control = focusedElement();
  const region = regionOf(control);
  if (control && region) lastControls.set(region, new WeakRef(control));
  returnCount++;
  control?.blur();
  // A field that playback disables would go on showing what was selected in it.
  getSelection()?.removeAllRanges();
  focusScore();
}

export const focusScore = (): void =>
  document.querySelector<HTMLElement>(SCORE)?.focus({ preventScroll: true });

/** The control that has the focus; null while the keys write in the score. */
export function focusedElement(): HTMLElement | null {
  const element = document.activeElement;
  return element instanceof HTMLElement && element !== document.body && !element.matches(SCORE)
    ? element
    : null;
}

/** Whether the element can have the focus, or keep it. */
export const isAtWork = (element: Element | null): boolean =>
  element?.isConnected === true && element.matches(TAB_STOPS) && !element.matches(":disabled");

/** Moves the focus on within its part of the window, from the last control to the first again. */
export const moveWithinRegion = (region: Region, step: 1 | -1): void => moveAmong(tabStopsOf(region), step);

export function moveAmong(stops: readonly HTMLElement[], step: 1 | -1): void {
  const at = stops.indexOf(document.activeElement as HTMLElement);
  const next = stops.at((at + step) % stops.length);
  next?.focus();
  // The browser leaves one where it is that is partly in view.
  next?.scrollIntoView({ block: "nearest", inline: "nearest" });
}

const tabStopsOf = (region: Region): readonly HTMLElement[] =>
  Array.from(document.querySelectorAll(`[data-region="${region}"]`)).flatMap(tabStopsIn);

/** The controls that Tab leads to within a part of the window, in order. */
export const tabStopsIn = (part: Element): readonly HTMLElement[] =>
  Array.from(part.querySelectorAll<HTMLElement>(TAB_STOPS)).filter(
    (element) => element.tabIndex >= 0 && !element.matches(":disabled") && element.checkVisibility(),
  );

/** Whether keys typed at the target are for a text field or a list, not for the score. */
export function isTextContext(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement) return target.type !== "checkbox" && target.type !== "radio";
  return (
    target instanceof HTMLTextAreaElement ||
    target instanceof HTMLSelectElement ||
    (target instanceof HTMLElement && target.isContentEditable)
  );
}

/** Lets the field that is being typed in hand over its text, as leaving it does. It keeps the focus and the caret. */
export const commitFocusedField = (): void => leaveField()?.focus();

/** Takes the keyboard from the field that is being typed in, which hands over its text. Gives that field. */
export function leaveField(): HTMLElement | null {
  const { activeElement } = document;
  if (!(activeElement instanceof HTMLElement) || !isTextContext(activeElement)) return null;
  activeElement.blur();
  return activeElement;
}

/**
 * Tells when a field beside the score begins to hold something that it has not handed over, and when it no longer
 * does. Gives the function that ends this.
 */
export function observeTyping(onChange: (isTyping: boolean) => void): () => void {
  /** What the field held when it got the focus. */
  let before: string | undefined;
  const textOf = (target: EventTarget | null) =>
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target.value : undefined;
  return listen({
    focusin: ({ target }) => {
      before = textOf(target);
    },
    input: ({ target }) => {
      if (target instanceof Element && regionOf(target) && isTextContext(target))
        onChange(textOf(target) !== before);
    },
    focusout: () => onChange(false),
  });
}

/** The control that was entered from the score, by a click or a command, or that Tab led to from there. */
let entered: EventTarget | null = null;

export const wasEntered = (control: HTMLElement): boolean => control === entered;

/** Leads whoever writes in the score into a field. */
export function enterField(field: HTMLElement): void {
  entered = field;
  field.focus();
}

/** What has controls of its own. Dialogs, menus and lists only borrow the focus. */
const PLACES = "[data-region], main";

/**
 * After a click the keys write again: a control that gets the focus by the pointer hands it back to the score. A text
 * field does so with the Enter that ends the typing, also one that a command or Tab led to from there; a Tab right after
 * that Enter goes on to the next. All in dialogs, menus and lists keeps the focus. Gives the function that ends this.
 */
export function handBackFocus(): () => void {
  let isPointerInUse = false;
  /** The field that the last key left by Enter. */
  let justLeft: HTMLElement | null = null;
  const handBack = () => {
    const { activeElement } = document;
    if (regionOf(activeElement) && !isTextContext(activeElement)) backToScore();
  };
  const endPointer = listen(
    {
      keydown: ({ key }) => {
        isPointerInUse = false;
        if (key === "Shift") return;
        // From there the key finds its way as if the field had never been left.
        if (key === "Tab" && justLeft && !focusedElement()) enterField(justLeft);
        justLeft = null;
      },
      pointerdown: () => {
        isPointerInUse = true;
        justLeft = null;
        handBack();
      },
      // Also when a list closes that the pointer chose from.
      focusin: ({ target, relatedTarget }) => {
        if (isPointerInUse) handBack();
        if (!(target as Element).closest(PLACES)) return;
        const isEntered = isPointerInUse || target === entered || (relatedTarget ?? target) === entered;
        // Where F6 leads from the score, nobody has entered anything.
        entered = isEntered && focusedElement() === target ? target : null;
      },
    },
    { capture: true },
  );
  const endTyping = listen({
    // Heard after the field, which keeps the key when it refuses what was typed.
    keydown: (event) => {
      const { key, target } = event;
      const isInField = target === entered && target instanceof HTMLInputElement && isTextContext(target);
      if (key !== "Enter" || !isInField || !regionOf(target) || isComposing(event)) return;
      justLeft = target;
      backToScore();
    },
  });
  return () => {
    endPointer();
    endTyping();
  };
}

/** Hears the whole window. Gives the function that ends this. */
export function listen(
  listeners: { readonly [Type in keyof WindowEventMap]?: (event: WindowEventMap[Type]) => void },
  options: AddEventListenerOptions = {},
): () => void {
  const end = new AbortController();
  for (const [type, listener] of Object.entries(listeners))
    window.addEventListener(type, listener as EventListener, { ...options, signal: end.signal });
  return () => end.abort();
}
