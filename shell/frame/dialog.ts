import { element } from "./element.ts";

/** What had the keyboard in the document when a dialog took it away: the document itself forgets. */
let documentFocus: HTMLElement | null = null;

/** Whether the document has the keyboard. If so, remembers where. */
const isInDocument = () => {
  const view = document.activeElement;
  if (!(view instanceof HTMLIFrameElement)) return false;
  documentFocus = view.contentDocument?.activeElement as HTMLElement | null;
  return true;
};

/** Until then a second Enter belongs to the first, which opened a dialog on another one, or closed it there. */
let spentUntil = 0;

const DOUBLE_PRESS_MS = 250;

const DOUBLE_CLICK_MS = 500;

/**
 * What lies under a click that has closed a dialog or a menu is covered for as long as the click may be the first half of a
 * double one.
 */
export const coverClicked = ({ clientX, clientY, timeStamp }: MouseEvent) => {
  const rest = timeStamp + DOUBLE_CLICK_MS - performance.now();
  if (rest <= 0) return;
  const cover = element("div", { className: "clicked" });
  cover.style.translate = `${clientX}px ${clientY}px`;
  // The document keeps the keyboard.
  cover.addEventListener("mousedown", (event) => event.preventDefault());
  document.body.append(cover);
  setTimeout(() => cover.remove(), rest);
};

/**
 * Shows a dialog over the whole window and waits for `finish`, or for Escape, which gives null.
 * `build` makes its parts.
 */
export const openDialog = <T>(
  title: string,
  build: (finish: (answer: T | null) => void) => {
    body: (Node | string)[];
    footer: HTMLElement[];
    className?: string;
    /** What Enter means in the fields, and on the dialog itself, which has the keyboard after a click beside them. */
    submit?: () => void;
    /** Until then Escape does nothing. */
    isReady?: () => boolean;
  },
): Promise<T | null> =>
  new Promise((resolve) => {
    const dialog = element("dialog");
    const owner = document.activeElement as HTMLElement | null;
    const cameFromDocument = isInDocument();
    const spendEnter = () => {
      if (owner?.closest("dialog")) spentUntil = performance.now() + DOUBLE_PRESS_MS;
    };
    let lastPress: MouseEvent | null = null;
    dialog.addEventListener("mousedown", (event) => {
      // The second half of the double click that has opened it leaves the keyboard in its field.
      if (!lastPress && event.detail > 1) event.preventDefault();
      lastPress = event;
    });
    const finish = (answer: T | null) => {
      spendEnter();
      if (lastPress) coverClicked(lastPress);
      dialog.close();
      dialog.remove();
      owner?.focus();
      if (cameFromDocument) documentFocus?.focus({ preventScroll: true });
      resolve(answer);
    };
    const { body, footer, className = "", submit, isReady = () => true } = build(finish);
    dialog.className = `dialog ${className}`;
    dialog.ariaLabel = title;
    dialog.append(
      element("header", {}, element("h2", {}, title)),
      element("div", { className: "dialog-body" }, ...body),
      element("footer", {}, ...footer),
    );
    dialog.addEventListener("cancel", (event) => {
      event.preventDefault();
      if (isReady()) finish(null);
    });
    dialog.addEventListener("keydown", (event) => {
      const { target, key, isComposing, repeat } = event;
      if (key !== "Enter") spentUntil = 0;
      // An Enter that ends a word of Japanese or Chinese means that word alone.
      if (key !== "Enter" || isComposing) return;
      const isForBox = target === dialog || target instanceof HTMLInputElement;
      const isSpent = repeat || performance.now() < spentUntil;
      // What has the focus afterwards would be pressed by the rest of the key.
      if (isForBox || isSpent) event.preventDefault();
      if (isForBox && !isSpent) submit?.();
    });
    // The document may open a question of its own beneath, which takes the keyboard.
    dialog.addEventListener("focusout", ({ target }) =>
      setTimeout(() => {
        if (dialog.open && isInDocument()) (target as HTMLElement).focus();
      }),
    );
    document.body.append(dialog);
    dialog.showModal();
    spendEnter();
  });

export const button = (label: string, className: string, press: () => void): HTMLButtonElement => {
  const made = element("button", { className, type: "button" }, label);
  made.addEventListener("click", press);
  return made;
};

/** A label that stands before its control. */
export const field = (label: string, control: HTMLElement): HTMLElement =>
  element("label", { className: "frame-field" }, element("span", {}, label), control);
