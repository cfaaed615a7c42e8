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
    const finish = (answer: T | null) => {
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
    dialog.addEventListener("keydown", ({ target, key, isComposing }) => {
      // An Enter that ends a word of Japanese or Chinese means that word alone.
      const isMeant = key === "Enter" && !isComposing;
      if (isMeant && (target === dialog || target instanceof HTMLInputElement)) submit?.();
    });
    // The document may open a question of its own beneath, which takes the keyboard.
    dialog.addEventListener("focusout", ({ target }) =>
      setTimeout(() => {
        if (dialog.open && isInDocument()) (target as HTMLElement).focus();
      }),
    );
    document.body.append(dialog);
    dialog.showModal();
  });

export const button = (label: string, className: string, press: () => void): HTMLButtonElement => {
  const made = element("button", { className, type: "button" }, label);
  made.addEventListener("click", press);
  return made;
};

/** A label that stands before its control. */
export const field = (label: string, control: HTMLElement): HTMLElement =>
  element("label", { className: "frame-field" }, element("span", {}, label), control);
